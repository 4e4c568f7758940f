import { REPORTED_TABLES } from '@wire/reports';
import { TABLES, type TableName } from '@wire/tables';
import { shareOut, sumCents } from '../../src/app/modules/model/values/price-parts';
import { TICKET_FAMILY } from './family';
import type { Store } from './store';

/** The table's row without the lists that name objects which a report does not get. */
function shown(table: TableName, isListed = (child: TableName): boolean => REPORTED_TABLES.has(child)): string {
    const lists = Object.entries(TABLES[table].lists).filter(([, list]) => !isListed(list.table));
    if (lists.length === 0) return `"${table}".json`;
    return `json_remove("${table}".json, ${lists.map(([name]) => `'$.${name}'`).join()})`;
}

/** Server times: from the first, included, to the second, excluded. */
export interface Span {
    readonly since: string;
    readonly until: string;
}

export interface SoldProduct {
    readonly objid: string;
    readonly name: string | null;
    readonly price: number;
    readonly items: { objid: string; inoffer: boolean; charge: number }[];
}

const within = (time: string): string => `${time} >= @since AND ${time} < @until`;
const timed = (time: string): string =>
    `SELECT objid FROM TICKET INDEXED BY TICKET_venue_${time} WHERE venue = @place AND ${within(time)}`;

/**
 * What is changed later still counts for the day on which it was paid. A first answer finds few tickets of all years by
 * their time; the next ones find the few that have changed since.
 */
const LISTED = {
    created: { first: `objid IN (${timed('created')})`, next: within('created') },
    updated: {
        first: `objid IN (${timed('updated')} UNION ${timed('paidon')})`,
        next: `(${within('updated')} OR ${within('paidon')})`,
    },
} as const;

/** The units that have another state than at `stamp`, be it by their ticket. */
const CHANGED = `TICKETPRODUCT.objid IN (
    SELECT objid FROM TICKETPRODUCT WHERE venue = @place AND stamp > @stamp
    UNION ALL SELECT objid FROM TICKETPRODUCT WHERE ticket IN (SELECT objid FROM TICKET WHERE venue = @place AND stamp > @stamp)
)`;
/** Few units change between two answers: they come first, or each ticket would be held against each of them. */
const CHANGED_UNITS = 'TICKETPRODUCT CROSS JOIN TICKET ON TICKET.objid = TICKETPRODUCT.ticket';
/** What is returned leaves the order's price when its money is given back, and in an offer at once. */
const COUNTS = `(TICKETPRODUCT.status = 'AC' OR (TICKETPRODUCT.status = 'UN' AND NOT EXISTS (
    SELECT 1 FROM TICKETOFFER WHERE TICKETOFFER.objid = TICKETPRODUCT.offer AND TICKETOFFER.ticket = TICKETPRODUCT.ticket
        AND TICKETOFFER.status <> 'DE'
)))`;
const SOLD = `${COUNTS} AND TICKET.status NOT IN ('PA', 'PR', 'CC', 'DE')
    AND TICKET.created >= @since AND TICKET.created < @until`;

/** Whether somebody has set the price of a unit, or that of its offer. */
const BY_HAND = `TICKETPRODUCT.offer IS NOT NULL AND (TICKETPRODUCT.json ->> '$.fixed' = '1' OR EXISTS (
    SELECT 1 FROM TICKETOFFER WHERE TICKETOFFER.objid = TICKETPRODUCT.offer AND TICKETOFFER.json ->> '$.fixed' = '1'
))`;

/** Reads past business for reports. */
export class Reports {
    constructor(private readonly _store: Store) {}

    /**
     * Tickets made in a span, or changed or paid in it, as JSON texts without their child lists, behind the sessions that
     * they name. Only of tickets changed after `stamp`.
     */
    tickets(place: string, span: Span, by: keyof typeof LISTED, stamp: number): string[] {
        const from = stamp
            ? `FROM TICKET INDEXED BY TICKET_venue WHERE venue = @place AND stamp > @stamp AND status <> 'PA' AND ${LISTED[by].next}`
            : `FROM TICKET WHERE status <> 'PA' AND ${LISTED[by].first}`;
        const read = (sql: string) =>
            this._store
                .sql(sql)
                .pluck()
                .all({ place: Number(place), stamp, ...span }) as string[];
        const named = `SELECT session ${from} UNION SELECT paidby ${from}`;
        return [
            ...read(`SELECT json FROM SESSION WHERE objid IN (${named})`),
            ...read(`SELECT ${shown('TICKET', () => false)} ${from} ORDER BY objid`),
        ];
    }

    /** Everything that these tickets are made of and name, as JSON texts. */
    ticketDetails(tickets: readonly string[]): string[] {
        const bound = JSON.stringify(tickets.map(Number));
        const below = TICKET_FAMILY.map(table => [table, `root IN (SELECT value FROM json_each(?))`] as const);
        return this._collect([['TICKET', 'objid IN (SELECT value FROM json_each(?))'], ...below], bound);
    }

    /** The units sold in a span of a venue's tickets, by product. Only of tickets changed after `stamp`. */
    products(place: string, span: Span, stamp: number): SoldProduct[] {
        const sql = `SELECT PRODUCT.objid, PRODUCT.json ->> '$.name', PRODUCT.json ->> '$.price', TICKETPRODUCT.objid,
                TICKETPRODUCT.offer, TICKETPRODUCT.json ->> '$.charge', ${BY_HAND}
            FROM ${stamp ? CHANGED_UNITS : 'TICKET CROSS JOIN TICKETPRODUCT ON TICKETPRODUCT.ticket = TICKET.objid'}
            JOIN PRODUCT ON PRODUCT.objid = TICKETPRODUCT.product
            WHERE TICKET.venue = @place AND ${stamp ? `${CHANGED} AND ` : ''}${SOLD}
            ORDER BY PRODUCT.objid, TICKETPRODUCT.objid`;
        type Found = [number, string | null, string | null, number, number | null, string | null, number];
        const rows = this._store
            .sql(sql)
            .raw()
            .all({ place: Number(place), stamp, ...span }) as Found[];
        const shares = this._shares(new Set(rows.flatMap(([, , , , offer, , byHand]) => (byHand && offer) || [])));
        const products = new Map<number, SoldProduct>();
        for (const [id, name, price, line, offer, charge] of rows) {
            const product = products.get(id) ?? { objid: String(id), name, price: Number(price), items: [] };
            products.set(id, product);
            product.items.push({
                objid: String(line),
                inoffer: offer !== null,
                charge: shares.get(line) ?? Number(charge),
            });
        }
        return [...products.values()];
    }

    /**
     * What the units of these offers were charged. A unit keeps the price that was set for it by hand, for the day on which
     * it leaves the offer, and on the house it costs nothing, whatever it says.
     */
    private _shares(offers: ReadonlySet<number>): ReadonlyMap<number, number> {
        const units = this._store
            .sql(
                `SELECT TICKETPRODUCT.objid, PRODUCT.json ->> '$.price', TICKETPRODUCT.json ->> '$.charge', TICKETOFFER.json ->> '$.charge'
                FROM TICKETOFFER JOIN TICKETPRODUCT ON TICKETPRODUCT.ticket = TICKETOFFER.ticket
                JOIN PRODUCT ON PRODUCT.objid = TICKETPRODUCT.product
                WHERE TICKETOFFER.objid = ? AND TICKETPRODUCT.offer = TICKETOFFER.objid AND TICKETPRODUCT.status = 'AC'`,
            )
            .raw();
        const shares = new Map<number, number>();
        for (const offer of offers) {
            const found = units.all(offer) as [number, string | null, string | null, string | null][];
            const total = Number(found[0]?.[3]);
            if (sumCents(found, ([, , charge]) => Number(charge)) === total) continue;
            const parts = shareOut(
                total,
                found.map(([, price]) => Number(price)),
            );
            for (const [at, [unit]] of found.entries()) shares.set(unit, parts[at]);
        }
        return shares;
    }

    /** The units changed after `stamp` that do not count as sold in the span, or no longer do. */
    unsold(place: string, span: Span, stamp: number): string[] {
        const sql = `SELECT CAST(TICKETPRODUCT.objid AS TEXT)
            FROM ${CHANGED_UNITS}
            WHERE ${CHANGED} AND (${SOLD}) IS NOT TRUE`;
        return this._store
            .sql(sql)
            .pluck()
            .all({ place: Number(place), stamp, ...span }) as string[];
    }

    /** The units of these products that were sold in a span, with what they name, as JSON texts. */
    productDetails(place: string, products: readonly string[], { since, until }: Span): string[] {
        const sql = `SELECT TICKETPRODUCT.objid FROM TICKET JOIN TICKETPRODUCT ON TICKETPRODUCT.ticket = TICKET.objid
            WHERE TICKET.venue = @place AND TICKETPRODUCT.product IN (SELECT value FROM json_each(@products)) AND ${SOLD}`;
        const wanted = { place: Number(place), products: JSON.stringify(products.map(Number)), since, until };
        const bound = JSON.stringify(this._store.sql(sql).pluck().all(wanted));
        const units = `SELECT value FROM json_each(?)`;
        const tickets = `objid IN (SELECT ticket FROM TICKETPRODUCT WHERE objid IN (${units}))`;
        return this._collect(
            [
                ['TICKETPRODUCT', `objid IN (${units})`],
                ['TICKETOPTION', `product IN (${units})`],
                ['TICKETOFFER', `objid IN (SELECT offer FROM TICKETPRODUCT WHERE objid IN (${units}))`],
                ['TICKET', tickets],
            ],
            bound,
        );
    }

    /** The rows of each table that its condition finds, and the rows that those name. */
    private _collect(wanted: readonly (readonly [TableName, string])[], bound: string): string[] {
        const found = new Map<string, string>();
        const named = new Map<TableName, Set<string>>();
        for (const [table, where] of wanted) {
            const sql = `SELECT ${shown(table)} FROM "${table}" WHERE ${where} ORDER BY objid`;
            for (const json of this._store.sql(sql).pluck().all(bound) as string[]) {
                const row = JSON.parse(json) as Record<string, string | null>;
                found.set(`${table} ${row.objid}`, json);
                for (const [name, { to }] of Object.entries(TABLES[table].fields)) {
                    if (!to || !row[name] || !REPORTED_TABLES.has(to)) continue;
                    named.set(to, (named.get(to) ?? new Set()).add(row[name]));
                }
            }
        }
        for (const [table, ids] of named) {
            const sql = `SELECT ${shown(table)} FROM "${table}" WHERE objid IN (SELECT value FROM json_each(?))`;
            const missing = [...ids].filter(id => !found.has(`${table} ${id}`)).map(Number);
            for (const json of this._store.sql(sql).pluck().all(JSON.stringify(missing)) as string[]) {
                found.set(`${table} ${(JSON.parse(json) as { objid: string }).objid}`, json);
            }
        }
        return [...found.values()];
    }
}
