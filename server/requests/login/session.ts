import { ErrorCode } from '@wire/errors';
import { Refusal, type AccountCall, type Handler } from '../../http/answer';
import { record, text } from '../../http/input';

/** Opens a session for an account. Nobody learns from the answer whether the name exists. */
export const login: Handler = async ({ json, query, from, sessions, accounts }) => {
    const body = record(json());
    const [username, password] = [text(body.username), text(body.password)];
    const { device = '' } = query;
    // Someone who guesses is stopped, but not those who share the line, on the devices on which they have been before.
    const isKnown = sessions.logins.knows(username, device);
    const guess = `${from} ${isKnown ? device : ''} ${username.toLowerCase()}`;
    if (!isKnown) accounts.guesses.take(from);
    accounts.attempts.take(guess);
    const user = await accounts.check(username, password);
    if (!user) throw new Refusal(ErrorCode.NotAuthorized);
    accounts.attempts.forget(guess);
    // The other guesses from there still count: whoever guesses may have an account as well.
    if (!isKnown) accounts.guesses.pardon(from);
    return { session: sessions.open(device, { user }) };
};

/** Opens a new session for a device that has kept its last one. Nobody can guess that, so nobody has to be stopped. */
export const stored: Handler = ({ query, sessions }) => {
    const old = sessions.remembers(query.session ?? '');
    const account = old?.user ? sessions.logins.accountOf(old.user) : null;
    const matches =
        account?.email.toLowerCase() === query.username?.toLowerCase() && old?.device === (query.device ?? '');
    if (!account || !matches) throw new Refusal(ErrorCode.Expired);
    return { session: sessions.open(old!.device, { user: account.user }) };
};

/** Closes the account on a device, which may have forgotten the session that it has just left before it asks. */
export const logout: Handler = ({ query, caller, sessions, connections }) => {
    const session = caller?.session ?? connections.takeLeft(query.device ?? '');
    if (session) sessions.logout(session);
    return {};
};

/** Older applications write the codes into the address. */
export const password: Handler<AccountCall> = async ({ json, query, user, caller, accounts }) => {
    const codes = record(json() ?? query);
    if (!(await accounts.proves(user, text(codes.old)))) throw new Refusal(ErrorCode.NotAuthorized);
    await accounts.changePassword(user, text(codes.new), caller.session);
    return {};
};
