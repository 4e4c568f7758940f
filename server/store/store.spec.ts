/*
 * Runs a real Store on a SQLite file in a temporary folder, made before each test and removed
 * after it. Several tests close the store and open another on the same path, so whatever the
 * second one knows must have come from the file. In between, the file may be replaced by a backup
 * or set back to an older schema.
 */
import { copyFileSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { markPriced, markSigned, markUnchecked, unchecked, unsigned } from './guest-orders';
import { Store } from './store';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'zentabo-store-'))));
afterEach(() => rmSync(folder, { recursive: true }));

it('gives the first change after a crash a later stamp than any answer had, however busy it was before', () => {
    const path = join(folder, 'zentabo.sqlite');
    // If the first insert is stamped T, its answer is T too, and the next write takes at least
    // answer + 1. Forty rounds within one second therefore end at T + 39, well ahead of the clock.
    const before = new Store(path);
    // More than one change a second, each of them answered, makes stamps run ahead of the clock.
    const answers = Array.from({ length: 40 }, () => {
        before.insert('PLACE', { name: 'Bar' });
        return before.answered();
    });
    before.close();
    // The new store takes the stored stamp as already answered, so its next change is stamped
    // above it although the clock lags behind.
    const after = new Store(path);
    const { objid } = after.insert('PLACE', { name: 'Otro' });
    const sql = `SELECT objid FROM PLACE WHERE stamp > ?`;
    expect(after.sql(sql).pluck().all(answers.at(-1))).toEqual([Number(objid)]);
    after.close();
});

it.each([
    ['taken the place of', renameSync],
    ['been copied over', copyFileSync],
])('tells the devices to load anew when a backup has %s the database, and gives no id twice', (_how, restore) => {
    const path = join(folder, 'zentabo.sqlite');
    const open = () => {
        const store = new Store(path);
        const { founded } = store;
        const { objid } = store.insert('PLACE', { name: 'Bar' });
        store.close();
        return { founded, id: Number(objid) };
    };
    const first = open();
    copyFileSync(path, `${path}.backup`);
    const second = open();
    expect(second).toEqual({ founded: first.founded, id: first.id + 1 });
    // Renaming uses up the backup, so the second restore needs a copy of its own.
    copyFileSync(`${path}.backup`, `${path}.again`);
    restore(`${path}.backup`, path);
    const restored = open();
    expect(restored.founded).not.toBe(first.founded);
    // The backup ends at id 1, and the floor lies at least 1,000,000 above that, so the next id is
    // 1,000,002 or more.
    expect(restored.id).toBeGreaterThan(second.id);
    expect(open()).toEqual({ founded: restored.founded, id: restored.id + 1 });
    restore(`${path}.again`, path);
    // The same backup draws its distance again, from a range of nearly 10^12, so only a rare
    // coincidence could repeat an id.
    const ids = [open(), open()].map(({ id }) => id);
    expect(ids).not.toContain(restored.id);
    expect(ids).not.toContain(restored.id + 1);
});

it('keeps in mind that a guest has added to an order while that was signed', () => {
    const store = new Store(join(folder, 'zentabo.sqlite'));
    markUnchecked(store, '1');
    markPriced(store, '1');
    // This addition falls between pricing and signing, so the signing must not clear it.
    markUnchecked(store, '1');
    markSigned(store, '1');
    expect(unchecked(store)).toEqual(['1']);
    store.close();
});

it('a new version looks for the signed documents that an older one has left open', () => {
    const path = join(folder, 'zentabo.sqlite');
    const old = new Store(path);
    const { objid: place } = old.insert('PLACE', { name: 'Bar' });
    old.insert('PLACEOPT', { place, opkey: 'optionBaiEnabled', value: '1' });
    const tickets = [true, false].map(isSigned => {
        const { objid: ticket } = old.insert('TICKET', { place, status: 'PD' });
        const { objid: tckchg } = old.insert('TICKETCHANGE', { ticket, reason: 'F' });
        if (isSigned) old.insert('TICKETBAI', { tckchg, sign: 'x' });
        return ticket;
    });
    old.db.exec(
        `ALTER TABLE guest_order DROP COLUMN due; DROP TABLE late_payment; DROP TABLE left_order; PRAGMA user_version = 8`,
    );
    old.close();
    const store = new Store(path);
    expect(unsigned(store, place)).toEqual([tickets[1]]);
    store.close();
});

it('tells of a changed address only the venues that hold it', () => {
    const store = new Store(join(folder, 'zentabo.sqlite'));
    const { objid: address } = store.insert('ADDRESS', { formatted: 'Calle 1' });
    const { objid: place } = store.insert('PLACE', { name: 'Bar', address });
    const told: unknown[] = [];
    // Listening starts here, so the two inserts above are not told.
    store.onChange(({ venues, shared }) => told.push([[...venues], shared]));
    store.insert('ADDRESS', { formatted: 'Calle 2' });
    store.update('ADDRESS', address, { formatted: 'Calle 3' });
    // No venue holds the second address, which gives an empty list, not a shared change.
    expect(told).toEqual([
        [[], false],
        [[place], false],
    ]);
    store.close();
});
