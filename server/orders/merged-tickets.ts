import type { TableName } from '@wire/tables';
import { sumCents } from '../../src/app/modules/model/price-parts';
import type { Store } from '../store/store';

/** What makes up a ticket's price. */
const PARTS: ReadonlySet<TableName> = new Set(['TICKET', 'TICKETPRODUCT', 'TICKETOFFER', 'TICKETEXTRA'] as const);

/**
 * The changed tickets whose price is not the sum of what is on them: two devices have added something, and neither had
 * heard of the other.
 */
export function mergedTickets(changed: readonly { table: TableName; objid: string }[], store: Store): string[] {
    const tickets = changed
        .filter(({ table }) => PARTS.has(table))
        .map(({ table, objid }) => store.ticketOf(table, objid));
    return [...new Set(tickets)].filter(id => id !== null).filter(id => !isSummedUp(id, store));
}

function isSummedUp(id: string, store: Store): boolean {
    const ticket = store.get('TICKET', id);
    if (!ticket?.place || ['PA', 'CC', 'DE'].includes(ticket.status as string)) return true;
    const valid = (table: TableName) => store.find(table, { ticket: id }).filter(({ status }) => status !== 'DE');
    const [units, offers, extras] = [valid('TICKETPRODUCT'), valid('TICKETOFFER'), valid('TICKETEXTRA')];
    const applied = new Set(offers.map(({ objid }) => objid));
    const single = units.filter(({ offer }) => !applied.has(offer as string));
    const sum = sumCents([...single, ...offers, ...extras], ({ charge }) => Number(charge));
    return units.length === 0 || sum === Number(ticket.price);
}
