/*
 * Checks that the generated demo data holds together: references, sums, bill numbers, the till,
 * the floor plan and the size of the big venue. The first suite makes one venue for each case
 * while the tests are collected, and its tests share those tables and only read them. The second
 * makes venues of its own with other options. Amounts are compared in whole cents, because the
 * rows hold them as decimals.
 */
import { TABLE_NAMES, TABLES, type TableName } from '@wire/tables';
import { existsSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { BIG_VENUE, countRows, demoVenue, updateRows, type DemoRow, type DemoTables } from './demo-venue';
import { companyDigit, personLetter } from './tax-id';

/**
 * Rounding is needed because 0.29 * 100 gives 28.999999999999996; null and undefined count as 0.
 */
const cents = (value: unknown): number => Math.round(Number(value ?? 0) * 100);
const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

function groupBy(rows: readonly DemoRow[], field: string): Map<unknown, DemoRow[]> {
    const groups = new Map<unknown, DemoRow[]>();
    for (const row of rows) groups.set(row[field], [...(groups.get(row[field]) ?? []), row]);
    return groups;
}

/**
 * The first stands in the small hours of New Year in Madrid; the autumn ones over 22 days and the
 * spring one over 10 reach back across a change of the clocks.
 */
const CASES = [
    { seed: 1, now: Date.parse('2027-01-01T03:30:00Z') },
    { seed: 2, now: Date.parse('2026-07-18T12:10:00Z') },
    { seed: 77, now: Date.parse('2026-10-26T20:45:00Z') },
    { seed: 3, now: Date.parse('2026-11-03T12:10:00Z') },
    { seed: 5, now: Date.parse('2026-04-02T22:40:00Z'), size: 2, days: 10 },
];

describe.each(CASES)('the demo venue of seed $seed', options => {
    const { tables } = demoVenue(options);
    // Holds as long as ids count from 1 without gaps, in the order of the rows: id 5 is at index
    // 4.
    const byId = (table: TableName, id: unknown): DemoRow => tables[table][Number(id) - 1];

    it('has rows in every table, and names only rows and pictures that exist', () => {
        for (const table of TABLE_NAMES) {
            expect(tables[table].length, table).toBeGreaterThan(0);
            for (const [name, { type, to }] of Object.entries(TABLES[table].fields)) {
                for (const row of tables[table]) {
                    const value = row[name];
                    if (value === null || value === undefined) continue;
                    const where = `${table} ${row.objid} ${name} ${value}`;
                    if (type === 'ref') expect(byId(to!, value)?.objid, where).toBe(value);
                    if (type === 'photo') expect(existsSync(`demo/pictures/${value}`), where).toBe(true);
                    // Stored times are UTC without a mark; without the `Z` they would be read in
                    // the zone of the machine.
                    if (type === 'time') expect(Date.parse(`${value}Z`), where).toBeLessThanOrEqual(options.now);
                }
            }
        }
    });

    it('adds up to the cent', () => {
        const lines = groupBy(tables.TICKETPRODUCT, 'ticket');
        const extras = groupBy(tables.TICKETEXTRA, 'ticket');
        const chosen = groupBy(tables.TICKETOPTION, 'product');
        const changes = groupBy(tables.TICKETCHANGE, 'ticket');
        const inOffer = groupBy(tables.TICKETPRODUCT, 'offer');
        for (const ticket of tables.TICKET) {
            const charged = [...(lines.get(ticket.objid) ?? []), ...(extras.get(ticket.objid) ?? [])].map(row =>
                cents(row.charge),
            );
            expect(sum(charged), `ticket ${ticket.objid}`).toBe(cents(ticket.price));
            const records = changes.get(ticket.objid)!;
            // The latest record is the one that no other names as `prev`: of 1, 2 after 1, and 3
            // after 2, that is 3. It must agree with the ticket.
            const head = records.find(record => !records.some(({ prev }) => prev === record.objid))!;
            expect(head).toMatchObject({ total: ticket.price, series: ticket.series, invoice: ticket.invceno });
            for (const { total, base, taxes } of records) expect(cents(base) + cents(taxes)).toBe(cents(total));
        }
        for (const line of tables.TICKETPRODUCT) {
            const product = byId('PRODUCT', line.product);
            const options = (chosen.get(line.objid) ?? []).map(({ prodopt }) =>
                cents(byId('PRODUCTOPT', prodopt).price),
            );
            // `weight` counts thousandths of the unit that the price is for: 24.00 at a weight of
            // 250 makes 2400 * 250 / 1000 = 600 cents.
            const own = line.weight
                ? Math.round((cents(product.price) * Number(line.weight)) / 1000)
                : cents(product.price);
            expect(cents(line.price), `line ${line.objid}`).toBe(own + sum(options));
            // Lines in an offer, fixed ones and those in another state may charge something else
            // than their price.
            if (!line.offer && line.fixed === '0' && line.status === 'AC') expect(line.charge).toBe(line.price);
        }
        for (const offer of tables.TICKETOFFER) {
            expect(sum(inOffer.get(offer.objid)!.map(({ charge }) => cents(charge)))).toBe(cents(offer.charge));
        }
    });

    it('numbers its bills without gaps, in the order in which each device made them', () => {
        const issued = [
            ...tables.TICKETCHANGE.filter(({ reason }) => !'CT'.includes(String(reason))),
            ...tables.ACCOUNTINVOICE,
        ];
        const series = new Map<string, DemoRow[]>();
        for (const row of issued.sort((a, b) => a.created.localeCompare(b.created))) {
            const { place } = row.ticket ? byId('TICKET', row.ticket) : byId('PAYACCOUNT', row.account);
            // The first character of the number is part of the key, so `T17` and a 17 behind
            // another letter count apart.
            const key = `${place} ${row.series} ${String(row.invoice)[0]}`;
            series.set(key, [...(series.get(key) ?? []), row]);
        }
        for (const [key, rows] of series) {
            const numbers = rows.map(({ invoice }) => Number(String(invoice).slice(1))).sort((a, b) => a - b);
            // Sorted as numbers they must be exactly 1, 2, 3 and so on, so a gap or a double
            // fails.
            expect(numbers, key).toEqual(rows.map((_, index) => index + 1));
            const times = [...rows].sort((a, b) => String(a.invoice).localeCompare(String(b.invoice)));
            expect(times.map(({ created }) => created)).toEqual(rows.map(({ created }) => created));
        }
    });

    it('closes the till over what was paid', () => {
        for (const { objid: place } of tables.PLACE) {
            const audits = tables.AUDIT.filter(audit => audit.place === place);
            const last = audits.at(-1)!.created;
            const infos = audits.map(({ objid }) => tables.AUDITINFO.find(({ audit }) => audit === objid)!);
            // What was paid after the last audit isn't in any of them yet. The stamps compare as
            // text, since they run from year to second in fixed width.
            const paid = tables.TICKET.filter(
                ticket => ticket.place === place && ticket.paidon && ticket.paidon < last,
            );
            for (const [method, field] of Object.entries({ PAYCASH: 'cash', PAYCARD: 'card', PAYPAL: 'paypal' })) {
                const taken = paid.filter(({ payment }) => payment === method).map(({ price }) => cents(price));
                expect(sum(infos.map(info => cents(info[field]))), method).toBe(sum(taken));
            }
            const moves = groupBy(tables.CASHCHANGE, 'audit');
            // Every night, also when the clocks changed.
            const hours = audits.map(({ created }) => Date.parse(`${created}Z`) / 3_600_000);
            // `at` counts from 0 though the list starts at the second audit, so `hours[at]` is the
            // one before. A day of 23 or 25 hours is 1 off, which passes.
            for (const [at, hour] of hours.slice(1).entries()) expect(Math.abs(hour - hours[at] - 24)).toBeLessThan(2);
            for (const { objid, cash } of audits)
                expect(sum(moves.get(objid)!.map(row => cents(row.amount)))).toBe(cents(cash));
        }
    });
});

/** Half the width and length of the upright box around a drawn table with its chairs. */
function reach({ coord_w, coord_h }: DemoRow): [number, number] {
    // A table 60 wide reaches 30 + 17 = 47 to each side.
    return [Number(coord_w) / 2 + 17, Number(coord_h) / 2 + 17];
}

function tablesOf(tables: DemoTables, area: DemoRow): DemoRow[] {
    return tables.DRAWITEM.filter(item => item.area === area.objid && item.type === 'TABLE');
}

describe('the demo data', () => {
    it('stands every table and its chairs on free floor', () => {
        const { tables } = demoVenue();
        for (const area of tables.PLACEAREA) {
            const drawn = tablesOf(tables, area);
            for (const [at, item] of drawn.entries()) {
                const [w, h] = reach(item);
                const [x, y] = [Number(item.coord_x), Number(item.coord_y)];
                expect(
                    x - w > 10 && x + w < Number(area.coord_w) - 10 && y - h > 10 && y + h < Number(area.coord_h) - 10,
                ).toBe(true);
                for (const other of drawn.slice(at + 1)) {
                    const [ow, oh] = reach(other);
                    // Boxes are clear of each other once they are apart along one axis: two tables
                    // 60 wide in a row need more than 94 between their middles.
                    const isApart =
                        Math.abs(x - Number(other.coord_x)) > w + ow || Math.abs(y - Number(other.coord_y)) > h + oh;
                    expect(isApart, `${area.name}: ${item.objid} and ${other.objid}`).toBe(true);
                }
            }
        }
    });

    it('comes again with the same seed, but for what lets people in', () => {
        // One moment for both; the default would read the clock twice.
        const now = Date.now();
        const [first, second] = [demoVenue({ now }).tables, demoVenue({ now }).tables];
        expect({ ...first, QRCODE: [] }).toEqual({ ...second, QRCODE: [] });
        const codes = [...first.QRCODE, ...second.QRCODE].map(({ authorization }) => authorization);
        // Codes repeat neither within one venue's data nor between two runs of the same seed.
        expect(new Set(codes).size).toBe(codes.length);
    });

    it('has only open orders while its first day has just begun', () => {
        // Size 40 asks for 15,000 past orders, yet at this hour none may have been paid.
        const { tables } = demoVenue({ days: 1, size: 40, now: Date.parse('2027-01-01T04:30:00Z') });
        expect(new Set(tables.TICKET.map(({ status }) => status))).not.toContain('PD');
    });

    it('makes the big venue of the measurements', () => {
        const { tables } = demoVenue(BIG_VENUE);
        const counts = countRows(tables);
        expect(counts.PRODUCT).toBeGreaterThanOrEqual(3000);
        expect(counts.TICKET).toBeGreaterThanOrEqual(15_000);
        expect(sum(Object.values(counts))).toBeGreaterThan(95_000);
        const rows = updateRows(tables);
        // Groups are PRODUCT rows too, so they count on both sides.
        expect(rows.find(({ table, objid }) => table === 'PLACE' && objid === '1')?.products).toHaveLength(
            tables.PRODUCT.filter(({ place }) => place === 1).length,
        );
    });

    // The letter follows from the number modulo 23: 12345678 leaves 14, which stands for Z, and 0
    // stands for T.
    it.each([
        ['12345678', 'Z'],
        ['00000000', 'T'],
    ])('closes the tax id of a person %s with %s', (digits, letter) => expect(personLetter(digits)).toBe(letter));

    // Doubling every other digit from the first and adding up the digits gives 2 + 6 + 1 + 5, the
    // others 2 + 4 + 6; the sum of 26 lacks 4 to the next ten.
    it('closes the tax id of a company', () => expect(companyDigit('1234567')).toBe('4'));
});
