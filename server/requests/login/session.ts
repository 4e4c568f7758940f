import { ErrorCode } from '@wire/errors';
import { Refusal, type AccountCall, type Handler } from '../../answer';
import { record, text } from '../../input';

/** Opens a session for an account. Nobody learns from the answer whether the name exists. */
export const login: Handler = async ({ json, query, from, sessions, accounts }) => {
    const body = record(json());
    const [username, password] = [text(body.username), text(body.password)];
    // Someone who guesses is stopped, without locking the account for its owner on another device.
    const guess = `${from} ${username.toLowerCase()}`;
    accounts.attempts.take(guess);
    accounts.guesses.take(from);
    const user = await accounts.check(username, password);
    if (!user) throw new Refusal(ErrorCode.NotAuthorized);
    accounts.attempts.forget(guess);
    accounts.guesses.forget(from);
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

/** Ends the session that this device has just left: it has forgotten the session's name before it asks. */
export const logout: Handler = ({ query, caller, sessions, connections }) => {
    const session = caller?.session ?? connections.takeLeft(query.device ?? '');
    if (session) sessions.end(session);
    return {};
};

/** Older clients write the codes into the address. */
export const password: Handler<AccountCall> = async ({ json, query, user, caller, sessions, accounts }) => {
    const codes = record(json() ?? query);
    const limit = `password ${user}`;
    accounts.attempts.take(limit);
    const email = sessions.logins.accountOf(user)!.email;
    if ((await accounts.check(email, text(codes.old))) !== user) throw new Refusal(ErrorCode.NotAuthorized);
    accounts.attempts.forget(limit);
    await accounts.changePassword(user, text(codes.new), caller.session);
    return {};
};
