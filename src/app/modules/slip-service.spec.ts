// @vitest-environment jsdom
import { DOCUMENT, Injector } from '@angular/core';
import type { UpdateRow } from '@wire/records';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { alertService } from './common/alert-service';
import { languageService } from './common/language-service';
import { toastService } from './common/toast-service';
import { dataService } from './data-service';
import type { Place } from './model/place';
import type { Product } from './model/product';
import type { QrCode } from './model/qr-code';
import { openBar } from './model/testing/test-bar';
import { Ticket } from './model/ticket';
import * as staff from './model/orders/ticket-actions';
import type { TicketProduct } from './model/ticket-product';
import { printService } from './print-service';
import { slipService } from './slip-service';
import { type StoredSlip, storeService } from './store-service';
import { syncService } from './sync-service';
import { Dice } from './sync/testing/dice';
import { viewService } from './view-service';

/**
 * These device names are also the keys of `paper`, and the evening test adds up the slips of each.
 */
const PRINTERS = ['barra', 'cocina'] as const;

let bar: ReturnType<typeof openBar>;
/**
 * Seeded chance decides which prints fail and how long answers take. `beforeEach` starts with seed
 * 1, and the evening test puts in a seed of its own.
 */
let dice: Dice;
/**
 * What the fake store holds. It lies outside `open`, so it outlives a page: closing and opening
 * again plays a restart that finds its waiting slips here.
 */
let stored: readonly StoredSlip[];
/** What has come out of the printers. The server drops a slip that comes again because its answer was lost. */
let paper: Record<string, Element[]>;
/** How often a printer was asked to print. */
let asked: number;
/**
 * The chance that a printer refuses a page: with 0 it takes them all, with 1 none. The fake reads
 * it at each print, so a test can change it while a page is open.
 */
let failures: number;
/** A printer that takes nothing. */
let broken: string | null;
/**
 * Ends the page that was opened last. `open` replaces it, so a test has to close the old page
 * first, or two of them would serve the same subjects.
 */
let close: () => void;
/**
 * The data service as the page sees it. Each `open` builds a new one, and a test can swap its
 * `place` while the page runs to play a change of venue.
 */
let venue: Partial<dataService>;
/**
 * Counts the orders made in a test. The first gets the id 9001 and the number 20270101-1.
 */
let numbers: number;
/** The ids that the server has given to what was made here. */
const ids = new Map<string, string>();
/**
 * The subjects are made once for all tests, so a page that was not closed could still hear what a
 * later test sends through them.
 */
const OnIdentity = new Subject<Partial<UpdateRow>>();
const Tell = vi.fn();
const ShowAlert = vi.fn();
const minute = new Subject<void>();
const OnOnline = new Subject<boolean>();
/** Brings what colleagues have done meanwhile. */
const ForceRefresh = vi.fn(async () => true);
/**
 * One object for all pages, changed in place. A test that takes the device offline has to put
 * `IsOnline` back itself, because `beforeEach` does not.
 */
const view = { OnOnline, IsOnline: true };

/** The printing of a page that has just been opened. */
function open(place = bar.place): void {
    // Belongs to this page alone. Once it is false, answers still under way never arrive and
    // `SetSlips` changes nothing, as if the browser had thrown the page away.
    let isOpen = true;
    const print = {
        async SendChange(_source: string, _job: unknown, { device }: { device: string }, page: Element) {
            // Refused attempts count too, so zero means that no printer was even tried.
            asked++;
            const isTaken = device !== broken && !dice.Chance(failures);
            // A slip is known by the id of its page's first element. One that comes again is still
            // answered as taken, or the page would go on sending it, but it does not lie on the
            // paper twice.
            const isAgain = paper[device].some(slip => slip.firstElementChild!.id === page.firstElementChild!.id);
            // The paper comes out before the wait below. If the page closes during that wait, the
            // slip is printed but its sender never learns of it, which is the case that the id
            // check above is for.
            if (isTaken && !isAgain) paper[device].push(page);
            await new Promise(resolve => setTimeout(resolve, dice.Below(3)));
            // A promise that never settles, rather than one that fails: a closed page must not run
            // on into its error handling.
            return isOpen ? isTaken : new Promise<never>(() => undefined);
        },
    };
    const store = {
        GetSlips: async () => stored,
        AdoptSlips: async () => undefined,
        // Ignored after closing, so that a late write of the old page cannot overwrite what its
        // successor has stored.
        SetSlips: async (slips: StoredSlip[]) => void (isOpen && (stored = slips)),
        // Unlike `SetSlips` this returns no promise and does not ask whether the page is still
        // open: the slips are in `stored` when the call returns.
        StageSlips: (slips: StoredSlip[]) => void (stored = slips),
    };
    const { data } = bar;
    // The minute tick becomes a subject that tests fire by hand, so nobody has to wait for a real
    // minute.
    Object.assign(data.Clock, { OnOneMinuteTick: minute });
    // `GetByRef` is bound because it is called on `venue` here, while it has to search the bar's
    // storage.
    venue = { GetByRef: data.storage.GetByRef.bind(data.storage), place };
    Object.assign(venue, { Clock: data.Clock });
    const injector = Injector.create({
        providers: [
            { provide: slipService, deps: [] },
            { provide: DOCUMENT, useValue: document },
            { provide: alertService, useValue: { Tell } },
            { provide: dataService, useValue: venue },
            {
                provide: languageService,
                useValue: { tr: (key: string, args: string[] = []) => [key, ...args].join(' ') },
            },
            { provide: printService, useValue: print },
            { provide: storeService, useValue: store },
            { provide: toastService, useValue: { ShowAlert } },
            {
                provide: syncService,
                useValue: { OnIdentity, ForceRefresh, IdOf: (uuid: string) => ids.get(uuid) ?? null },
            },
            { provide: viewService, useValue: view },
        ],
    });
    const slips = injector.get(slipService);
    slips.Follow(place);
    close = () => {
        // This comes before the service is destroyed, so that anything it still saves through
        // `SetSlips` while ending is dropped too.
        isOpen = false;
        slips.ngOnDestroy();
    };
}

beforeEach(() => {
    // Only `log` and `warn` are silenced. Errors still show up in the test output.
    for (const way of ['log', 'warn'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    bar = openBar();
    bar.place.SetConfigOption('optionTrackTicket', true);
    numbers = 0;
    bar.data.CreateTicket = async () => {
        // The number is taken before the wait, so orders sent at the same time get different
        // numbers, in the order in which they asked, whichever answer comes first.
        const number = ++numbers;
        await new Promise(resolve => setTimeout(resolve, dice.Below(3)));
        return { objid: `${9000 + number}`, orderno: `20270101-${number}`, series: null, invceno: null };
    };
    const printer = { table: 'PRINTER', rasppi: '1', status: 'AC' } as const;
    // Plays the rows that the server would send: two printers on one online device, of which the
    // first is also the printer of the venue.
    bar.data.Apply(
        { ...printer, objid: '1', type: 'BAR', device: 'barra', updates: '1' },
        { ...printer, objid: '2', type: 'KIT', device: 'cocina' },
        { table: 'RASPPI', objid: '1', place: '1', status: 'ONLINE', printers: ['1', '2'] },
        { table: 'PLACE', objid: '1', status: 'AC', printer: '1' },
    );
    // All of this has to be set before `open`, because the new page reads `stored` to find the
    // slips that wait from earlier.
    [dice, stored, asked, failures, broken] = [new Dice(1), [], 0, 0, null];
    paper = { barra: [], cocina: [] };
    open();
});

afterEach(() => close());

/**
 * The type decides who hears of a product. With these printers the bar is told of everything, the
 * kitchen only of what has the type KIT.
 */
function sell(name: string, type: string): Product {
    const product = bar.sell(2);
    Object.assign(product.Record, { name, type });
    return product;
}

/** How many of a product a printer has been told of, less those that it was told to leave. */
function told(printer: string, name: string): number {
    // All pages of a printer count together, so it does not matter over how many slips an order
    // was spread.
    const lines = paper[printer].flatMap(page => [...page.querySelectorAll('.ticket-item')]);
    return lines.reduce((sum, line) => {
        // A line such as '2 x Merluza' adds 2, and a struck '1 x Merluza' takes 1 off again, which
        // leaves 1. A line of another form has no match and makes the test fail here.
        const [, count, what] = /^(\d+) x (.*)$/.exec(line.textContent)!;
        return what === name ? sum + Number(count) * (line.querySelector('.strike') ? -1 : 1) : sum;
    }, 0);
}

/**
 * Gives the short random delays of the fakes time to run out. It waits on a real timer, so under
 * `vi.useFakeTimers` the tests advance the clock instead.
 */
const quiet = () => new Promise(resolve => setTimeout(resolve, 20));

/**
 * Resolves when the order is sent, not when it is printed. Whoever looks at the paper has to wait
 * with `quiet` first.
 */
async function placed(...products: Product[]): Promise<Ticket> {
    const ticket = staff.placeOrder(bar.order(...products));
    await bar.send(ticket);
    return ticket;
}

it('tells of a cancelled order under its own title, and of nothing that was taken off and ordered again', async () => {
    const fish = sell('Merluza', 'KIT');
    const ticket = await placed(fish);
    await quiet();
    // One unit goes and an equal one comes before anything is sent. For the kitchen nothing has
    // changed, so the paper must still hold a single slip.
    ticket.CartDel(ticket.products[0]);
    ticket.CartAdd(ticket.ToCart(fish, []));
    await bar.send(ticket);
    await quiet();
    expect([paper['cocina'].length, ticket.printed]).toEqual([1, true]);
    staff.reject(ticket);
    await bar.send(ticket);
    await quiet();
    // Takes the first title key on each page, which shows the kind of slip without depending on
    // the rest of its text.
    expect(paper['cocina'].map(({ textContent }) => /_ticket_(new|udt|cancel)/.exec(textContent)![1])).toEqual([
        'new',
        'cancel',
    ]);
});

it.each(['before', 'while'])('a dish that is served %s its price is changed is not cooked again', async when => {
    const ticket = await placed(sell('Merluza', 'KIT'));
    // Marks the order as ready and sends it. The two cases differ in whether this happens before
    // the copy is made or between the copy and its placing.
    const serve = () => {
        ticket.status = 'RD';
        return bar.send(ticket);
    };
    if (when === 'before') await serve();
    const copy = ticket.Copy();
    const [old] = copy.products;
    // The same product at a fixed price of 0. It is a new unit in place of the old one, which the
    // slips could mistake for another dish to cook.
    const invited = copy.ToCart(old.product!, [], { fixedp: 0, market: null, weight: null });
    // The copy was made of a served dish here, so the new unit is marked as served by hand. In the
    // other case it only turns out on placing that the dish was served.
    if (when === 'before') invited.AddEvent('RD');
    copy.CartSet(old, invited);
    if (when === 'while') await serve();
    await bar.send(staff.placeOrder(copy));
    await quiet();
    // The price of 0 proves that the change did arrive, so a count of 1 cannot come from a change
    // that was lost.
    expect([ticket.price, ticket.ToPrepare, told('cocina', 'Merluza')]).toEqual([0, false, 1]);
});

it('says which table the guests have left, as long as something is still to come', async () => {
    const fish = sell('Merluza', 'KIT');
    const ticket = await placed(fish);
    const move = async (moved: Ticket, table: QrCode | null) => {
        staff.moveTo(moved, table);
        await bar.send(moved);
        await quiet();
        // Gives one entry for each kitchen page so far: the struck former table, or undefined
        // where the slip names none.
        return paper['cocina'].map(page => page.querySelector('.kind .strike')?.textContent);
    };
    const { qrcode } = ticket;
    const told = [undefined, '@place_print_ticket_table: 12'];
    expect(await move(ticket, null)).toEqual(told);
    // With the order ready, the move back to its table must print nothing, so the list stays as it
    // was.
    ticket.status = 'RD';
    expect(await move(ticket, qrcode)).toEqual(told);
    // Who hears of an order only now knows no other table.
    bar.place.SetConfigOption('optionPrePayment', true);
    // An unpaid order is unknown to the kitchen, so moving it adds no page. After payment comes
    // its first slip, with no former table: that is the undefined at the end.
    const unpaid = await placed(fish);
    expect(await move(unpaid, null)).toEqual(told);
    staff.pay(unpaid, 'PAYCASH');
    expect(await move(unpaid, null)).toEqual([...told, undefined]);
});

it('a colleague moves an order before anybody has heard that its slip is printed: the kitchen reads from where, and which dishes', async () => {
    close();
    const ticket = await placed(sell('Merluza', 'KIT'));
    // From here on the changes made so far no longer count as made on this device, so the order
    // looks like one that a colleague has placed.
    ticket.TakeEdits();
    open();
    staff.moveTo(ticket, null);
    await bar.send(ticket);
    await quiet();
    const [slip] = paper['cocina'];
    // Both tables stand in the heading, the old one before the new, and the dish is listed under
    // the moved items and not as a new one.
    expect(slip.textContent).toMatch(/_table: 12 > .*_barticket.*_moveditems1 x Merluza$/);
    expect(slip.textContent).toContain('_udtticket');
});

it('a slip that comes late names the table to which a colleague has moved the order meanwhile', async () => {
    const fish = sell('Merluza', 'KIT');
    const ticket = await placed(fish);
    await quiet();
    // Only the slip of the second dish fails and waits. The first is on paper already and keeps
    // the old table.
    failures = 1;
    ticket.CartAdd(ticket.ToCart(fish, []));
    await bar.send(ticket);
    await quiet();
    failures = 0;
    // The move arrives with the refresh that follows when the device is online again, so the
    // waiting slip has to be written after that refresh and not before it.
    ForceRefresh.mockImplementationOnce(async () => {
        ticket.qrcode = null;
        return true;
    });
    OnOnline.next(true);
    await quiet();
    const tables = paper['cocina'].map(page => page.querySelector('.head .right')!.textContent);
    expect(tables).toEqual(['@place_print_ticket_table: 12', '@place_print_ticket_barticket']);
});

it.each([
    ['order', { table: 'TICKETPRODUCT', objid: '70', ticket: '7' }],
    ['table', { table: 'TICKET', objid: '7', place: '1', status: 'AC', orderno: '20270101-7', qrcode: '99' }],
] as const)('a slip keeps its table after a restart while the %s is only a name', async (_, row) => {
    failures = 1;
    await placed(sell('Merluza', 'KIT'));
    await quiet();
    close();
    // The waiting slips are made to point to order 7, of which the storage will know too little:
    // either just a product that names it, or the order with a table 99 that is not there.
    stored = stored.map(slip => ({ ...slip, ticket: '7' }));
    bar.data.Apply(row);
    failures = 0;
    open();
    // The page may not have come yet, hence the optional steps. `waitFor` asks again until the
    // table appears.
    const table = () => paper['cocina'][0]?.querySelector('.head .right')?.textContent;
    await vi.waitFor(() => expect(table()).toBe('@place_print_ticket_table: 12'));
});

it('a slip of an order that has moved without a network names what a colleague has ordered there meanwhile', async () => {
    const [fish, cake, soup] = ['Merluza', 'Tarta', 'Sopa'].map(name => sell(name, 'KIT'));
    const ticket = await placed(fish);
    await quiet();
    failures = 1;
    staff.moveTo(ticket, null);
    await bar.send(ticket);
    // The soup is added here after the move, so it has a slip of its own and must not show up
    // among the moved dishes as well.
    ticket.CartAdd(ticket.ToCart(soup, []));
    await bar.send(ticket);
    await quiet();
    failures = 0;
    ForceRefresh.mockImplementationOnce(async () => {
        // The cake comes from a colleague during the refresh. `TakeEdits` keeps it from counting
        // as a change of this device, so no slip of its own tells of it and the slip of the move
        // has to name it.
        ticket.CartAdd(ticket.ToCart(cake, []));
        ticket.TakeEdits();
        return true;
    });
    OnOnline.next(true);
    await expect.poll(() => paper['cocina'].length).toBe(3);
    const [, moved, added] = paper['cocina'].map(({ textContent }) => textContent);
    expect([moved, added]).toEqual([
        expect.stringMatching(/_moveditems1 x Merluza1 x Tarta$/),
        expect.stringMatching(/_newitems1 x Sopa$/),
    ]);

    // Now only the bar's printer refuses. What waits there must not change what the kitchen reads
    // about the move.
    broken = 'barra';
    const other = await placed(fish);
    staff.moveTo(other, null);
    await bar.send(other);
    await expect.poll(() => paper['cocina'].at(-1)!.textContent).toMatch(/_moveditems1 x Merluza$/);
});

it.each([
    ['cancelled', (ticket: Ticket) => staff.reject(ticket)],
    ['given back', (ticket: Ticket) => staff.takeBack(ticket, ...ticket.products)],
])('where nobody follows the preparation, a paid dish that is %s is not cooked', async (_, end) => {
    bar.place.SetConfigOption('optionTrackTicket', false);
    const ticket = await placed(sell('Merluza', 'KIT'));
    staff.pay(ticket, 'PAYCASH');
    await bar.send(ticket);
    end(ticket);
    await bar.send(ticket);
    await quiet();
    // Two pages that add up to nothing: the first orders the dish and the second takes it back.
    expect([paper['cocina'].length, told('cocina', 'Merluza')]).toEqual([2, 0]);
});

it('prints what waits for a printer that has a new record by then, as when one of its products was saved anew', async () => {
    failures = 1;
    await placed(sell('Merluza', 'KIT'));
    await quiet();
    failures = 0;
    // The old record is given up and a new one, with another id, stands for the same device. The
    // waiting slip has to find its printer by more than the id it was made with.
    bar.data.Apply(
        { table: 'PRINTER', objid: '2', rasppi: '1', status: 'DE', type: 'KIT', device: 'cocina' },
        { table: 'PRINTER', objid: '3', rasppi: '1', status: 'AC', type: 'KIT', device: 'cocina' },
        { table: 'RASPPI', objid: '1', place: '1', status: 'ONLINE', printers: ['3'] },
    );
    minute.next();
    await quiet();
    expect(told('cocina', 'Merluza')).toBe(1);
});

it.each([
    ['here', 1],
    ['elsewhere, which tells them', 0],
])('where payment comes first, the kitchen hears of an order when the money is taken %s', async (where, slips) => {
    bar.place.SetConfigOption('optionPrePayment', true);
    const ticket = await placed(sell('Merluza', 'KIT'));
    await quiet();
    expect(paper['cocina']).toEqual([]);
    if (where === 'here') {
        // What a guest has ordered was changed on another device.
        ticket.TakeEdits();
        staff.pay(ticket, 'PAYCARD');
    } else {
        // Plays the server's word that the guest has paid elsewhere. The device that took the
        // money tells the kitchen, so this one must not.
        const paid = { status: 'PD', payment: 'PAYPAL', updated: '2027-01-01 12:00:05', place: '1', price: '2.00' };
        bar.data.Apply({ table: 'TICKET', objid: ticket.objid!, ...paid });
        // A change made here gives `send` something to send. Without it the test would pass simply
        // because nothing was sent.
        ticket.comments = 'Alergia';
    }
    await bar.send(ticket);
    await quiet();
    expect(told('cocina', 'Merluza')).toBe(slips);
});

it('where payment comes first, what a colleague has told is not told again when the order is opened again and paid here', async () => {
    bar.place.SetConfigOption('optionPrePayment', true);
    const ticket = await placed(sell('Merluza', 'KIT'));
    const { orderno } = ticket;
    // The payment comes as a row from the server and not through `staff.pay`, so for this device
    // the kitchen was told by someone else.
    const paid = { status: 'PD', payment: 'PAYCASH', updated: '2027-01-01 12:00:05', place: '1', orderno };
    // The slip of the colleague may still wait for its printer.
    bar.data.Apply({ table: 'TICKET', objid: ticket.objid!, ...paid });
    staff.reopen(ticket);
    staff.add(ticket, ticket.ToCart(sell('Tarta', 'KIT'), []));
    await bar.send(ticket);
    staff.pay(ticket, 'PAYCARD');
    await bar.send(ticket);
    await quiet();
    // The second payment is taken here, but only the cake that was added after reopening is news
    // to the kitchen.
    expect([told('cocina', 'Merluza'), told('cocina', 'Tarta')]).toEqual([0, 1]);
});

it('where payment comes first, what was told with another order is not told again when the server has parted it off', async () => {
    bar.place.SetConfigOption('optionPrePayment', true);
    // Only the first order is paid before the merge, so the kitchen knows the fish but hears of
    // the cake only with the merged order.
    const [prepared, waiting] = [await placed(sell('Merluza', 'KIT')), await placed(sell('Tarta', 'KIT'))];
    staff.pay(prepared, 'PAYCARD');
    await bar.send(prepared);
    staff.reopen(prepared);
    const [cake] = waiting.products;
    staff.merge(prepared, waiting);
    for (const ticket of [prepared, waiting]) await bar.send(ticket);
    // Somebody else was paid for the known order without it.
    const { objid } = cake;
    const parted = { objid: '777', place: '1', status: 'AC', orderno: '20270101-77', products: [objid!] };
    // The unit's row names its new order before that order exists. The next row then brings the
    // order with the unit in its list.
    bar.data.Apply({ table: 'TICKETPRODUCT', ...cake.Change, objid: objid!, ticket: '777' } as never);
    bar.data.Apply({ table: 'TICKET', ...parted });
    const ticket = bar.data.Get<Ticket>('TICKET', '777');
    // It has to be the same object and not an equal one, since what was told of it goes with the
    // unit into its new order.
    expect(ticket.products).toEqual([cake]);
    staff.pay(ticket, 'PAYCASH');
    await bar.send(ticket);
    await quiet();
    expect([told('cocina', 'Merluza'), told('cocina', 'Tarta')]).toEqual([1, 1]);
});

it('where payment comes first, the kitchen does not hear of what a guest orders while the money for the rest is taken', async () => {
    bar.place.SetConfigOption('optionPrePayment', true);
    const [ticket, late] = [await placed(sell('Merluza', 'KIT')), await placed(sell('Tarta', 'KIT'))];
    staff.pay(ticket, 'PAYCARD');
    const { orderno } = ticket;
    const { objid, Change } = late.products[0];
    // The payment is not sent yet when the server puts another guest's unit on the order. That
    // unit was not part of what was paid.
    bar.data.Apply({ table: 'TICKETPRODUCT', ...Change, objid: objid!, ticket: ticket.objid } as never);
    bar.data.Apply({ table: 'TICKET', objid: ticket.objid!, place: '1', status: 'AC', orderno, products: [objid!] });
    // Makes sure that the late unit did arrive. Otherwise the kitchen's silence about it would
    // prove nothing.
    expect(ticket.products).toHaveLength(2);
    await bar.send(ticket);
    await quiet();
    expect([told('cocina', 'Merluza'), told('cocina', 'Tarta')]).toEqual([1, 0]);
});

it('where payment comes first, a unit taken off before does not keep an equal one from the kitchen', async () => {
    bar.place.SetConfigOption('optionPrePayment', true);
    const fish = sell('Merluza', 'KIT');
    const ticket = await placed(fish, fish);
    ticket.TakeEdits();
    // Two equal units were ordered and one is taken off before payment. If the removal were set
    // against the one that is left, the kitchen would hear of none.
    ticket.CartDel(ticket.products[0]);
    await bar.send(ticket);
    staff.pay(ticket, 'PAYCARD');
    await bar.send(ticket);
    await quiet();
    expect(told('cocina', 'Merluza')).toBe(1);
});

it.each([
    ['first, each part of an order says its notes', 2],
    ['last, the notes of an order are not printed again when it is split', 1],
])('where payment comes %s', async (_, slips) => {
    // The number of slips expected also chooses the case: 2 stands for payment first, 1 for
    // payment last.
    bar.place.SetConfigOption('optionPrePayment', slips === 2);
    const fish = sell('Merluza', 'KIT');
    const order = bar.order(fish, fish);
    order.comments = 'Sin gluten';
    const ticket = staff.placeOrder(order);
    await bar.send(ticket);
    const part = staff.split(ticket, ticket.products[0])!;
    for (const split of [ticket, part]) await bar.send(split);
    for (const paid of [part, ticket]) {
        staff.pay(paid, 'PAYCARD');
        await bar.send(paid);
    }
    await quiet();
    const notes = paper['cocina'].map(page => page.querySelector('.notes')?.textContent);
    // With payment first each part prints on being paid, so the notes come twice. Otherwise one
    // slip had told of both dishes before the split. The kitchen counts two dishes either way.
    expect([notes, told('cocina', 'Merluza')]).toEqual([Array(slips).fill('Sin gluten'), 2]);
});

it('tells of an order that is sent while something else is being saved once it is stored with that', async () => {
    let store!: () => void;
    // A save that reports success but keeps back the callback for the moment of storing, so that
    // the test decides when the order is really on the device.
    const isOpen = async (_force?: boolean, onStore?: () => void) => {
        store = onStore!;
        return true;
    };
    const { CommitChanges } = bar.data;
    bar.data.CommitChanges = isOpen;
    await staff.placeOrder(bar.order(sell('Merluza', 'KIT'))).DoCommit(false);
    await quiet();
    // The commit has returned, but nothing is stored. A slip at this point could tell of an order
    // that is lost if the device stops now.
    expect([stored, told('cocina', 'Merluza')]).toEqual([[], 0]);
    bar.data.CommitChanges = CommitChanges;
    store();
    // One slip for the bar and one for the kitchen, read with no wait in between: they have to be
    // stored in the same step as the order.
    expect(stored).toHaveLength(2);
    await quiet();
    expect(told('cocina', 'Merluza')).toBe(1);
});

it('keeps a slip until it is safe on the device that the order was printed', async () => {
    await placed(sell('Merluza', 'KIT'));
    let save!: (isSaved: boolean) => void;
    // Saving now hangs until the test calls `save`, which holds the moment between the paper and
    // the note that the order was printed.
    vi.spyOn(bar.data, 'CommitChanges').mockReturnValue(new Promise(resolve => (save = resolve)));
    await quiet();
    expect([told('cocina', 'Merluza'), stored.length]).toEqual([1, 1]);
    save(true);
    await quiet();
    expect(stored).toEqual([]);
});

it('prints what was sent just before its venue was left', async () => {
    const order = staff.placeOrder(bar.order(sell('Merluza', 'KIT')));
    const sent = order.DoCommit(false);
    // The venue is left while the commit is still under way. The order therefore has to lead to
    // its own venue, and not the one that is open.
    Object.assign(venue, { place: null });
    await sent;
    await quiet();
    expect(told('cocina', 'Merluza')).toBe(1);
});

it('prints what was sent before anybody could print', async () => {
    close();
    await placed(sell('Merluza', 'KIT'));
    open();
    await quiet();
    expect(told('cocina', 'Merluza')).toBe(1);
});

it.each(['while another venue is open', 'when a new page has opened another venue'])(
    'prints what was ordered without a network %s',
    async time => {
        failures = 1;
        await placed(sell('Merluza', 'KIT'));
        await quiet();
        bar.data.Apply({ table: 'PLACE', objid: '2', status: 'AC' });
        const other = bar.data.Get<Place>('PLACE', '2');
        if (time.startsWith('when')) {
            close();
            // The new page follows only the second venue, but the stored slip belongs to the first
            // one.
            open(other);
        }
        Object.assign(venue, { place: other });
        failures = 0;
        OnOnline.next(true);
        await quiet();
        expect(told('cocina', 'Merluza')).toBe(1);
    },
);

it('tries again every few seconds, says only once that the slip will come, and prints it on the new device of its printer', async () => {
    failures = 1;
    ShowAlert.mockClear();
    vi.useFakeTimers();
    // Not awaited yet, because under fake timers the order gets its number only when the clock is
    // moved on below.
    const order = placed(sell('Merluza', 'KIT'));
    await vi.advanceTimersByTimeAsync(20_000);
    await order;
    // Counted while the printer still refuses: many attempts fit into twenty seconds, but there
    // may be only one message.
    const { length } = ShowAlert.mock.calls;
    // The fake printer looks for earlier slips in `paper[device]`, so the new device needs its
    // list before the first page arrives.
    paper['nueva'] = [];
    bar.data.Apply({ table: 'PRINTER', objid: '2', rasppi: '1', status: 'AC', type: 'KIT', device: 'nueva' });
    failures = 0;
    await vi.advanceTimersByTimeAsync(5_000);
    vi.useRealTimers();
    expect([length, told('nueva', 'Merluza'), ShowAlert.mock.lastCall![1]]).toEqual([1, 1, '@print_change_waits']);
});

it('the first dish after the drinks, of which the kitchen has heard nothing, is a new order with the time of the dish', async () => {
    const printer = { table: 'PRINTER', rasppi: '1', status: 'AC' } as const;
    bar.data.Apply({ ...printer, objid: '1', type: 'BAR', device: 'barra', updates: '0' });
    // Without fake timers this changes only the date. Timers go on running, so `quiet` still
    // works.
    vi.setSystemTime(new Date(2027, 0, 2, 20, 5));
    const ticket = await placed(sell('Vermú', 'BAR'));
    vi.setSystemTime(new Date(2027, 0, 2, 20, 45));
    staff.add(ticket, ticket.ToCart(sell('Merluza', 'KIT'), []));
    await bar.send(ticket);
    await quiet();
    vi.useRealTimers();
    const kind = paper['cocina'][0].querySelector('.kind')!;
    // The slip carries the time of the dish, 20:45, and not 20:05, when the order was begun with
    // the drink. To the kitchen the order is new and not an update.
    expect([kind.querySelector('.right')!.textContent, kind.textContent]).toEqual([
        '20:45',
        expect.stringContaining('_newticket'),
    ]);
});

it.each(['before the restart', 'before anybody looks after its slip', 'while its printer is away'])(
    'prints what was ordered without a network under its number, also when its device was restarted and it came %s',
    async time => {
        failures = 1;
        // The server gives no number, as without a network, so the slip has to wait for one.
        vi.spyOn(bar.data, 'CreateTicket').mockResolvedValue(null);
        Object.assign(view, { IsOnline: false });
        const order = staff.placeOrder(bar.order(sell('Merluza', 'KIT')));
        await order.DoCommit(false);
        await quiet();
        // Plays the server's late answer. The id is there for `IdOf` before it is announced, and
        // then the order itself gets its number.
        const number = () => {
            ids.set(order._uuid, '70');
            OnIdentity.next({ _uuid: order._uuid, objid: '70' });
            order.OnCreated({ objid: '70', orderno: '20270101-7', series: null, invceno: null });
        };
        if (time === 'before the restart') number();
        await quiet();
        close();
        // The restarted page no longer knows ids that were given earlier. Only in the second case
        // is the id given again before the page opens, with nobody listening.
        ids.clear();
        if (time === 'before anybody looks after its slip') number();
        open();
        await quiet();
        failures = 0;
        Object.assign(view, { IsOnline: true });
        OnOnline.next(true);
        await quiet();
        if (time === 'while its printer is away') number();
        bar.data.Tick();
        // Each look also fires the minute tick, so a slip that waits for the next try gets one.
        const printed = () => {
            minute.next();
            return paper['cocina'][0]?.querySelector('b')!.textContent;
        };
        await expect.poll(printed).toBe('20270101-7');
        await expect.poll(() => order.printed).toBe(true);
    },
);

it('prints an order under its number also when the line was silent for some seconds while it was sent', async () => {
    vi.spyOn(bar.data, 'CreateTicket').mockResolvedValue(null);
    vi.useFakeTimers();
    const order = staff.placeOrder(bar.order(sell('Merluza', 'KIT')));
    await order.DoCommit(false);
    // Six seconds pass without a number although the device counts as online. The slip must not
    // come out unnumbered meanwhile, as the single page at the end shows.
    await vi.advanceTimersByTimeAsync(6_000);
    order.OnCreated({ objid: '70', orderno: '20270101-7', series: null, invceno: null });
    bar.data.Tick();
    await vi.advanceTimersByTimeAsync(1_000);
    vi.useRealTimers();
    expect(paper['cocina'].map(page => page.querySelector('b')!.textContent)).toEqual(['20270101-7']);
});

it('prints what is ordered on a screen that was left open overnight, as an order of now', async () => {
    const cart = bar.order(sell('Merluza', 'KIT'));
    // Nine hours lie between filling the cart and placing the order. The age of the order has to
    // count from its placing, or its slip would be taken for too old.
    vi.setSystemTime(Date.now() + 9 * 3_600_000);
    const order = staff.placeOrder(cart);
    await bar.send(order);
    await quiet();
    expect([told('cocina', 'Merluza'), order.IsRecent]).toEqual([1, true]);
    vi.useRealTimers();
});

it('prints what guests order who have sat there since the afternoon, and not that their order was cleared away', async () => {
    const ticket = await placed(sell('Merluza', 'KIT'));
    await quiet();
    vi.setSystemTime(Date.now() + 9 * 3_600_000);
    ticket.CartAdd(ticket.ToCart(sell('Croquetas', 'KIT'), []));
    await bar.send(ticket);
    await quiet();
    staff.reject(ticket);
    await bar.send(ticket);
    await quiet();
    // Two pages, one for each dish: the new dish is printed although the order is nine hours old,
    // but its clearing away adds no third.
    expect([told('cocina', 'Croquetas'), paper['cocina'].length]).toEqual([1, 2]);
    vi.useRealTimers();
});

it('says which orders have waited too long for a printer', async () => {
    failures = 1;
    await placed(sell('Merluza', 'KIT'));
    await quiet();
    vi.setSystemTime(Date.now() + 9 * 3_600_000);
    minute.next();
    await quiet();
    vi.useRealTimers();
    // The slips are given up after nine hours, and one message names the order, although it had
    // waited for two printers.
    expect([stored, Tell.mock.calls]).toEqual([[], [['@print_change_error', '@print_change_late #1']]]);
});

it('troubles nobody while the owner has switched printing off, and prints once it is on again', async () => {
    const use = (status: string) => bar.data.Apply({ table: 'RASPPI', objid: '1', place: '1', id: 'barra', status });
    use('OFFLINE');
    Tell.mockClear();
    await placed(sell('Merluza', 'KIT'));
    await quiet();
    // Both slips are kept, but no printer was asked: waiting for a device that is switched off is
    // no failed attempt.
    expect([asked, stored.length]).toEqual([0, 2]);
    use('ONLINE');
    minute.next();
    await quiet();
    expect(told('cocina', 'Merluza')).toBe(1);

    use('OFFLINE');
    await placed(sell('Merluza', 'KIT'));
    vi.setSystemTime(Date.now() + 9 * 3_600_000);
    minute.next();
    await quiet();
    vi.useRealTimers();
    // Here too the slips are given up after nine hours, but without a message, because the
    // printing was switched off on purpose.
    expect([stored, Tell.mock.calls]).toEqual([[], []]);
});

it.each([
    ['an order that waits for its money comes onto one that was opened again', false],
    ['it is the other way round', true],
])('where payment comes first, each dish is cooked once when %s', async (_, isTurned) => {
    bar.place.SetConfigOption('optionPrePayment', true);
    const fish = sell('Merluza', 'KIT');
    const [prepared, waiting] = [await placed(fish), await placed(fish)];
    staff.pay(prepared, 'PAYCARD');
    await bar.send(prepared);
    staff.reopen(prepared);
    // Its slip may still wait for the printer: other devices have to know that it is being prepared.
    expect(prepared.printed).toBe(true);
    await bar.send(prepared);
    await quiet();
    expect(told('cocina', 'Merluza')).toBe(1);
    // The same two orders are merged both ways, so that what was told of a unit has to survive
    // whichever order is kept.
    const [kept, gone] = isTurned ? [waiting, prepared] : [prepared, waiting];
    staff.merge(kept, gone);
    await bar.send(kept);
    // The server would tell what its guest has ordered, unless it hears that this was done.
    const sent = bar.data.committed.map(({ relation }) => relation.objid);
    expect(sent).toEqual(expect.arrayContaining(waiting.products.map(({ objid }) => objid)));
    await bar.send(gone);
    staff.pay(kept, 'PAYCASH');
    await bar.send(kept);
    await quiet();
    // One dish was told before the merge and the other is told with the payment. A count of 3
    // would mean one cooked twice, a count of 1 one forgotten.
    expect(told('cocina', 'Merluza')).toBe(2);
});

/**
 * Seeds 1 to 8. Odd seeds pay last and even ones first, so seed 1 gives [1, 'last'] and seed 2
 * gives [2, 'first'].
 */
const EVENINGS = Array.from({ length: 8 }, (_, at) => [at + 1, at % 2 ? 'first' : 'last'] as const);

it.each(EVENINGS)(
    'at the end of an evening the slips add up to the orders (seed %i, paid %s)',
    async (seed, payment) => {
        bar.place.SetConfigOption('optionPrePayment', payment === 'first');
        // Off for seeds 3 and 6, so following the preparation is left out once with each way of
        // paying.
        bar.place.SetConfigOption('optionTrackTicket', seed % 3 > 0);
        dice = new Dice(seed);
        const products = { Caña: sell('Caña', 'BAR'), Merluza: sell('Merluza', 'KIT'), Tarta: sell('Tarta', 'KIT') };
        const some = () => Array.from({ length: 1 + dice.Below(3) }, () => dice.Pick(Object.values(products)));
        const tickets: Ticket[] = [];
        // Units that were served count as cooked at the end, even if they were taken off the order
        // later.
        const served = new Set<TicketProduct>();
        const active = ({ products }: Ticket) => products.filter(({ status }) => status === 'AC');
        // An action may return a second order that it has changed. The loop sends that one too and
        // passes over any other result.
        const actions: ((ticket: Ticket) => unknown)[] = [
            // Another round follows at once.
            ticket => ticket.IsPaid || staff.add(ticket, ...some().map(product => ticket.ToCart(product, []))),
            ticket => staff.takeBack(ticket, ...active(ticket).slice(0, 1)),
            // It is changed on a copy, which may be given up with the order.
            ticket => {
                if (ticket.IsPaid) return;
                const copy = ticket.Copy();
                ticket.place!.AddCart(copy);
                copy.isopen = true;
                const [first] = copy.products.filter(({ status }) => status === 'AC');
                if (first && dice.Chance(0.6)) copy.CartDel(first);
                if (dice.Chance(0.6)) copy.CartAdd(copy.ToCart(dice.Pick(Object.values(products)), []));
                if (dice.Chance(0.2)) staff.dropOrder(copy);
                else staff.placeOrder(copy);
            },
            // A served dish was entered by mistake.
            ticket => {
                const copy = ticket.Copy();
                // The unit on the copy is another object than the one that was served, so it is
                // recognised by the unit it was copied from.
                const mistake = copy.products.find(({ CopyOf, status }) => {
                    return status === 'AC' && served.has(CopyOf as TicketProduct);
                });
                if (!mistake || ticket.IsPaid) return;
                copy.CartDel(mistake);
                staff.placeOrder(copy);
            },
            ticket => staff.reject(ticket),
            ticket => staff.pay(ticket, 'PAYCASH'),
            ticket => {
                if (!ticket.IsPaid || ticket.ToRefund) return;
                staff.reopen(ticket);
                // An order that is opened again starts afresh: its units count at the end only if
                // they are still active or are served once more.
                for (const item of ticket.products) served.delete(item);
            },
            ticket => {
                if (!ticket.ToPrepare) return;
                // The units are noted before the status changes, since afterwards they might no
                // longer be active.
                for (const item of active(ticket)) served.add(item);
                ticket.status = 'RD';
            },
            ticket => {
                const part = ticket.Length > 1 && staff.split(ticket, active(ticket)[0]);
                if (part) tickets.push(part);
                return part;
            },
            ticket => {
                const [other] = staff.mergeable(ticket);
                return other && staff.merge(ticket, other) && other;
            },
            () => {
                close();
                open();
            },
        ];
        for (let step = 0; step < 60; step++) {
            // For one step the printers take either everything or nothing, so slips pile up and
            // come out later, mixed with those of other orders.
            failures = dice.Chance(0.3) ? 1 : 0;
            const ticket = tickets.length ? dice.Pick(tickets) : null;
            if (!ticket?.IsValid || dice.Chance(0.25)) tickets.push(await placed(...some()));
            else {
                const other = dice.Pick(actions)(ticket);
                for (const changed of [ticket, other]) if (changed instanceof Ticket) await bar.send(changed);
            }
            // Half of the steps do not wait, so the next change may meet slips that are still on
            // their way.
            if (dice.Chance(0.5)) await quiet();
        }
        failures = 0;
        // Where payment comes first, unpaid orders are unknown to the kitchen. Paying whatever is
        // still valid makes both ways of paying end with the same sum.
        for (const ticket of tickets) if (ticket.IsValid && staff.pay(ticket, 'PAYCARD')) await bar.send(ticket);
        await quiet();
        // Each try fires the minute tick, until no slip waits any more. Only then can the paper be
        // compared with the orders.
        await vi.waitFor(() => {
            minute.next();
            expect(stored).toEqual([]);
        });
        const units = tickets
            .flatMap(ticket => ticket.products)
            .filter(item => item.status === 'AC' || served.has(item));
        for (const [name, product] of Object.entries(products)) {
            const ordered = units.filter(item => item.product === product).length;
            // The bar's slips name every product, the kitchen's only dishes. Three fish and two
            // beers make 3 and 2 at the bar, but 3 and 0 in the kitchen.
            const expected = { barra: ordered, cocina: product.type === 'KIT' ? ordered : 0 };
            for (const printer of PRINTERS)
                expect([name, printer, told(printer, name)]).toEqual([name, printer, expected[printer]]);
        }
    },
);
