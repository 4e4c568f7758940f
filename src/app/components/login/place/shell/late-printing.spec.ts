/*
 * Tests that orders sent before the printing code has loaded are kept, then printed in order, each
 * one once. The promise is resolved by hand, so the test decides which orders come too early.
 */
import { Subject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import type { Place } from '../../../../modules/model/place';
import type { TicketEvent } from '../../../../modules/model/ticket';
import { printOrders } from './late-printing';

it('what is ordered before the printing has come is printed once it is there, and told at once', async () => {
    const OnTicket = new Subject<TicketEvent>();
    const place = { OnTicket, printsvc: { ActivePrinters: [{}] } } as unknown as Place;
    const [first, second, third] = [1, 2, 3].map(number => ({ ticket: { number } }) as unknown as TicketEvent);
    const printed: TicketEvent[] = [];
    const Follow = ({ OnTicket }: Place) => void OnTicket.subscribe(event => printed.push(event));
    const tell = vi.fn();
    let arrive!: (printing: { Follow: typeof Follow }) => void;
    const printing = new Promise<{ Follow: typeof Follow }>(resolve => (arrive = resolve));
    // Somebody leaves the venue meanwhile, and comes back.
    const ready = [printOrders(place, printing, tell), printOrders(place, printing, tell)];
    OnTicket.next(first);
    OnTicket.next(second);
    expect(tell).toHaveBeenCalledOnce();
    arrive({ Follow });
    await Promise.all(ready);
    OnTicket.next(third);
    // The first two are replayed after Follow has subscribed, the third arrives directly.
    expect(printed).toEqual([first, second, third]);
});
