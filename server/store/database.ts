import SQLite, { type Database } from 'better-sqlite3';
import { chmodSync, linkSync, readdirSync, rmSync, statSync, unlinkSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { StartFault } from '../start-fault';

/** How long a server that is being stopped may still take. */
const HANDOVER = 2000;

/** Opens the database file, or makes a new one. */
export function openDatabase(path: string): Database {
    if (statSync(path, { throwIfNoEntry: false })?.size === 0) {
        throw new StartFault(`${path} is empty. Put a backup in its place, or delete it to begin anew.`);
    }
    const db = new SQLite(path);
    // The folder may be open to every user of the machine. Files beside the database follow its rights.
    chmodSync(path, 0o600);
    db.pragma('journal_mode = WAL');
    // A confirmed sale must outlive a power cut, not only the end of this process.
    db.pragma('synchronous = FULL');
    db.pragma('cache_size = -65536');
    return db;
}

/**
 * Keeps other servers out of a data folder: the devices of one would never hear of the orders of the other. The system
 * lets go of it when this process ends, however it does; the result lets go of it before.
 */
export function holdFolder(dataDir: string): () => void {
    const lock = new SQLite(join(dataDir, 'server.lock'), { timeout: HANDOVER });
    try {
        lock.exec('BEGIN EXCLUSIVE');
    } catch (error) {
        lock.close();
        if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
        throw new StartFault(`Another server works in ${dataDir}. End it, or set DATA_DIR to another folder.`);
    }
    return () => lock.close();
}

/** Another value for another file: a restored backup is one, though all that stands in it is the same. */
export function fileMark(path: string): string {
    const { ino, birthtimeMs, ctimeMs } = statSync(path);
    // Where the system keeps no time of birth it gives that of the last change.
    return birthtimeMs < ctimeMs ? `${ino} ${birthtimeMs}` : String(ino);
}

const MARK = '.mark-';

/** The marks in the names of the files beside a database. */
export function marksBeside(path: string): string[] {
    const start = basename(path) + MARK;
    const names = readdirSync(dirname(path)).filter(name => name.startsWith(start));
    return names.map(name => name.slice(start.length));
}

/** Puts a mark beside a database in place of the former ones. */
export function markBeside(path: string, mark: string): void {
    const former = marksBeside(path);
    writeFileSync(path + MARK + mark, '', { mode: 0o600 });
    for (const old of former) unlinkSync(path + MARK + old);
}

/**
 * Drops the log of a killed server when a backup has been copied over the database that it belongs to: its pages would be
 * written into the backup. Nobody else may have the database open.
 */
export function dropForeignLog(path: string): void {
    const marks = marksBeside(path);
    if (!statSync(`${path}-wal`, { throwIfNoEntry: false })?.size || marks.length === 0) return;
    const own = marksWithin(path);
    if (!own || marks.some(mark => own.includes(mark))) return;
    for (const part of ['-wal', '-shm']) rmSync(path + part, { force: true });
}

/** The marks in the database's own file, without its log; null when that can't be told. */
function marksWithin(path: string): unknown[] | null {
    // Under another name the log is not found.
    const other = `${path}.alone`;
    const clean = (): void => ['', '-wal', '-shm'].forEach(part => rmSync(other + part, { force: true }));
    clean();
    try {
        linkSync(path, other);
        const db = new SQLite(other, { readonly: true });
        try {
            return db.prepare(`SELECT value FROM meta WHERE name IN ('mark', 'former')`).pluck().all();
        } finally {
            db.close();
        }
    } catch (error) {
        console.warn('[BACKUP] could not look into the database alone', error);
        return null;
    } finally {
        clean();
    }
}
