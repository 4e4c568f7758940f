import type { Ticket } from './ticket';
import { unitsOfCopy } from './ticket-edits';
import type { TicketExtra } from './ticket-extra';
import type { TicketOffer } from './ticket-offer';

function isRepriced({ IsValid, CopyOf, fixed, price }: TicketOffer): boolean {
    const before = CopyOf as TicketOffer | null;
    return IsValid && (fixed !== (before?.fixed ?? false) || price !== (before?.price ?? null));
}

/** What staff have changed on a copy of a ticket: units, notes, supplements taken off or put back, offers priced by hand. */
function editsOf(copy: Ticket) {
    return {
        ...unitsOfCopy(copy),
        notes: copy.Edits?.notes ? [copy.comments] : [],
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

/**
 * Brings what staff changed on a copy of a ticket to the ticket itself, and answers that. The copy is never sent. Doing it
 * again changes nothing more.
 */
export function applyCopy(copy: Ticket): Ticket {
    const ticket = copy.CopyOf as Ticket;
    const { added, removed, notes, extras } = editsOf(copy);
    // One that came about on the copy costs what it did there, also where the ticket still has one with a price set by hand.
    const offers = copy.offers.filter(applied => isRepriced(applied) || (applied.IsValid && !applied.CopyOf));
    // Read while the units are still on the copy.
    const repriced = offers.map(applied => ({ applied, units: applied.products }));
    for (const item of added) {
        item.ticket = ticket;
        item.offer = null;
    }
    ticket.CartAdd(...added);
    // What another device has been paid for meanwhile is to be given back.
    for (const item of removed) {
        item.status = item.EndStatus;
        // Who prepared it would leave out the next one.
        if (!item.IsServed) ticket.CartDel(item, false);
    }
    if (notes.length) ticket.comments = copy.comments;

    ticket.Reckon(copy);
    for (const { applied, units } of repriced) {
        const unit = ticket.products.find(item => units.some(other => other === item || other.CopyOf === item));
        if (unit?.offer?.offer !== applied.offer) continue;
        const { fixed, price } = applied;
        Object.assign(unit.offer, { fixed, price });
    }
    for (const { extra, status } of extras) {
        const own = ticket.extras.find(applied => applied.IsValid && applied.extra === extra);
        if (own && own.status !== status) own.status = status;
    }
    ticket.Reckon(copy);
    return ticket;
}
