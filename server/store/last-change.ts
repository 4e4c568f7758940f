import type { Store } from './store';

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
