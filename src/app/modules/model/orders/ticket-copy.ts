import type { Ticket } from '../ticket';
import { joinNotes, sourcesOf, unitsOfCopy } from './ticket-edits';
import { likeness } from '../paper/order-slip';
import type { TicketExtra } from '../ticket-extra';
import type { TicketOffer } from '../ticket-offer';
import type { TicketProduct } from '../ticket-product';

function isRepriced({ IsValid, CopyOf, fixed, price }: TicketOffer): boolean {
    const before = CopyOf as TicketOffer | null;
    return IsValid && (fixed !== (before?.fixed ?? false) || price !== (before?.price ?? null));
}

/** What staff have changed on a copy of a ticket: units, notes, supplements taken off or put back, offers priced by hand. */
function editsOf(copy: Ticket) {
    return {
        ...unitsOfCopy(copy),
        notes: copy.Edits?.head ? [copy.comments] : [],
        offers: copy.offers.filter(isRepriced),
        extras: copy.extras.filter(({ IsValid, CopyOf, status }) => {
            return IsValid && status !== ((CopyOf as TicketExtra | null)?.status ?? 'AC');
        }),
    };
}

/** Whether something would be lost if the order in the cart, a new one or a copy, were dropped. */
export function isEdited(cart: Ticket): boolean {
    if (!cart.CopyOf) return !cart.IsEmpty || Boolean(cart.comments);
    return Object.values(editsOf(cart)).some(({ length }) => length > 0);
}

/** The other orders onto which colleagues have put units of the copied one since. */
export function othersOf(copy: Ticket): readonly Ticket[] {
    const homes = new Set(sourcesOf(copy).map(({ ticket }) => ticket));
    return [...homes].filter(home => home !== null && home !== copy.CopyOf) as Ticket[];
}

/**
 * Brings what staff changed on a copy of a ticket to the ticket itself, and answers that. What colleagues have put onto others
 * meanwhile is changed there. The copy is never sent. Doing it again changes nothing more.
 */
export function applyCopy(copy: Ticket): Ticket {
    const ticket = copy.CopyOf as Ticket;
    const { added, removed, notes, extras } = editsOf(copy);
    const goneOf = (item: TicketProduct) => [...copy.Edits!.removed].find(({ CopyOf }) => CopyOf === item)!;
    // One that came about on the copy costs what it did there, also where the ticket still has one with a price set by hand.
    const offers = copy.offers.filter(applied => isRepriced(applied) || (applied.IsValid && !applied.CopyOf));
    // Read while the units are still on the copy.
    const repriced = offers.map(applied => ({ applied, units: applied.products }));
    for (const item of added) {
        item.ticket = ticket;
        item.offer = null;
    }
    for (const item of removed) {
        // Served while it was being changed here.
        const same = item.IsServed && added.find(other => !other.IsServed && likeness(other) === likeness(item));
        if (same && !goneOf(item).IsServed) same.AddEvent('RD');
    }
    ticket.CartAdd(...added);
    // What has come in place of a served dish is that dish, at another price.
    for (const item of added) if (item.IsServed) ticket.Edits?.added.delete(item);
    // What another device has been paid for meanwhile is to be given back.
    for (const item of removed) {
        // One that was replaced on the copy says what was lost by that.
        if (item.EndStatus === 'DE') item.price = goneOf(item).price;
        item.status = item.EndStatus;
        // Who prepared it would leave out the next one.
        if (!item.IsServed) item.ticket?.CartDel(item, false);
    }
    const others = othersOf(copy);
    const isGone = ticket.status === 'DE' && others.length > 0;
    // Allergies stand there: they follow the dishes.
    if (notes.length && isGone) for (const other of others) other.comments = joinNotes(other.comments, copy.comments);
    else if (notes.length) ticket.comments = copy.comments;

    for (const other of others.filter(home => removed.some(item => item.ticket === home))) {
        other.Reckon();
        // Without what was on the house it costs the same.
        other.Touch();
    }
    ticket.Reckon(copy.Terms);
    for (const { applied, units } of repriced) {
        const unit = units
            .map(item => (item.CopyOf as TicketProduct | null) ?? item)
            .find(({ status }) => status !== 'DE');
        if (unit?.InOffer?.offer !== applied.offer) continue;
        const { fixed, price } = applied;
        Object.assign(unit.InOffer, { fixed, price });
        if (unit.ticket !== ticket) unit.ticket!.Reckon();
    }
    for (const { extra, status } of extras) {
        const own = ticket.extras.find(applied => applied.IsValid && applied.extra === extra);
        if (own && own.status !== status) own.status = status;
    }
    ticket.Reckon(copy.Terms);
    return ticket;
}
