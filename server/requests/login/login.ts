/*
 * Checks a name and password and answers with a new session; each attempt is counted before the
 * check, and the counts are cleared only after a success.
 */
import { ErrorCode } from '@wire/errors';
import { Refusal, type Handler } from '../../answer';
import { record, text } from '../../input';

/** Opens a session for an account. Nobody learns from the answer whether the name exists. */
export const login: Handler = async ({ json, query, from, sessions, accounts }) => {
    const body = record(json());
    const [username, password] = [text(body.username), text(body.password)];
    // "Ana" and "ANA" share their counts, one for the name everywhere and one for it from this
    // address.
    const limits = [`name ${username.toLowerCase()}`, `from ${from} ${username.toLowerCase()}`];
    for (const limit of limits) accounts.attempts.take(limit);
    const user = await accounts.check(username, password);
    if (!user) throw new Refusal(ErrorCode.NotAuthorized);
    for (const limit of limits) accounts.attempts.forget(limit);
    return { session: sessions.open(query.device ?? '', { user }) };
};
