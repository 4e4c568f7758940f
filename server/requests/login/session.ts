import { ErrorCode } from '@wire/errors';
import { Refusal, type AccountCall, type Handler } from '../../answer';
import { record, text } from '../../input';

/** Opens a session for an account. Nobody learns from the answer whether the name exists. */
export const login: Handler = async ({ json, query, from, sessions, accounts }) => {
    const body = record(json());
    const [username, password] = [text(body.username), text(body.password)];
    // Someone who guesses is stopped, without locking the account for its owner on another device.
    const guess = `${from} ${username.toLowerCase()}`;
    accounts.guesses.take(from);
    accounts.attempts.take(guess);
    const user = await accounts.check(username, password);
    if (!user) throw new Refusal(ErrorCode.NotAuthorized);
    accounts.attempts.forget(guess);
    // The other guesses from there still count: whoever guesses may have an account as well.
    accounts.guesses.pardon(from);
    return { session: sessions.open(query.device ?? '', { user }) };
};

/** Opens a new session for a device that has kept its last one. */
export const stored: Handler = ({ query, from, sessions, accounts }) => {
    accounts.attempts.check(`stored ${from}`);
    const old = sessions.remembers(query.session ?? '');
    const account = old?.user ? sessions.logins.accountOf(old.user) : null;
    const matches =
        account?.email.toLowerCase() === query.username?.toLowerCase() && old?.device === (query.device ?? '');
    if (!account || !matches) {
        accounts.attempts.count(`stored ${from}`);
        throw new Refusal(ErrorCode.Expired);
    }
    return { session: sessions.open(old!.device, { user: account.user }) };
};

/** Closes the account on a device, which may have forgotten the session that it has just left before it asks. */
export const logout: Handler = ({ query, caller, sessions, connections }) => {
    const session = caller?.session ?? connections.takeLeft(query.device ?? '');
    if (session) sessions.logout(session);
    return {};
};

/** Older clients write the codes into the address. */
export const password: Handler<AccountCall> = async ({ json, query, user, caller, accounts }) => {
    const codes = record(json() ?? query);
    if (!(await accounts.proves(user, text(codes.old)))) throw new Refusal(ErrorCode.NotAuthorized);
    await accounts.changePassword(user, text(codes.new), caller.session);
    return {};
};
