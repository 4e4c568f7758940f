import type { TableName } from '@wire/tables';
import { sumCents } from '../../src/app/modules/model/price-parts';
import type { Row, Store } from '../store/store';

/** What makes up a ticket's price. */
const PARTS: ReadonlySet<TableName> = new Set(['TICKET', 'TICKETPRODUCT', 'TICKETOFFER', 'TICKETEXTRA'] as const);

/** Where a unit's flags say that it was given back, and that it was paid. */
const [RETURNED, PAID] = [1, 4];

/** The money for the ticket has come, whatever happened to the order after that. A ticket opened again has lost the time. */
export const isSettled = (ticket: Row | null): boolean =>
    ticket?.status === 'PD' || (Boolean(ticket?.paidon) && ['RD', 'CC', 'DE'].includes(ticket!.status as string));

export const isPaidUnit = (flags: string | null | undefined): boolean => flags?.[PAID] === '1';

/** The units of a paid ticket that came while another device took the money for the others. */
export function lateUnits(ticket: Row | null, store: Store): readonly Row[] {
    if (!ticket || !isSettled(ticket)) return [];
    const units = store.find('TICKETPRODUCT', { ticket: ticket.objid, status: 'AC' });
    const late = units.filter(({ flags }) => !isPaidUnit(flags as string | null));
    return late.length < units.length ? late : [];
}

/** The units that were taken off a ticket while another device took the money for them. */
export function lostUnits(ticket: Row | null, store: Store): readonly Row[] {
    if (!ticket || !isSettled(ticket)) return [];
    const units = store.find('TICKETPRODUCT', { ticket: ticket.objid, status: 'DE' });
    return units.filter(({ flags }) => isPaidUnit(flags as string) && (flags as string)[RETURNED] !== '1');
}

/**
 * The changed tickets that two devices have worked on, neither of which had heard of the other: the price is not the sum
 * of what is on them, or not all of that was paid, or more.
 */
export function mergedTickets(changed: readonly { table: TableName; objid: string }[], store: Store): string[] {
    const tickets = changed
        .filter(({ table }) => PARTS.has(table))
        .map(({ table, objid }) => store.ticketOf(table, objid));
    return [...new Set(tickets)]
        .filter(id => id !== null)
        .filter(id => {
            const ticket = store.get('TICKET', id);
            return [lateUnits, lostUnits].some(find => find(ticket, store).length) || !isSummedUp(ticket, store);
        });
}

function isSummedUp(ticket: Row | null, store: Store): boolean {
    if (!ticket?.place || ['PA', 'CC', 'DE'].includes(ticket.status as string)) return true;
    const valid = (table: TableName) =>
        store.find(table, { ticket: ticket.objid }).filter(({ status }) => status !== 'DE');
    const [units, offers, extras] = [valid('TICKETPRODUCT'), valid('TICKETOFFER'), valid('TICKETEXTRA')];
    const applied = new Set(offers.map(({ objid }) => objid));
    const single = units.filter(({ offer }) => !applied.has(offer as string));
    const sum = sumCents([...single, ...offers, ...extras], ({ charge }) => Number(charge));
    return units.length === 0 || sum === Number(ticket.price);
}
