import { invoiceNumber, type InvoiceLetter } from '@wire/invoice-numbers';
import type { Row, Store } from './store';

/** All guests share one series, also those of another bar of the same company. */
export const GUEST_SERIES = 'S00000000';

/** The venues whose invoices the tax office gets from the same company: one of a stranger may claim its tax number. */
const SAME_ISSUER = `SELECT :venue UNION SELECT other.objid FROM PLACE own JOIN PLACE other ON other.user = own.user
    AND other.json ->> '$.taxid' = own.json ->> '$.taxid' WHERE own.objid = :venue`;

/** The counters of a venue: order numbers, and the invoice numbers of each series. */
export class Numbers {
    constructor(private readonly _store: Store) {}

    /** The next order number of a local day. */
    order(place: string, day: string): string {
        const sql = `INSERT INTO order_number VALUES (?, ?, 1) ON CONFLICT DO UPDATE SET last = last + 1 RETURNING last`;
        const last = this._store.sql(sql).pluck().get(Number(place), day) as number;
        return `${day.replaceAll('-', '')}-${last}`;
    }

    /** Goes on after the orders that are there already. */
    noteOrders(): void {
        const number = `json ->> '$.orderno'`;
        const sql = `INSERT INTO order_number
            SELECT venue, substr(${number}, 1, 4) || '-' || substr(${number}, 5, 2) || '-' || substr(${number}, 7, 2),
                max(CAST(substr(${number}, 10) AS INTEGER))
            FROM TICKET WHERE ${number} GLOB '[0-9]*-[0-9]*' GROUP BY 1, 2
            ON CONFLICT DO UPDATE SET last = max(last, excluded.last)`;
        this._store.sql(sql).run();
    }

    /** The highest numbers that a series has seen; letters without one are missing. */
    last(place: string, series: string): Partial<Record<InvoiceLetter, number>> {
        const sql = `SELECT letter, max(last) FROM number WHERE venue IN (${SAME_ISSUER}) AND series = :series GROUP BY letter`;
        const found = this._store
            .sql(sql)
            .raw()
            .all({ venue: Number(place), series });
        return Object.fromEntries(found as [InvoiceLetter, number][]);
    }

    /** Takes the next number, so that no other device gets it. */
    take(place: string, series: string, letter: InvoiceLetter): string {
        const next = (this.last(place, series)[letter] ?? 0) + 1;
        const sql = `INSERT INTO number VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET last = excluded.last`;
        this._store.sql(sql).run(Number(place), series, letter, next);
        return invoiceNumber(letter, next);
    }

    /** Notes the change that was signed last by whoever counts in a series: their next document names it. */
    noteSigned(place: string, series: string, { objid }: Row): void {
        const sql = `INSERT INTO last_change VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET change = excluded.change`;
        this._store.sql(sql).run(Number(place), series, Number(objid));
    }

    /** The change that was signed last by whoever counts in a series, cancellations apart. */
    lastChange(place: string, series: string): Row | null {
        const sql = `SELECT change FROM last_change JOIN TICKETBAI ON tckchg = change
            WHERE last_change.venue IN (${SAME_ISSUER}) AND series = :series ORDER BY TICKETBAI.objid DESC LIMIT 1`;
        const id = this._store
            .sql(sql)
            .pluck()
            .get({ venue: Number(place), series }) as number | undefined;
        return id ? this._store.get('TICKETCHANGE', String(id)) : null;
    }

    /** The identifier that a phone has kept, by the one that it calculates. */
    device(calc: string): string | null {
        return (
            (this._store.sql(`SELECT uuid FROM device WHERE calc = ?`).pluck().get(calc) as string | undefined) ?? null
        );
    }

    keepDevice(calc: string, uuid: string): void {
        this._store.sql(`INSERT OR IGNORE INTO device VALUES (?, ?)`).run(calc, uuid);
    }
}

/**
 * After eight nines a series would begin anew, with the numbers of earlier invoices. No bar gets so far by selling: what
 * names a number beyond this one is believed only where the one before it was given out.
 */
const LAST_LEAP = 90_000_000;

/** Keeps the highest number of each series, from which devices go on. */
export function noteNumber(store: Store, venue: number, row: Row): void {
    const series = row.series as string;
    const number = (row.table === 'TICKET' ? row.invceno : row.invoice) as string | null;
    const [, letter, digits] = /^([TRAF])(\d{1,8})$/.exec(number ?? '') ?? [];
    if (!letter) return;
    const count = Number(digits);
    const known = `SELECT last FROM number WHERE venue = ? AND series = ? AND letter = ?`;
    if (count > LAST_LEAP && store.sql(known).pluck().get(venue, series, letter) !== count - 1) return;
    const sql = `INSERT INTO number VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET last = max(last, excluded.last)`;
    store.sql(sql).run(venue, series, letter, count);
}

/** The numbers of a venue's other tables. */
export function otherTables(store: Store, place: string, table: string | undefined): string[] {
    const sql = `SELECT json ->> '$.number' FROM QRCODE WHERE place = ? AND status <> 'DE' AND objid <> ?`;
    return store
        .sql(sql)
        .pluck()
        .all(Number(place), Number(table ?? 0)) as string[];
}
