import type { TicketStatus } from '@wire/statuses';
import { createHash } from 'node:crypto';
import type { Store } from './store';

/** The columns of the log, as the activity report reads them. */
export const COLUMNS = [
    'action',
    'date',
    'orderno',
    'series',
    'invceno',
    'status',
    'price',
    'refund',
    'payment',
    'paypal',
    'account',
    'session',
    'paidby',
    'paidon',
    'event',
    'hshchk',
    'error',
    'change',
    'drawer',
    'removed',
] as const;

/** One thing that happened: a ticket (e0), an opened drawer (e1), or a submission to SII (e2) or TicketBAI (e3). */
export type Entry = Partial<Record<Exclude<(typeof COLUMNS)[number], 'hshchk' | 'status'>, string | null>> & {
    readonly action: string;
    readonly status?: TicketStatus | null;
    readonly date: string;
    readonly event: 'e0' | 'e1' | 'e2' | 'e3';
};

/**
 * What happened at each venue, in the order in which it happened. Every entry carries a hash over itself and the entry
 * before, so that one that was changed or taken out by other means shows.
 */
export class Activity {
    constructor(private readonly _store: Store) {}

    add(venue: string, entry: Entry): void {
        const text = JSON.stringify(entry);
        const last = this._store.sql(`SELECT hash FROM activity WHERE venue = ? ORDER BY id DESC LIMIT 1`);
        const hash = chained((last.pluck().get(Number(venue)) as Buffer | undefined) ?? null, text);
        const sql = `INSERT INTO activity (venue, date, number, entry, hash) VALUES (?, ?, ?, ?, ?)`;
        this._store.sql(sql).run(Number(venue), entry.date, numberOf(entry), text, hash);
    }

    /** The last entry about a ticket with this number. */
    last(venue: string, ticket: Pick<Entry, 'series' | 'invceno' | 'orderno'>): Entry | null {
        const sql = `SELECT entry FROM activity WHERE venue = ? AND number = ? ORDER BY id DESC LIMIT 1`;
        const number = numberOf({ ...ticket, event: 'e0' });
        const text = number && this._store.sql(sql).pluck().get(Number(venue), number);
        return text ? (JSON.parse(text as string) as Entry) : null;
    }

    /** The entries dated within a span, both ends included, as rows in the order of `COLUMNS`. */
    between(venue: string, ini: string, end: string): unknown[][] {
        const sql = `SELECT entry, hash, (
                SELECT hash FROM activity before WHERE before.venue = activity.venue AND before.id < activity.id
                ORDER BY before.id DESC LIMIT 1
            ) FROM activity WHERE venue = ? AND date >= ? AND date <= ? ORDER BY id`;
        const found = this._store.sql(sql).raw().all(Number(venue), ini, end) as [string, Buffer, Buffer | null][];
        return found.map(([text, hash, previous]) => {
            const entry: Record<string, unknown> = JSON.parse(text);
            return COLUMNS.map(name =>
                name === 'hshchk' ? chained(previous, text).equals(hash) : (entry[name] ?? ''),
            );
        });
    }
}

function chained(previous: Buffer | null, text: string): Buffer {
    const hash = createHash('sha256');
    if (previous) hash.update(previous);
    return hash.update(text).digest();
}

/** A new invoice number begins a new history; an order that has none yet is known by its order number. */
function numberOf({ event, series, invceno, orderno }: Omit<Entry, 'action' | 'date'>): string | null {
    if (event !== 'e0') return null;
    return invceno ? `${series} ${invceno}` : (orderno ?? null);
}
