import type { Settings } from './settings';

/** Why the server does not start, in words that say what to do. */
export class StartFault extends Error {}

const RESTORE = 'The README says how to restore a backup.';

/** What a person can do about an error at the start, or null when it is a fault of the program. */
export function remedyFor(
    error: unknown,
    { port, host, dataDir }: Pick<Settings, 'port' | 'host' | 'dataDir'>,
): string | null {
    if (error instanceof StartFault) return error.message;
    const { code: found, syscall } = (error ?? {}) as NodeJS.ErrnoException;
    const code = String(found);
    if (code === 'EADDRINUSE') {
        return `Another program uses port ${port}. Set PORT to a free one, such as PORT=8090.`;
    }
    if (code === 'EACCES' && syscall === 'listen') {
        return `The system keeps port ${port} for others. Set PORT to one above 1023, such as PORT=8080.`;
    }
    if (code === 'EADDRNOTAVAIL' || syscall === 'getaddrinfo') {
        return `This machine has no address ${host}. Set HOST to one that it has, or to 0.0.0.0 for all.`;
    }
    if (code === 'ERR_DLOPEN_FAILED') return 'Node has changed since the installation. Run `npm ci`, and start again.';
    if (['ENOSPC', 'SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE'].includes(code))
        return `The disk is full on which ${dataDir} lies. Make room there.`;
    if (/^(EACCES|EPERM|EROFS|ENOTDIR|EEXIST|SQLITE_READONLY|SQLITE_CANTOPEN)/.test(code)) {
        return `The server may not write into ${dataDir}. Give it the right to, or set DATA_DIR to another folder.`;
    }
    if (/^SQLITE_(NOTADB|CORRUPT)/.test(code)) return `The database in ${dataDir} is damaged. ${RESTORE}`;
    return null;
}
