import type { Place } from '../../../../modules/model/place';
import type { TicketEvent } from '../../../../modules/model/ticket';

const waiting = new WeakSet<Place>();

/**
 * Has a venue's orders printed from now on, also while the printing itself is still on its way: what it has missed it
 * gets when it comes. Whoever sends an order meanwhile is told, once, that nobody reads it yet.
 */
export async function printOrders(
    place: Place,
    printing: Promise<{ Follow(place: Place): void }>,
    tell: () => void,
): Promise<void> {
    if (waiting.has(place)) return;
    waiting.add(place);
    const missed: TicketEvent[] = [];
    const listening = place.OnTicket.subscribe(event => {
        if (!missed.length && place.printsvc?.ActivePrinters.length) tell();
        missed.push(event);
    });
    (await printing).Follow(place);
    waiting.delete(place);
    listening.unsubscribe();
    for (const event of missed) place.OnTicket.next(event);
}
