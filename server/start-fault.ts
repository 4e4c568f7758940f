import type { Settings } from './settings';

/** Why the server does not start, in words that say what to do. */
export class StartFault extends Error {}

const RESTORE = 'The README says how to restore a backup.';

/** What a person can do about an error at the start, or null when it is a fault of the program. */
export function remedyFor(error: unknown, { port, dataDir }: Pick<Settings, 'port' | 'dataDir'>): string | null {
    if (error instanceof StartFault) return error.message;
    const code = String((error as NodeJS.ErrnoException | null)?.code);
    if (code === 'EADDRINUSE') {
        return `Another program uses port ${port}. Set PORT to a free one, such as PORT=8090.`;
    }
    if (['ENOSPC', 'SQLITE_FULL'].includes(code)) return `The disk is full on which ${dataDir} lies. Make room there.`;
    if (/^(EACCES|EPERM|EROFS|ENOTDIR|SQLITE_READONLY|SQLITE_CANTOPEN)/.test(code)) {
        return `The server may not write into ${dataDir}. Give it the right to, or set DATA_DIR to another folder.`;
    }
    if (/^SQLITE_(NOTADB|CORRUPT)/.test(code)) return `The database in ${dataDir} is damaged. ${RESTORE}`;
    return null;
}
