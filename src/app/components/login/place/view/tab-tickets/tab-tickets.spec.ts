/*
 * Runs the tickets tab against a test bar and compares the prices on its cards with the expected
 * ones. Seven orders are set up before each test, so that a price names a case; merging turns 1
 * and 7 into a single order of 8. A stub replaces the browser's IntersectionObserver, because
 * cards are drawn only when the end of the list is reported in view. Drawing goes on over timers,
 * so the expectations on the list wait and retry.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../../testing/screen';
import { openBar } from '../../../../../modules/model/testing/test-bar';
import type { Ticket } from '../../../../../modules/model/ticket';
import { merge, placeOrder, refund, reject, takeBack } from '../../../../../modules/model/orders/ticket-actions';
import { TabTickets } from './tab-tickets';

const HOUR = 3_600_000;

/** The end of the list is in view: it asks for more as long as there is. */
class InView {
    private _timer?: ReturnType<typeof setTimeout>;
    constructor(private readonly _report: (entries: { isIntersecting: boolean }[]) => void) {}
    observe(): void {
        // Reports in a later task, as the browser does, and not from inside observe.
        this._timer = setTimeout(() => this._report([{ isIntersecting: true }]));
    }
    unobserve(): void {}
    disconnect(): void {
        clearTimeout(this._timer);
    }
}
beforeEach(() => void vi.stubGlobal('IntersectionObserver', InView));
afterEach(() => vi.unstubAllGlobals());

let bar: ReturnType<typeof openBar>;
let tickets: Record<string, Ticket>;

/** One order of each kind; a price tells which it is. */
beforeEach(async () => {
    bar = openBar();
    bar.place.SetConfigOption('optionTrackTicket', true);
    const place = async (price: number, hours = 1) => {
        const ticket = placeOrder(bar.order(bar.sell(price)));
        await bar.send(ticket);
        // A higher price is newer by a second, which fixes the order of the list: price 3 lies
        // before price 2. Nine hours put price 6 among the old ones. The new date goes out with
        // the second sending below.
        ticket.created = new Date(Date.now() - hours * HOUR + price * 1_000);
        return ticket;
    };
    tickets = {
        open: await place(1),
        paid: await place(2),
        served: await place(3),
        cancelled: await place(4),
        refund: await place(5),
        old: await place(6, 9),
        merged: await place(7),
    };
    const { open, paid, served, cancelled, refund, merged } = tickets;
    // Paid but without 'RD', the order of price 2 stays open because it is still to be prepared.
    for (const ticket of [paid, served, refund]) ticket.payment = 'PAYCARD';
    // Payment and 'RD' together leave nothing to do on price 3. Price 5 has both as well, but
    // counts as open again through the money taken back.
    for (const ticket of [served, refund]) ticket.status = 'RD';
    reject(cancelled);
    merge(open, merged);
    takeBack(refund, refund.products[0]);
    for (const ticket of Object.values(tickets)) await bar.send(ticket);
});

async function list() {
    const opened = await openScreen(TabTickets, { data: bar.data, inputs: { place: bar.place } });
    const shown = () => {
        // The prices come in drawing order. parseFloat stops at a decimal comma, so "2,00" gives 2
        // and whole prices are enough.
        const cards = [...opened.element.querySelectorAll('ui-ticket-thumbnail .zb-amount')];
        return cards.map(card => parseFloat(card.textContent));
    };
    return { ...opened, shown };
}

// Price 5 leads all three lists because money is to be given back for it. Price 6 shows only among
// the open ones, after the recent orders. Under "cls" prices 2 and 8 are missing, as both still
// wait for something.
it.each([
    ['opn', [5, 2, 8, 6]],
    ['cls', [5, 3]],
    ['all', [5, 3, 2, 8]],
])('shows under "%s" what belongs there, first whoever waits for money', async (chooser, prices) => {
    const { shown, tap } = await list();
    await tap(`tabtickets-${chooser}-button`);
    await vi.waitFor(() => expect(shown()).toEqual(prices));
});

it('shows what is to be prepared when somebody asks for that among the closed ones', async () => {
    const { shown, tap } = await list();
    await tap('tabtickets-cls-button');
    await tap('tabtickets-options-button');
    await tap('tabtickets-rdy-check');
    // Closed orders are sorted by closing time, so the prices are sorted here and only their
    // presence counts. The default sort compares text, which does for single digits.
    await vi.waitFor(() => expect(shown().sort()).toEqual([2, 3, 5, 8]));
});

it('shows cancelled orders only when they are asked for, and no merged ones', async () => {
    let scrollDown = () => {};
    class Observer {
        constructor(report: (entries: { isIntersecting: boolean }[]) => void) {
            // Keeps the report of the newest observer, so that the test decides when the end comes
            // into view.
            scrollDown = () => report([{ isIntersecting: true }]);
        }
        observe() {}
        unobserve() {}
        disconnect() {}
    }
    vi.stubGlobal('IntersectionObserver', Observer);
    const { shown, tap, settle } = await list();
    await tap('tabtickets-all-button');
    await tap('tabtickets-options-button');
    await tap('tabtickets-ccl-check');
    await vi.waitFor(async () => {
        // One step adds two cards, so five cards take three steps, which the retries provide.
        scrollDown();
        await settle();
        // Nobody owes anything for it any more.
        expect(shown()).toEqual([5, 0, 3, 2, 8]);
    });
});

it('shows an order over the list until it is closed, and takes it off the open ones once it is done', async () => {
    const { shown, tap, element, settle, part } = await list();
    await vi.waitFor(() => expect(shown()).toEqual([5, 2, 8, 6]));
    // Index 1 is the paid order of price 2, as the list just checked shows.
    element.querySelectorAll<HTMLElement>('ui-ticket-thumbnail .face')[1].click();
    await settle();
    expect(part('ticketview-header-price')!.textContent).toContain('2,00');
    tickets['paid'].status = 'RD';
    await tap('ticketview-close-button');
    await vi.waitFor(() => expect(shown()).toEqual([5, 8, 6]));
});

it('shows also an old order at once when money is to be given back for it', async () => {
    const dish = bar.sell(8);
    const old = placeOrder(bar.order(dish, dish));
    await bar.send(old);
    old.payment = 'PAYCARD';
    // Both dates have to be old, because the later of the two decides whether an order is recent.
    old.created = old.paidon = new Date(Date.now() - 9 * HOUR);
    await bar.send(old);
    const { shown, tap, settle } = await list();
    await tap('tabtickets-options-button');
    // Without the preparation box nothing lets the paid order of 16 through.
    await tap('tabtickets-rdy-check');
    await vi.waitFor(() => expect(shown()).toEqual([5, 8, 6]));
    takeBack(old, old.products[0]);
    await settle();
    // 16 comes before 6 although it is some seconds older: money to give back outranks the date.
    await vi.waitFor(() => expect(shown()).toEqual([5, 8, 16, 6]));
});

it.each([
    ['some of it', (order: Ticket) => takeBack(order, order.products[0])],
    ['all of it', reject],
])('keeps an order of yesterday until its guest has the money back for %s', async (_, giveBack) => {
    bar.place.SetConfigOption('optionTrackTicket', false);
    const dish = bar.sell(8);
    const order = placeOrder(bar.order(dish, dish));
    order.payment = 'PAYCASH';
    await bar.send(order);
    giveBack(order);
    await bar.send(order);
    order.created = order.paidon = new Date(Date.now() - 24 * HOUR);
    const { shown } = await list();
    // Only 16 is looked for, since orders from the setup are on the screen too.
    await vi.waitFor(() => expect(shown()).toContain(16));
    refund(order);
    await vi.waitFor(() => expect(shown()).not.toContain(16));
});
