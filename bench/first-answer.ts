/*
 * Times a full first synchronisation of a big venue and compares it with the plain work of SQLite
 * and JSON on the same rows. The venue is planted into a fresh data directory, and its store is
 * closed before the measured server starts there. The rows of the last answer then fill a second
 * database with plain tables, so both sides handle the same data.
 */
import type { UpdateRow } from '@wire/records';
import SQLite from 'better-sqlite3';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { BIG_VENUE, demoVenue } from '../demo/demo-venue';
import { startServer } from '../server/server';
import { DEMO_OWNER } from '../server/settings';
import { plant } from '../server/store/seed';
import { Store } from '../server/store/store';
import { childServer } from '../server/testing/child';
import { PASSWORD } from '../server/testing/serve';
import { Bench, figure, median } from './measure';

const ROUNDS = 7;

/**
 * The answer to a device that loads a venue of 100,000 rows for the first time, from the request to the last byte. The
 * floor reads the same rows from plain tables and writes them as JSON.
 */
export const firstAnswer: Bench = async () => {
    const dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
    const place = await bigVenue(dataDir);
    const server = await (await childServer())(dataDir);
    try {
        const device = server.device('BROWSER-bench');
        await device.login();
        const times: number[] = [];
        let answer = '';
        for (let round = 0; round < ROUNDS; round++) {
            const start = performance.now();
            answer = await (await device.fetch('model/synchronize.php', { timestamp: 0, place }, [])).text();
            times.push(performance.now() - start);
        }
        const { updates } = JSON.parse(answer) as { updates: UpdateRow[] };
        // An answer with too few rows would pass for a fast one, so it ends the run.
        if (updates.length < 100_000) throw new Error(`only ${updates.length} rows came`);
        return figure('first-answer', 'ms', Math.round(median(times)), bareLoop(join(dataDir, 'bare.sqlite'), updates));
    } finally {
        await server.stop();
        await rm(dataDir, { recursive: true, force: true });
    }
};

export async function bigVenue(dataDir: string): Promise<string> {
    const place = { port: 0, host: '127.0.0.1', dataDir, appDir: null, publicUrl: null };
    // Starts a server and closes it at once, so that the database and the demo owner looked up
    // below exist before the store is opened directly.
    await (await startServer({ ...place, demoPassword: PASSWORD, demoVenue: false })).close();
    const store = new Store(join(dataDir, 'zentabo.sqlite'));
    const { tables, place: id } = demoVenue(BIG_VENUE);
    const [owner] = store.find('USER', { email: DEMO_OWNER });
    const venue = plant(store, tables)('PLACE', id);
    store.update('PLACE', venue, { user: owner.objid });
    store.close();
    return venue;
}

function bareLoop(path: string, rows: readonly UpdateRow[]): number {
    const db = new SQLite(path);
    const names = [...new Set(rows.map(({ table }) => table))];
    const tables = names.map(name => [name, rows.filter(({ table }) => table === name)] as const);
    // One transaction holds all inserts, as SQLite would otherwise commit each row on its own.
    db.transaction(() => {
        for (const [table, [first, ...others]] of tables) {
            const fields = Object.keys(first).map(name => `"${name}"`);
            db.exec(`CREATE TABLE "${table}" (${fields.join()})`);
            const add = db.prepare(`INSERT INTO "${table}" VALUES (${fields.map(() => '?').join()})`);
            // Follows the fields of the first row, which are the table's columns, so that values
            // and columns stay in the same order; a field that a row lacks becomes null. Lists are
            // joined below because a column takes one value: ['a', 'b'] goes in as a,b.
            const values = (row: UpdateRow) => Object.keys(first).map(name => row[name] ?? null);
            for (const row of [first, ...others]) {
                add.run(...values(row).map(value => (Array.isArray(value) ? value.join() : value)));
            }
        }
    })();
    const times = Array.from({ length: ROUNDS }, () => {
        const start = performance.now();
        const texts = tables.map(([table]) => JSON.stringify(db.prepare(`SELECT * FROM "${table}"`).all()));
        // Turns the text into bytes, as sending it would need. The result is dropped, since only
        // the time counts.
        Buffer.from(texts.join());
        return performance.now() - start;
    });
    db.close();
    return Math.round(median(times));
}
