import { TicketFlags } from '@wire/flags';
import { isOpen } from '@wire/statuses';
import { canBeHad, canOrder } from '../../src/app/modules/model/orders/guest-order';
import type { Ticket } from '../../src/app/modules/model/ticket';
import type { TicketProduct } from '../../src/app/modules/model/ticket-product';
import { optionOf } from '../option';
import { isStaff } from '../rights/caller';
import { forgetNewUnit, forgetNewUnits, newUnits, setAccepted } from '../store/new-units';
import type { Row, Store } from '../store/store';
import type { Applied, Work } from '../sync/apply';
import { lateUnits } from '../merging/merged-tickets';
import { isTaken } from '../merging/payments';

/** Guests can only have what the venue serves them now; staff and customers at home order when they like. */
function isToBeHad(ticket: Ticket, item: TicketProduct): boolean {
    return canBeHad(item) && (ticket.source !== 'QR' || canOrder(item.product!));
}

/** Whether all that stands on a ticket can be had. */
export function isComplete(ticket: Ticket): boolean {
    return ticket.products.filter(({ status }) => status === 'AC').every(item => isToBeHad(ticket, item));
}

/**
 * Takes what a guest has just ordered. When something of it can't be had, all of it goes back to the guest, whose device
 * may have shown the menu of a moment ago: half an order is not what was asked for. So does an order that comes to a sum
 * which its guest has not seen.
 */
export function takeNewUnits(ticket: Ticket, seen: readonly number[], store: Store): void {
    const id = ticket.objid!;
    if (ticket.status === 'PR') return setAccepted(store, id, false);
    // Whoever took the money has sold what is on it, and may have served it or taken it back since.
    if (isTaken(store.get('TICKET', id))) return setAccepted(store, id, true);
    if (!isOpen(ticket.status)) return;
    const open = new Set(newUnits(store, id).flatMap(({ unit, accepted }) => (accepted ? [] : [unit])));
    const ordered = ticket.products.filter(({ status }) => status === 'AC');
    // What was served was there to be had.
    const added = ordered.filter(item => open.has(item.objid!) && !item.HasEvent('RD'));
    const isWhole = added.length === ordered.length;
    const isAgreed = !isWhole || !seen.length || seen.includes(ticket.price ?? 0);
    if (isAgreed && added.every(item => isToBeHad(ticket, item))) return setAccepted(store, id, true);
    if (isWhole) ticket.status = 'PR';
    else for (const item of added) item.status = 'DE';
}

/**
 * Where payment comes first, the device of staff that takes the money for an order, or puts it together with a known one,
 * tells all that it then has on it, and sends that. The rest is still to be told.
 */
export function forgetTold({ echoes }: Applied, { caller, store, payments }: Work, until: number): void {
    const told = new Set(payments.paidNow);
    const paysFirst = (ticket: Row | null): ticket is Row =>
        ticket !== null &&
        isStaff(caller.roleAt(ticket.place as string)) &&
        Number(optionOf(store, ticket.place as string, 'optionPrePayment')) > 0;
    const units = echoes.filter(({ change, before }) => change.table === 'TICKETPRODUCT' && before);
    for (const { change, objid, before } of echoes) {
        // Few changes make anything known: the others need no look at the order and its venue.
        if (change.table !== 'TICKET' || !before || isKnown(before)) continue;
        const ticket = store.get('TICKET', objid);
        if (!paysFirst(ticket)) continue;
        // It may have been paid and opened again since. That its slips have gone out says nothing of what was added later.
        const { touched } = change;
        const isSent = units.some(({ before }) => before!.ticket === objid);
        const isChanged = isSent || touched.some(name => name !== 'flags');
        const isTold = touched.includes('paidon') || (isKnown(ticket) && isChanged);
        if (isTold) told.add(objid);
        // An older application does not send what it has told. It had heard of that until then.
        if (isTold && !isSent) {
            // What came while the money was taken was not paid with it: it waits for its own payment.
            const late = lateUnits(ticket, store).map(({ objid }) => objid);
            forgetNewUnits(store, objid, until, late);
        }
        if (isKnown(ticket)) payments.toAddUp.add(objid);
    }
    for (const { objid, before } of units) {
        const id = store.ticketOf('TICKETPRODUCT', objid)!;
        if (before!.ticket === id && !told.has(id)) continue;
        const ticket = store.get('TICKET', id);
        if (paysFirst(ticket) && isKnown(ticket)) forgetNewUnit(store, objid);
    }
}

const isKnown = (ticket: Row): boolean =>
    isTaken(ticket) || TicketFlags.has(ticket.flags as string, 'NewTicketPrinted');
