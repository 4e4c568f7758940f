import { ErrorCode } from '@wire/errors';
import { Refusal, type AccountCall, type Handler } from '../../http/answer';
import { DEMO_OWNER } from '../../settings';
import { SERVER_VERSION } from '../../version';

/**
 * Only for the accounts that a setting names: these jobs work on everybody's data. Anybody could register an address that
 * has no account yet, so it has to be proved.
 */
const administrator =
    (handler: Handler<AccountCall>): Handler<AccountCall> =>
    call => {
        const email = call.sessions.logins.accountOf(call.user)?.email.toLowerCase();
        const named = call.site.settings.administrators ?? [DEMO_OWNER];
        const isProved = call.store.get('USER', call.user)?.status === 'AC';
        if (!isProved || !named.some(name => name.toLowerCase() === email)) throw new Refusal(ErrorCode.NotAuthorized);
        return handler(call);
    };

/** The data are always at the version of the program: it brings them there when it starts. */
export const hasUpdate = administrator(() => ({ current: SERVER_VERSION, version: SERVER_VERSION, update: false }));

export const runCheck = administrator(({ maintenance }) => {
    maintenance.start();
    return {};
});

export const forcePrevious = administrator(() => {
    throw new Refusal(ErrorCode.Unapplicable);
});

export const getUpdate = administrator(({ maintenance }) => ({ jsondata: maintenance.progress }));
