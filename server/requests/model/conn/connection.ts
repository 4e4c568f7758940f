import { ErrorCode } from '@wire/errors';
import { Refusal, type Handler, type SessionCall } from '../../../http/answer';

/** Begins to follow the server for a device. What it follows, each synchronisation says itself. */
export const create: Handler<SessionCall> = ({ caller, connections }) => ({
    connection: connections.open(caller.session).id,
    reference: Math.floor(Date.now() / 1000),
});

/** Always succeeds: after a refusal the device would ask for nothing more, and never learn that its session has ended. */
export const update: Handler = ({ caller, connections }) => {
    if (caller && !connections.find(caller.session)) connections.open(caller.session);
    return {};
};

export const remove: Handler<SessionCall> = ({ caller, connections }) => {
    connections.leave(caller.device, caller.session);
    if (!connections.close(caller.session)) throw new Refusal(ErrorCode.NotAuthorized);
    return {};
};

/** Lets the request that waits, or the next one, be answered at once. */
export const cancel: Handler = ({ caller, connections }) => {
    if (caller) connections.find(caller.session)?.cancel();
    return {};
};

/** Sent while a page closes; the session goes on, for the page may only be loading again. */
export const unload: Handler = ({ raw, sessions, connections }) => {
    const caller = sessions.identify(raw.toString('utf8').replaceAll('"', '').trim());
    if (caller) connections.close(caller.session);
    return {};
};
