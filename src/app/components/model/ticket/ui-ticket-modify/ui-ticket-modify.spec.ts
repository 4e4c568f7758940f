/*
 * Drives the order panel on a simulated screen and checks what its buttons do to the order, the
 * cart of the place, the committed records and the panels that are asked for. Before each test a
 * fresh bar with two products, at 3 and 2, is set up, and the list of panel requests is emptied.
 * `open` renders the panel and fills that list; `edited` prepares an order that was already sent,
 * together with the copy on which it is changed. Sums in the expectations follow from those two
 * prices.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { alertService } from '../../../../modules/common/alert-service';
import { announceService } from '../../../../modules/common/announce-service';
import { toastService } from '../../../../modules/common/toast-service';
import type { Product } from '../../../../modules/model/product';
import { openBar } from '../../../../modules/model/testing/test-bar';
import type { Ticket } from '../../../../modules/model/ticket';
import { placeOrder, reject, takeBack } from '../../../../modules/model/orders/ticket-actions';
import type { PanelRequest } from '../../../../modules/view-service';
import { UiTicketModify } from './ui-ticket-modify';

let bar: ReturnType<typeof openBar>;
let [beer, tapa]: Product[] = [];
/**
 * What the panel emitted, in order. The tests compare the list as a whole, so a request too many
 * fails them as well.
 */
let asked: PanelRequest[];

beforeEach(() => {
    bar = openBar();
    bar.place.SetConfigOption('optionCreditCard', true);
    [beer, tapa] = [bar.sell(3), bar.sell(2)];
    asked = [];
});

/**
 * Desktop unless told otherwise: closing takes another way on a phone, and those tests ask for
 * 'mobile'.
 */
async function open(ticket: Ticket, layout: 'mobile' | 'desktop' = 'desktop') {
    const opened = await openScreen(UiTicketModify, { data: bar.data, layout, inputs: { place: bar.place, ticket } });
    opened.screen.onPanel.subscribe(request => {
        asked.push(request);
        // Plays the part of the host. Closing leaves the removal from the cart to `sync`, so
        // without this call a closed order would still be in `place.cart`.
        request.sync?.();
    });
    return opened;
}

/** A sent order, and the copy on which staff change it. */
async function edited() {
    // One beer at 3 and one tapa at 2: the sent order stands at 5 before the copy is touched.
    const order = placeOrder(bar.order(beer, tapa));
    await bar.send(order);
    const copy = order.Copy();
    bar.place.AddCart(copy);
    copy.isopen = true;
    return { order, copy };
}

// The order starts at 5; without the tapa it is 3, and with a second beer 6 for two units. The
// copy itself must be gone from the cart afterwards.
it('what was added to and taken off a sent order reaches it when it is updated, with its notes', async () => {
    const { order, copy } = await edited();
    copy.CartDel(copy.products.find(({ product }) => product === tapa)!);
    copy.CartAdd(copy.ToCart(beer, []));
    copy.comments = 'Sin gluten';
    const { tap } = await open(copy);
    await tap('ticketedit-send-button');
    expect([order.price, order.Length, order.comments, order.status]).toEqual([6, 2, 'Sin gluten', 'AC']);
    expect([bar.place.cart, asked]).toEqual([[], [{ main: 'view', scnd: null, args: null }]]);
});

// The first change makes two beers, 6, and the next one three, 9. Only the 9 may be heard after
// the spy is set.
it('says what a changed order comes to, and no other sum while it is sent', async () => {
    const { copy } = await edited();
    const { tap, settle } = await open(copy);
    copy.CartDel(copy.products.find(({ product }) => product === tapa)!);
    copy.CartAdd(copy.ToCart(beer, []));
    await settle();
    // Set after the first change has settled, so that what was said about it does not count.
    const Say = vi.spyOn(TestBed.inject(announceService), 'Say');
    copy.CartAdd(copy.ToCart(beer, []));
    await settle();
    await tap('ticketedit-send-button');
    // One more refresh of the copy after its lines were sent: the sum left on it must not be
    // spoken.
    copy.DoUpdate();
    await settle();
    expect(Say.mock.calls).toEqual([[expect.stringContaining('9,00€')]]);
});

it('says that the rest is to be paid when another device has taken the money, and takes none itself', async () => {
    const { order, copy } = await edited();
    copy.CartAdd(copy.ToCart(beer, []));
    // Paid on the original, behind the back of the copy, which was made before. The tap on cash
    // must leave this payment as it is.
    order.payment = 'PAYCARD';
    const { tap } = await open(copy);
    await tap('ticketedit-paycash-button');
    expect(order.payment).toBe('PAYCARD');
    expect(TestBed.inject(alertService).Tell).toHaveBeenCalledOnce();
    expect(TestBed.inject(toastService).ShowAlert).not.toHaveBeenCalled();
});

// The order of 5 and the additions of 3 and 2 make 10. With the order rejected only the additions
// are left, 5; with the tapa taken back it is 8; untouched, nobody needs to be told.
it.each([
    ['cancelled it', '5,00€', reject],
    ['taken something off', '8,00€', (order: Ticket) => takeBack(order, order.products[1])],
    ['left it alone', null, () => undefined],
])('says what an order on a copy came to when others have %s before it was paid', async (_, total, change) => {
    const { order, copy } = await edited();
    copy.CartAdd(copy.ToCart(beer, []), copy.ToCart(tapa, []));
    // Comes after the copy was made and filled, so the copy still reflects the order as it was.
    change(order);
    const { tap } = await open(copy);
    await tap('ticketedit-paycard-button');
    const { Tell } = TestBed.inject(alertService);
    if (total) expect(Tell).toHaveBeenCalledExactlyOnceWith('La comanda ha cambiado', expect.stringContaining(total));
    else expect(Tell).not.toHaveBeenCalled();
});

it.each([
    ['a new order', async () => bar.order(beer)],
    [
        'what was added to a sent one',
        async () => {
            const { copy } = await edited();
            copy.CartAdd(copy.ToCart(beer, []));
            return copy;
        },
    ],
])('prints the bill of %s as it stands in the books', async (_, compose) => {
    const cart = await compose();
    const printed: unknown[] = [];
    // Notes number and price at the moment of printing, which shows that the order had its number
    // by then and not only later.
    bar.place.OnTicket.subscribe(({ event, ticket }) => {
        if (event === 'OnPrint') printed.push([ticket.invceno, ticket.price]);
    });
    const { tap } = await open(cart);
    // Read before the tap, because sending moves the lines out of a copy and its price would no
    // longer be the one on the bill.
    const { price } = cart;
    // Sending the order in `edited` has committed records too; only those of the print are to be
    // counted.
    bar.data.committed.length = 0;
    await tap('ticketedit-print-button');
    const records = bar.data.committed.filter(({ entrynfo }) => entrynfo.table === 'TICKETCHANGE');
    // Exactly one record, with the full price, and the paper has to carry the same number as that
    // record.
    expect(records.map(({ entrynfo }) => [entrynfo.invoice, entrynfo.total])).toEqual([[expect.any(String), price]]);
    expect(printed).toEqual([[records[0].entrynfo.invoice, price]]);
    // A copy leads to the order it was made from, a new order to itself.
    expect(asked).toEqual([{ main: 'view', scnd: null, args: { ticket: cart.CopyOf ?? cart } }]);
});

it('a table owes at night what its guests ordered in the afternoon, until that is paid', async () => {
    const order = placeOrder(bar.order(beer));
    await bar.send(order);
    // Nine hours back: long ago, yet the order still has to be listed as owed.
    order.created = new Date(Date.now() - 9 * 3_600_000);
    // The panel is opened on another, empty order, so the card found in the list belongs to the
    // afternoon one.
    const { part, settle } = await open(bar.order());
    expect([part('ticketedit-tableticket-thumb') !== null, part('ticketedit-notickets-warning')]).toEqual([true, null]);
    // Paid and finished, the order leaves the list, and with no other open order the warning takes
    // its place.
    Object.assign(order, { payment: 'PAYCASH', status: 'PD' });
    await settle();
    expect(part('ticketedit-notickets-warning')).not.toBeNull();
});

it('what guests of earlier days owe stands apart from the orders of those who sit there now', async () => {
    const [old, late] = [placeOrder(bar.order(beer)), placeOrder(bar.order(beer))];
    await bar.send(old);
    await bar.send(late);
    // Years back, so that it falls out of the recent orders whatever day the test runs.
    old.created = new Date(2020, 0, 1, 12);
    const { element } = await open(bar.order());
    // Titles and cards are collected in one query, in the sequence of the page, so the result
    // tells which card stands under which title.
    const shown = [...element.querySelectorAll('.zb-section, [data-id=ticketedit-tableticket-thumb]')];
    expect(shown.map(({ textContent }) => textContent!.trim()).slice(0, 4)).toEqual([
        'Comandas abiertas:',
        expect.stringContaining('Ahora mismo'),
        'Tickets antiguos',
        expect.stringContaining('1/1/2020'),
    ]);
});

it('closing drops a new order only when the person agrees', async () => {
    const order = bar.order(beer);
    const { tap } = await open(order);
    const { Ask } = TestBed.inject(alertService);
    // Refuses only once. The second tap gets the usual answer of the replaced dialog, which has to
    // be yes for the cart to become empty.
    vi.mocked(Ask).mockResolvedValueOnce(false);
    await tap('ticketedit-close-button');
    expect([bar.place.cart, asked]).toEqual([[order], []]);
    await tap('ticketedit-close-button');
    expect([bar.place.cart, asked.length]).toEqual([[], 1]);
});

// Unlike on a desktop, the request carries no `sync`, so nothing takes the order out of the cart.
it('on a phone closing leads back to the menu and keeps the order', async () => {
    const order = bar.order(beer);
    const { tap } = await open(order, 'mobile');
    await tap('ticketedit-close-button');
    expect([asked, bar.place.cart]).toEqual([[{ main: 'cart', scnd: null, args: null }], [order]]);
});

it('keeps the order when the person does not want to give it up', async () => {
    const order = bar.order(beer);
    const { tap } = await open(order, 'mobile');
    vi.mocked(TestBed.inject(alertService).Ask).mockResolvedValue(false);
    await tap('ticketedit-cancel-button');
    expect([asked, bar.place.cart, order.Length]).toEqual([[], [order], 1]);
    // After the refusal the order must still be usable: it can be sent as if nothing had been
    // asked.
    await tap('ticketedit-send-button');
    expect([asked.length, order.status]).toEqual([1, 'AC']);
});

it('says that an order that was sent goes as a whole, not only what was changed on it', async () => {
    const order = bar.order(beer);
    await bar.send(placeOrder(order));
    const copy = order.Copy();
    bar.place.AddCart(copy);
    const { tap } = await open(copy, 'mobile');
    const { Ask } = TestBed.inject(alertService);
    vi.mocked(Ask).mockResolvedValue(false);
    await tap('ticketedit-cancel-button');
    // The second argument of `Ask` is the message, after the title. Nothing was changed on this
    // copy, so the warning does not depend on edits.
    expect(vi.mocked(Ask).mock.lastCall![1]).toContain('ya se ha enviado');
    expect([asked, order.status]).toEqual([[], 'AC']);
});
