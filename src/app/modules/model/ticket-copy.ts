import type { Ticket } from './ticket';
import { unitsOfCopy } from './ticket-edits';

/**
 * Brings what staff changed on a copy of a ticket to the ticket itself, and answers that: units, notes, supplements taken
 * off or put back, and offers priced by hand. The copy is never sent. Doing it again changes nothing more.
 */
export function applyCopy(copy: Ticket): Ticket {
    const ticket = copy.CopyOf as Ticket;
    const offers = copy.offers.filter(({ IsValid }) => IsValid).map(applied => ({ applied, units: applied.products }));
    const { added, removed } = unitsOfCopy(copy);
    for (const item of added) {
        item.ticket = ticket;
        item.offer = null;
        ticket.CartAdd(item);
    }
    // What another device has been paid for meanwhile is to be given back.
    const gone = ticket.IsPaid && !ticket.IsToPay ? 'UN' : 'DE';
    for (const item of removed) {
        item.status = gone;
        ticket.CartDel(item, false);
    }
    if (copy.Edits?.notes) ticket.comments = copy.comments;

    const wasOpen = ticket.isopen;
    ticket.isopen = true;
    ticket.DoRefresh(ticket.table, true);
    for (const { applied, units } of offers) {
        const unit = ticket.products.find(item => units.some(other => other === item || other.CopyOf === item));
        if (unit?.offer?.offer !== applied.offer) continue;
        const { fixed, price } = applied;
        Object.assign(unit.offer, { fixed, price });
    }
    for (const { extra, status } of copy.extras.filter(({ IsValid }) => IsValid)) {
        const own = ticket.extras.find(applied => applied.IsValid && applied.extra === extra);
        if (own && own.status !== status) own.status = status;
    }
    ticket.DoRefresh(ticket.table, true);
    ticket.isopen = wasOpen;
    return ticket;
}
