import type { Row, Store } from './store';

const PARTS = ['TICKETPRODUCT', 'TICKETOFFER', 'TICKETEXTRA'].map(
    table => `SELECT stamp FROM ${table} WHERE root = @id`,
);
const STAMPS = ['SELECT stamp FROM TICKET WHERE objid = @id', ...PARTS].join(' UNION ALL ');

/** When a ticket, or what makes up its price, was changed last. */
export function lastChange(store: Store, ticket: string): number {
    const sql = `SELECT max(stamp) FROM (${STAMPS})`;
    return store
        .sql(sql)
        .pluck()
        .get({ id: Number(ticket) }) as number;
}

/** Whether any order of a venue was made or changed since a server time. */
export function hasSold(store: Store, place: string, since: string): boolean {
    const sql = `SELECT 1 FROM TICKET INDEXED BY TICKET_venue_updated
        WHERE venue = ? AND updated >= ? AND status <> 'PA' LIMIT 1`;
    return store.sql(sql).get(Number(place), since) !== undefined;
}

/** Whether a row was changed after somebody had last heard of anything. */
export function isUnheard(store: Store, { table, objid }: Row, heard: number): boolean {
    return (store.sql(`SELECT stamp FROM "${table}" WHERE objid = ?`).pluck().get(Number(objid)) as number) > heard;
}
