import type { Answer } from '../sync/requests';

/** The session that the page asks for while the application still loads: `guest-start.ts` leaves it here. */
export interface EarlyAccess {
    readonly device: string;
    readonly table: string;
    readonly auth: string;
    /** Null when none came, so that the application asks itself. */
    readonly answer: Promise<Answer | null>;
}

declare global {
    var zboEarlyAccess: EarlyAccess | undefined;
}

/** The early answer for this table on this device. It opens one session only. */
export async function takeEarlyAccess(device: string, table: string, auth: string): Promise<Answer | null> {
    const early = globalThis.zboEarlyAccess;
    globalThis.zboEarlyAccess = undefined;
    const isMeant = early?.device === device && early.table === table && early.auth === auth;
    return isMeant ? early.answer : null;
}
