import { UnitEvents } from '@wire/flags';
import type { TableName } from '@wire/tables';
import { sumCents } from '../../src/app/modules/model/values/price-parts';
import { newUnits } from '../store/new-units';
import type { Row, Store } from '../store/store';
import { isPaidUnit, isSettled, isTaken, type Payments } from './payments';

/** What makes up a ticket's price. */
const PARTS: ReadonlySet<TableName> = new Set(['TICKET', 'TICKETPRODUCT', 'TICKETOFFER', 'TICKETEXTRA'] as const);

const unitsOf = (ticket: Row, store: Store, status: string) =>
    store.find('TICKETPRODUCT', { ticket: ticket.objid, status });

/**
 * The units of a paid ticket that came while another device took the money for the others, and those that staff put onto an
 * order that went back to its guest meanwhile.
 */
export function lateUnits(ticket: Row | null, store: Store): readonly Row[] {
    if (ticket?.status === 'PR') {
        const ofGuest = new Set(newUnits(store, ticket.objid).map(({ unit }) => unit));
        return ofGuest.size ? unitsOf(ticket, store, 'AC').filter(({ objid }) => !ofGuest.has(objid)) : [];
    }
    if (!ticket || !isTaken(ticket)) return [];
    const isPaid = ({ flags }: Row) => isPaidUnit(flags, ticket);
    const isMarked = store.find('TICKETPRODUCT', { ticket: ticket.objid }).some(isPaid);
    return isMarked ? unitsOf(ticket, store, 'AC').filter(unit => !isPaid(unit)) : [];
}

/** The units that were taken off a ticket while another device took the money for them. */
export function lostUnits(ticket: Row | null, store: Store): readonly Row[] {
    if (!ticket || !isSettled(ticket)) return [];
    return unitsOf(ticket, store, 'DE').filter(({ flags }) => {
        return UnitEvents.has(flags as string, 'PD') && !UnitEvents.has(flags as string, 'UN');
    });
}

/**
 * An order that was cancelled, or merged into another one, while a unit came onto it or could not leave it, be it because
 * another device had taken the money.
 */
export function isStranded(ticket: Row | null, store: Store): boolean {
    const isOver = ticket?.status === 'CC' || ticket?.status === 'DE';
    return isOver && unitsOf(ticket!, store, 'AC').some(({ flags }) => !isTaken(ticket) || isPaidUnit(flags, ticket));
}

/** An order from which two devices together have taken all units. */
export function isEmptied(ticket: Row | null, store: Store): boolean {
    if (!ticket || isSettled(ticket) || ['PA', 'PR', 'CC', 'DE'].includes(ticket.status as string)) return false;
    return !store.find('TICKETPRODUCT', { ticket: ticket.objid }).some(({ status }) => status !== 'DE');
}

/** Nobody has paid for the supplements that others put onto a ticket while its money was taken: they come off again. */
export function dropLateExtras(
    changed: readonly { table: TableName; objid: string }[],
    { paidNow }: Payments,
    store: Store,
): void {
    const sent = new Set(changed.filter(({ table }) => table === 'TICKETEXTRA').map(({ objid }) => objid));
    for (const id of paidNow) {
        const extras = store
            .find('TICKETEXTRA', { ticket: id })
            .filter(({ objid, status }) => status !== 'DE' && !sent.has(objid));
        if (!extras.length) continue;
        const ticket = store.get('TICKET', id);
        // A device that had not loaded them has paid them all the same. It may have cancelled the order since.
        const isPaid = ticket?.status !== 'CC' && sumCents(extras, ({ charge }) => Number(charge)) > 0;
        const isKept = isPaid && isSummedUp(ticket, store);
        for (const { objid, status } of extras) {
            // What staff had taken off was never charged.
            if (!isKept || status === 'UN') store.update('TICKETEXTRA', objid, { status: 'DE' });
        }
    }
}

/**
 * The changed tickets that two devices have worked on, neither of which had heard of the other: the price is not the sum
 * of what is on them, or not all of that was paid, or more.
 */
export function mergedTickets(
    changed: readonly { table: TableName; objid: string }[],
    { toAddUp }: Payments,
    store: Store,
): string[] {
    const tickets = changed
        .filter(({ table }) => PARTS.has(table))
        .map(({ table, objid }) => store.ticketOf(table, objid));
    return [...new Set([...tickets, ...toAddUp])]
        .filter(id => id !== null)
        .filter(id => {
            const ticket = store.get('TICKET', id);
            if (toAddUp.has(id) || (isEmptied(ticket, store) && (ticket!.products as string[]).length)) return true;
            if (lateUnits(ticket, store).length || lostUnits(ticket, store).length) return true;
            if (keepsCharge(ticket, store) || owesShares(ticket, store)) return true;
            return isStranded(ticket, store) || !isSummedUp(ticket, store) || !isInvoiced(ticket, store);
        });
}

function isSummedUp(ticket: Row | null, store: Store): boolean {
    if (!ticket?.place || ['PA', 'CC', 'DE'].includes(ticket.status as string)) return true;
    const valid = (table: TableName) =>
        store.find(table, { ticket: ticket.objid }).filter(({ status }) => status !== 'DE');
    const [offers, extras] = [valid('TICKETOFFER'), valid('TICKETEXTRA')];
    const units = [...valid('TICKETPRODUCT'), ...lostUnits(ticket, store)];
    const applied = new Set(offers.map(({ objid }) => objid));
    const single = units.filter(({ offer }) => !applied.has(offer as string));
    const sum = sumCents([...single, ...offers, ...extras], ({ charge }) => Number(charge));
    return units.length === 0 || sum === Number(ticket.price);
}

/**
 * Two devices have each returned a part of a paid order, and neither knew that it was the last one: the charge for the table
 * goes back with that.
 */
function keepsCharge(ticket: Row | null, store: Store): boolean {
    if (!ticket || !isSettled(ticket) || !unitsOf(ticket, store, 'UN').length) return false;
    const extras = store.find('TICKETEXTRA', { ticket: ticket.objid, status: 'AC' });
    const isKept = extras.some(({ charge, refund }) => Number(charge) > Number(refund));
    return isKept && !unitsOf(ticket, store, 'AC').length;
}

/**
 * What goes back of an offer or a supplement is stored with that, for all units that are owed. Who has returned one of several
 * may have worked that out just before hearing of another one.
 */
function owesShares(ticket: Row | null, store: Store): boolean {
    if (!ticket || !isSettled(ticket)) return false;
    const owed = unitsOf(ticket, store, 'UN');
    const back = unitsOf(ticket, store, 'DE').filter(({ flags }) => UnitEvents.has(flags as string, 'UN'));
    if (!owed.length || owed.length + back.length < 2) return false;
    const tables = ['TICKETOFFER', 'TICKETEXTRA'] as const;
    return tables.some(table => store.find(table, { ticket: ticket.objid, status: 'AC' }).length > 0);
}

/** Two devices that have each written an invoice may both send nothing more: one may stand, with the right amount. */
function isInvoiced(ticket: Row | null, store: Store): boolean {
    const records = store.find('TICKETCHANGE', { ticket: ticket!.objid }).filter(({ reason }) => reason !== 'T');
    const followed = new Set(records.map(({ prev }) => prev));
    const standing = records.filter(({ objid, reason }) => reason !== 'C' && !followed.has(objid));
    // What is cancelled may wait for its refund.
    if (ticket!.status === 'CC' && unitsOf(ticket!, store, 'UN').length) return true;
    if (ticket!.status === 'DE' || ticket!.status === 'CC') return standing.length === 0;
    if (!records.length || !(ticket!.products as string[]).length) return true;
    return standing.length === 1 && Number(standing[0].total) === Number(ticket!.price);
}
