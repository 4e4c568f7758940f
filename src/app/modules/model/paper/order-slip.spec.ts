/*
 * Checks how changes of a ticket become kitchen and bar slips. The tests build tickets in a test
 * bar, let takeChanges collect what is new since the last call, and pass that through slipBlocks
 * to slipHead, slipMarkup or slipLog. Because each take uses up the edits, most tests call
 * TakeEdits first, so that only the later steps count. The translator handed to slipMarkup returns
 * its key, which is why the expected markup holds text keys.
 */
import { expect, it } from 'vitest';
import { slipBlocks, slipHead, slipLog, slipMarkup, takeChanges, type SlipPrinter } from './order-slip';
import { openBar } from '../testing/test-bar';
import { moveTo, placeOrder, split } from '../orders/ticket-actions';

it('each printer gets what is prepared there, like units on one line, and nobody else hears of it', () => {
    const bar = openBar();
    const [beer, fish, group] = [bar.sell(2), bar.sell(9, 0), bar.sell(0)];
    Object.assign(beer.Record, { name: 'Caña', type: 'BAR' });
    Object.assign(fish.Record, { name: 'Merluza <2>', type: 'KIT' });
    Object.assign(group.Record, { isgroup: true });
    fish.parent = group;
    const [fried] = fish.categories[0].options;
    Object.assign(fried.Record, { name: 'Frita' });
    const ticket = bar.order(beer, [fish, fried], [fish, fried], fish);
    // A BAR printer goes by `updates` alone, a KIT printer by the product's type, and an SPC
    // printer by its `Routes`.
    const printers: SlipPrinter[] = [
        { type: 'BAR', updates: false },
        { type: 'BAR', updates: true },
        { type: 'KIT', updates: true },
        { type: 'SPC', updates: true, Routes: product => product.IsChild(group) },
        { type: 'SPC', updates: true, Routes: product => product === beer },
    ];
    // The beer is left out, so the last printer, which routes only beer, has nothing to print; the
    // first has `updates` off and gets no block either.
    const toInsert = ticket.products.slice(1);
    const blocks = slipBlocks(ticket, printers, { toInsert, toDelete: [], modified: false });
    expect([...blocks.keys()]).toEqual(printers.slice(1, 4));
    const lines = blocks.get(printers[2])!.toInsert.map(({ count, value }) => [count, value.options]);
    expect(lines).toEqual([
        [2, ['Frita']],
        [1, []],
    ]);
    // Changed notes concern every printer with a dish on the ticket, even without new units, so
    // the beer printer now gets a block too.
    const notes = slipBlocks(ticket, printers, { toInsert: [], toDelete: [], modified: true });
    expect([...notes.keys()]).toEqual(printers.slice(1));

    ticket.comments = 'Sin ajo';
    const head = slipHead(ticket, new Date(2026, 2, 5, 9, 5));
    expect(head).toMatchObject({ isnew: true, table: '12', date: '5/3/2026', time: '09:05' });
    const markup = slipMarkup('1', head, blocks.get(printers[2])!, key => key);
    expect(markup).toContain('2 x Merluza &lt;2&gt;');
    // The log keeps the name as it is, while the markup above escapes it. The brackets are empty
    // because the ticket has no order number.
    const log = slipLog(head, 'orders', [{ printer: 'cocina', block: blocks.get(printers[2])! }]);
    expect(log.split(/\n {16}/)).toEqual([
        '[TICKET CHANGE] TICKET CREATED ()',
        'COMPONENT: [orders]',
        'DEVICE: [cocina]',
        '+ 2 x Merluza <2>',
        '+ 1 x Merluza <2>',
    ]);
    expect(markup).toMatch(/newticket.*Sin ajo.*newitems/s);
    expect(slipMarkup('1', { ...head, toccl: true }, blocks.get(printers[2])!, key => key)).not.toContain('Sin ajo');
});

it('a dish that is ordered again with a note takes the place of the one without', () => {
    const bar = openBar();
    const fish = bar.sell(9);
    const ticket = placeOrder(bar.order(fish));
    ticket.TakeEdits();
    ticket.CartDel(ticket.products[0]);
    ticket.CartAdd(ticket.ToCart(fish, [], null, 'Sin gluten'));
    // The notes are part of `likeness`, so the two units do not cancel out and both are told.
    const { toInsert, toDelete } = takeChanges(ticket, false)!;
    expect([toInsert, toDelete].map(items => items.map(({ comments }) => comments))).toEqual([['Sin gluten'], [null]]);
});

it('a dish at another price is no other dish, also when its product was made anew for that', () => {
    const bar = openBar();
    const typed = [28, 25].map(price => Object.assign(bar.sell(price), { name: 'Varios', type: 'KIT' }));
    const ticket = placeOrder(bar.order());
    ticket.CartAdd(ticket.ToCart(typed[0], [], null, 'Paella'));
    ticket.TakeEdits();
    const withNotes = (notes: string) => {
        ticket.CartSet(ticket.products.at(-1)!, ticket.ToCart(typed[1], [], null, notes));
        return takeChanges(ticket, false);
    };
    // The calls run in order on the same line. The first swaps 28 for 25 with equal name, type and
    // notes, so the pair cancels out; the second changes the notes and leaves one unit to insert.
    expect([withNotes('Paella'), withNotes('Fideos')?.toInsert.length]).toEqual([null, 1]);
});

it('a part of an order that goes to another table names its dishes, which were told under another number', () => {
    const bar = openBar();
    bar.place.SetConfigOption('optionTrackTicket', true);
    const [fish, meat, wine] = ['Merluza', 'Entrecot', 'Tinto'].map(name => {
        return Object.assign(bar.sell(9), { name, type: name === 'Tinto' ? 'BAR' : 'KIT' });
    });
    const ticket = placeOrder(bar.order(fish, meat, wine, meat));
    ticket.printed = true;
    ticket.TakeEdits();
    const [, steak, glass, served] = ticket.products;
    // The event marks this Entrecot as served, so the slip counts 1 and not 2.
    served.AddEvent('RD');
    const part = split(ticket, steak, glass, served)!;
    // Parting alone gives the printers nothing to do; only the move does.
    expect(takeChanges(part, false)).toBeNull();
    moveTo(part, null);
    const kitchen: SlipPrinter = { type: 'KIT', updates: true };
    const block = slipBlocks(part, [kitchen], takeChanges(part, false)!).get(kitchen)!;
    // `slipHead` does not fill in `left`, so the old table is added by hand.
    const markup = slipMarkup('1', { ...slipHead(part, new Date()), left: '12' }, block, key => key);
    expect(markup).toMatch(/barticket.*moveditems.*1 x Entrecot/s);
    // The Merluza stayed on the first ticket, and the Tinto is no KIT product. The last pattern
    // rules out counts such as 2.
    expect(markup).not.toMatch(/Merluza|Tinto|newitems|[^1] x /);
});

it('where nobody marks what was served, an order that moves does not name what its guests had hours ago', () => {
    const bar = openBar();
    const [fish, cake] = ['Merluza', 'Tarta'].map(name => Object.assign(bar.sell(9), { name, type: 'KIT' }));
    const ticket = placeOrder(bar.order(fish, cake));
    ticket.printed = true;
    ticket.TakeEdits();
    // Two hours exceed the one hour of `COOKED_MS`, so the Merluza counts as eaten although
    // nothing marks it as served.
    ticket.products[0].created = new Date(Date.now() - 2 * 3_600_000);
    moveTo(ticket, null);
    const kitchen: SlipPrinter = { type: 'KIT', updates: true };
    // There is nothing to insert or delete here: the block exists because the move sets
    // `modified`.
    const { moved } = slipBlocks(ticket, [kitchen], takeChanges(ticket, false)!).get(kitchen)!;
    expect(moved!.map(({ value }) => value.product)).toEqual(['Tarta']);
});
