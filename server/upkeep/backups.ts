import SQLite from 'better-sqlite3';
import {
    accessSync,
    chmodSync,
    constants,
    existsSync,
    mkdirSync,
    readdirSync,
    renameSync,
    rmSync,
    statfsSync,
    statSync,
} from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { StartFault } from '../start-fault';
import type { Store } from '../store/store';

const MINUTE = 60_000;
/** After a copy that failed. */
const AGAIN_MS = 60 * MINUTE;
/** When the last guests have left. */
const HOUR = 4;
const NAME = /^zentabo-\d{4}-\d\d-\d\d\.sqlite$/;

const twoDigits = (value: number): string => String(value).padStart(2, '0');
const dayOf = (time: Date): string =>
    [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('-');

/** Copies the database each night while everybody goes on, and keeps the last copies. */
export class Backups {
    private readonly _folder: string;
    private readonly _timer: NodeJS.Timeout;
    private _running: Promise<void> | null = null;
    private _next = 0;

    constructor(
        dataDir: string,
        private readonly _store: Pick<Store, 'db' | 'mark'>,
        private readonly _kept: number,
    ) {
        this._folder = join(dataDir, 'backups');
        this._timer = setInterval(() => this.look(new Date()), MINUTE);
    }

    /** Makes today's copy unless there is one. A machine that was off at night does so once it is on. */
    look(now: Date): void {
        const name = `zentabo-${dayOf(now)}.sqlite`;
        if (this._running || now.getHours() < HOUR || now.getTime() < this._next) return;
        if (existsSync(join(this._folder, name))) return;
        this._running = this._copy(name)
            .catch(error => {
                this._next = now.getTime() + AGAIN_MS;
                console.error('[BACKUP] the database could not be copied', error);
            })
            .finally(() => (this._running = null));
    }

    async close(): Promise<void> {
        clearInterval(this._timer);
        await this._running;
    }

    private async _copy(name: string): Promise<void> {
        mkdirSync(this._folder, { recursive: true, mode: 0o700 });
        const part = join(this._folder, 'unfinished');
        rmSync(part, { force: true });
        // With a full disk nobody could order any more.
        const { bavail, bsize } = statfsSync(this._folder);
        if (bavail * bsize < 2 * statSync(this._store.db.name).size) throw new Error('the disk has too little room');
        await this._store.db.backup(part);
        // A damaged database often works on for weeks: by then no whole copy would be left.
        if (!(await isWholeBeside(part))) {
            rmSync(part);
            throw new Error('the database is damaged. The former copies are kept, to be restored');
        }
        // The copy keeps the mark of before, by which it is known when it comes back.
        this._store.mark();
        chmodSync(part, 0o600);
        renameSync(part, join(this._folder, name));
        const copies = readdirSync(this._folder).filter(file => NAME.test(file));
        for (const old of copies.sort().slice(0, -this._kept)) rmSync(join(this._folder, old));
    }
}

const DRIVER = createRequire(import.meta.url).resolve('better-sqlite3');
const CHECK = `
    const { parentPort, workerData } = require('node:worker_threads');
    const db = new (require(workerData.driver))(workerData.path);
    const fault = db.pragma('quick_check', { simple: true });
    db.close();
    parentPort.postMessage(fault === 'ok');
`;

/** Whether a copy can be restored. The sales of some years take seconds, in which the server goes on. */
function isWholeBeside(path: string): Promise<boolean> {
    return new Promise((resolve, reject) => {
        const worker = new Worker(CHECK, { eval: true, workerData: { path, driver: DRIVER } });
        worker.once('message', resolve);
        worker.once('error', error => (isUnusable(error) ? resolve(false) : reject(error)));
    });
}

/** The fault lies in the file, and not in the disk or its rights. */
const isUnusable = (error: unknown): boolean =>
    /^SQLITE_(NOTADB|CORRUPT|ERROR)/.test(String((error as { code?: string }).code));

/** Ends the start when a copy that is to be restored can't be used, while the present database is still in its place. */
function checkCopy(path: string): void {
    const refuse = (fault: string): never => {
        throw new StartFault(`${fault}, or delete it to go on with the present data.`);
    };
    try {
        accessSync(path, constants.R_OK | constants.W_OK);
    } catch {
        refuse(`The server may not read and write ${path}. Make it the owner of that file`);
    }
    let db: SQLite.Database | undefined;
    try {
        db = new SQLite(path);
        if (db.prepare('SELECT 1 FROM meta').get() && db.pragma('quick_check', { simple: true }) === 'ok') return;
    } catch (error) {
        if (!isUnusable(error)) throw error;
    } finally {
        db?.close();
    }
    refuse(`${path} is no whole backup. Copy one there again`);
}

/** Writes what a killed server has left in the log of its database into the file itself, where a person looks for it. */
function endLog(database: string): void {
    if (!existsSync(`${database}-wal`)) return;
    try {
        const db = new SQLite(database);
        db.pragma('wal_checkpoint(TRUNCATE)');
        db.close();
    } catch {
        // A damaged database is kept as it is, with its log.
    }
}

/**
 * Numbers of invoices and orders that were given since the copy was made stay given: guests hold them on paper, and the tax
 * office knows them. Another installation's venues have the same ids, and numbers of their own.
 */
function keepNumbers(copy: string, database: string): void {
    if (!existsSync(database)) return;
    const db = new SQLite(copy);
    try {
        db.prepare('ATTACH ? AS present').run(database);
        // Nor may ids be given again that came after an earlier restore.
        db.exec(`INSERT INTO main.meta SELECT name, value FROM present.meta WHERE name = 'floor'
            ON CONFLICT DO UPDATE SET value = max(value, excluded.value)`);
        for (const table of ['number', 'order_number']) {
            db.exec(`INSERT INTO main.${table} SELECT given.* FROM present.${table} AS given
                JOIN present.PLACE AS venue ON venue.objid = given.venue
                JOIN main.PLACE AS same ON same.objid = venue.objid AND same.uuid IS venue.uuid AND same.created = venue.created
                WHERE true ON CONFLICT DO UPDATE SET last = max(last, excluded.last)`);
        }
    } catch (error) {
        console.warn(
            `[BACKUP] invoices go on from the backup's numbers, for the later ones can't be read: ${String(error)}`,
        );
    } finally {
        db.close();
    }
}

/**
 * Takes a copy that somebody has put into the data folder as `restore.sqlite` for the database. The former one is kept
 * beside it, with what it had not written into its file yet.
 */
export function restoreBackup(dataDir: string): void {
    const given = join(dataDir, 'restore.sqlite');
    if (!existsSync(given)) return;
    checkCopy(given);
    const database = join(dataDir, 'zentabo.sqlite');
    endLog(database);
    keepNumbers(given, database);
    const former = join(dataDir, `before-restore-${Date.now()}.sqlite`);
    for (const part of ['-wal', '-shm', '']) {
        if (existsSync(database + part)) renameSync(database + part, former + part);
    }
    renameSync(given, database);
    const kept = existsSync(former) ? `; the former one is ${former}` : '';
    console.log(`[BACKUP] the database was restored${kept}`);
}
