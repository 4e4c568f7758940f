import { UnitEvents } from '@wire/flags';
import { askRefund, closeIfEmpty } from '../../src/app/modules/model/orders/ticket-actions';
import { Ticket } from '../../src/app/modules/model/ticket';
import type { Services } from '../http/answer';
import { checkOrder } from '../orders/order-check';
import { openTicket } from '../orders/stored-ticket';
import { newUnits } from '../store/new-units';
import { isEmptied, isStranded, lateUnits, lostUnits } from './merged-tickets';
import { isSettled, isTaken } from './payments';

/** Works out again what tickets cost that several devices have changed at once, and records it. */
export async function addUp(tickets: readonly string[], services: Services, author?: string): Promise<void> {
    for (const id of tickets) {
        try {
            oweLost(id, services);
            const row = services.store.get('TICKET', id)!;
            const { ticket, data } = openTicket(row, services, author);
            const part = partOff(ticket, services);
            ticket.FieldChanged('price');
            if (isEmptied(row, services.store)) closeIfEmpty(ticket);
            const isBack = isStranded(row, services.store);
            // Its money stands: that is no new payment.
            if (isBack && isTaken(row)) ticket.Data = { status: isSettled(row) ? 'PD' : 'PP' };
            else if (isBack) ticket.status = 'AC';
            // Its offers ended with it, or one has lost a unit, or a unit its offer. On other tickets they stay as they are.
            const isBroken = ticket.products.some(
                ({ status, offer, InOffer }) => offer && (status === 'DE' || !InOffer),
            );
            if (isBack || isBroken || isDearer(ticket)) ticket.Reckon();
            else ticket.DoUpdate();
            callForRefund(ticket, services);
            data.PushChange([...(part?.Commit ?? []), ...ticket.Commit]);
            await data.CommitChanges();
            const other = part && services.store.byUuid('TICKET', part._uuid);
            await record(other ? [id, other.objid] : [id], services, author);
        } catch (error) {
            console.error(`[ORDERS] could not add up ticket ${id}`, error);
        }
    }
}

/** What two devices have put onto an open order makes up an offer that neither of them knew of. */
function isDearer(ticket: Ticket): boolean {
    if (ticket.IsPaid || ticket.IsEmpty) return false;
    const copy = ticket.Copy();
    copy.Reckon();
    ticket.Recalculate();
    return (copy.price ?? 0) < (ticket.price ?? 0);
}

/**
 * Nobody has paid for what came onto a ticket while another device took the money. It becomes an order of its own, so
 * that the books hold what was taken, and the rest is still asked for.
 */
function partOff(ticket: Ticket, { store }: Services): Ticket | null {
    const late = new Set(lateUnits(store.get('TICKET', ticket.objid), store).map(({ objid }) => objid));
    if (!late.size) return null;
    const { place, qrcode, taxrate, comments, data } = ticket;
    // What staff had put onto an order is not its guest's to take back.
    const session = ticket.status === 'PR' ? null : ticket.session;
    const part = new Ticket(null, data);
    part.status = 'AC';
    // Of what its guest has added, those who prepare it may not have heard yet. Beside known units it is told at once.
    const untold = new Set(newUnits(store, ticket.objid!).map(({ unit }) => unit));
    const printed = ticket.printed && [...late].some(unit => !untold.has(unit));
    Object.assign(part, { place, qrcode, session, taxrate, printed, comments });
    for (const item of ticket.products.filter(({ objid }) => late.has(objid!))) {
        ticket.DelProduct(item);
        item.ticket = part;
        item.offer = null;
        part.AddProduct(item);
    }
    part.isopen = true;
    part.DoUpdate();
    return part;
}

/** What was taken off a ticket, or cancelled with it, while another device took the money for it is to be given back. */
function oweLost(id: string, { store }: Services): void {
    const ticket = store.get('TICKET', id);
    const lost = lostUnits(ticket, store);
    if (!lost.length) return;
    store.write(() => {
        for (const { objid, flags } of lost) {
            const values = { status: 'UN', flags: UnitEvents.with(flags as string, { UN: true, DE: false }) };
            store.update('TICKETPRODUCT', objid, values);
        }
    });
}

/** Whoever took money that has to go back may not have heard of that: the table tells everybody. */
function callForRefund(ticket: Ticket, { store }: Services): void {
    const calls = store.find('ASKWAITER', { ticket: ticket.objid, status: 'AC' });
    // The ticket knows of calls that are loaded.
    for (const { objid } of calls) ticket.data.storage.GetByRef('ASKWAITER', objid);
    if (ticket.ToRefund) askRefund(ticket);
    else if (ticket.request?.reason === 'REFUND') ticket.request = null;
}

/** The device that did not know of the payment has recorded another ticket than the one that was paid. */
async function record(tickets: readonly string[], services: Services, author?: string): Promise<void> {
    for (const id of tickets) await checkOrder(id, { isFilled: false, seen: [] }, services, author);
}
