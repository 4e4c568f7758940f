/*
 * Runs ticket commits against test surroundings and checks three things: the chain of tax records,
 * the rows that were sent, and when the drawer and the receipt are announced. Before each test the
 * shared `data` and `place` are built anew, so number counters and sent rows start afresh. A test
 * steers the server through `data.created`, `data.refuses` or a spy, changes the ticket, awaits
 * `DoCommit` and then reads `data.committed` and `ticket.changes`. Records are mostly compared as
 * short texts made by `recordsOf`, so their order and links count as much as their contents.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Business } from '../business';
import type { Place } from '../place';
import type { Product } from '../product';
import { Session } from '../session';
import type { Row } from '../base/surroundings';
import { TestSurroundings } from '../testing/test-surroundings';
import type { Ticket } from '../ticket';
import { TicketInvoice } from '../ticket-invoice';

let data: TestSurroundings;
let place: Place;

beforeEach(() => {
    // A commit logs its steps and warns when the server made no room for the ticket. `error` stays
    // audible, so a test that provokes one has to silence it itself.
    for (const way of ['log', 'warn'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    data = new TestSurroundings();
    // The only product costs 3.00, so totals in the tests are multiples of 3 per unit: two units
    // make 6, three make 9.
    data.Apply(
        { table: 'PLACEOPT', objid: '1', place: '1', opkey: 'optionOpenCashpay', value: '1' },
        { table: 'PLACE', objid: '1', status: 'AC', options: ['1'] },
        { table: 'PRODUCT', objid: '1', place: '1', status: 'AC', price: '3.00' },
    );
    place = data.place = data.Get<Place>('PLACE', '1');
    data.session = new Session('9', data);
});

/**
 * Gives an order that has left the cart but was never committed: it has no number and no record
 * yet. With the default of one unit it costs 3.
 */
function order(count = 1): Ticket {
    const ticket = place.CreateTicket(null);
    ticket.isopen = true;
    for (let unit = 0; unit < count; unit++) add(ticket);
    ticket.status = 'AC';
    place.DelCart(ticket);
    return ticket;
}

/**
 * Puts one more unit of the 3.00 product on the ticket, also after it was committed. That changes
 * the total, so the next commit has something to record.
 */
function add(ticket: Ticket): void {
    ticket.CartAdd(ticket.ToCart(data.Get<Product>('PRODUCT', '1'), []));
}

function invoiceTo(name: string | null): TicketInvoice {
    const client = name === null ? null : Object.assign(new Business(null, data), { name, status: 'AC' });
    return Object.assign(new TicketInvoice(null, data), { client, status: 'AC' });
}

/**
 * Writes a record as reason, number, total and the reason of the record before it. `P R00000001 9
 * F` is a P over 9 that follows an F. The first record has no predecessor, and the filter drops
 * that undefined value instead of leaving a trailing space.
 */
const recordsOf = (ticket: Ticket) => {
    const records = ticket.changes.map(({ reason, invoice, total, prev }) => [reason, invoice, total, prev?.reason]);
    return records.map(record => record.filter(value => value !== undefined).join(' '));
};

describe('a commit', () => {
    it('numbers and records what the tax office has to know, and nothing else', async () => {
        const ticket = order(2);
        const steps: [() => void, ...string[]][] = [
            [() => undefined, 'F T00000001 6'],
            [() => (ticket.comments = 'sin hielo')],
            [() => (ticket.payment = 'PAYCARD')],
            [() => (ticket.status = 'AC')],
            [() => add(ticket), 'P R00000001 9 F'],
            [() => (ticket.invoice = invoiceTo('Uno')), 'I F00000001 9 P'],
            [() => (ticket.invoice = invoiceTo('Dos')), 'D R00000002 9 I'],
            [() => (ticket.invoice = null), 'D R00000003 9 D'],
            // Each of them would count again without the one that took its place.
            [
                () => ticket.DoCancel(),
                'C R00000003 0 D',
                'C R00000002 9 D',
                'C F00000001 9 I',
                'C R00000001 9 P',
                'C T00000001 6 F',
            ],
            [() => (ticket.comments = 'otra vez')],
        ];
        // Grows with each step and is compared whole, so a commit that altered or reordered
        // earlier records would fail as well.
        const expected: string[] = [];
        for (const [change, ...records] of steps) {
            change();
            expect(await ticket.DoCommit()).toBe(true);
            expected.push(...records);
            expect(recordsOf(ticket)).toEqual(expected);
        }
        // Cancelling draws no number: each C repeats the number of the record it ends, and the
        // ticket keeps the last one it was given.
        expect([ticket.series, ticket.invceno]).toEqual(['SABC123', 'R00000003']);
    });

    it('of a ticket that the server has made room for updates it there, under the number it got', async () => {
        // What the server answers when asked to make room. The series is this device's own, so the
        // commit keeps T00000041 for the first record and draws none.
        data.created.push({ objid: '70', orderno: '20270101-5', series: 'SABC123', invceno: 'T00000041' });
        const ticket = order();
        await ticket.DoCommit();
        expect([ticket.objid, ticket.OrderNo, ticket.invceno]).toEqual(['70', '5', 'T00000041']);
        const [sent] = data.committed;
        // The ticket has its `objid` before its row is put together, which is why the row goes out
        // as an update and not as a new ticket.
        expect(sent.entrynfo).toMatchObject({ objid: '70', _actn: 'do_update', status: 'AC', price: 3 });
        expect(data.storage.GetByRef('TICKET', '70')).toBe(ticket);
        expect(place.tickets).toContain(ticket);
    });

    it('leaves the number of another device to the record that it writes there', async () => {
        // The same answer with a foreign series. For reason F a number is kept only when its
        // series is the device's own, so T00000001 is drawn here in place of T00000041.
        data.created.push({ objid: '70', orderno: '20270101-5', series: 'S00000000', invceno: 'T00000041' });
        const ticket = order();
        await ticket.DoCommit();
        expect([ticket.series, ...recordsOf(ticket)]).toEqual(['SABC123', 'F T00000001 3']);
    });

    it('without a number to be had records nothing; the next one does', async () => {
        const ticket = order();
        // Without a number `_record` is not reached, and the ticket stays without a last record.
        // The next commit therefore finds reason F again and draws the first number, as the mocked
        // call counted nothing.
        const next = vi.spyOn(data, 'NextInvoice').mockResolvedValue(null);
        await ticket.DoCommit();
        expect(recordsOf(ticket)).toEqual([]);
        next.mockRestore();
        await ticket.DoCommit();
        expect(recordsOf(ticket)).toEqual(['F T00000001 3']);
    });

    it('sends the order also when its number can not be drawn', async () => {
        vi.spyOn(console, 'error').mockImplementation(() => undefined);
        // The failure is caught around the logging of the change, before the rows are collected.
        // Ticket and unit still go out, only without a TICKETCHANGE row.
        vi.spyOn(data, 'NextInvoice').mockRejectedValue(new Error('no disk'));
        expect(await order().DoCommit()).toBe(true);
        expect(data.committed.map(({ entrynfo }) => entrynfo.table)).toEqual(['TICKET', 'TICKETPRODUCT']);
    });

    it('that was refused is sent again with its record, under the same number', async () => {
        const ticket = order();
        // The record is made before the server refuses, and it stays on the ticket. The second
        // commit sees nothing new to record and sends the waiting one, so T00000001 is not
        // followed by a T00000002.
        data.refuses = true;
        expect(await ticket.DoCommit()).toBe(false);
        data.refuses = false;
        expect(await ticket.DoCommit()).toBe(true);
        expect(data.committed.map(({ entrynfo }) => entrynfo.table)).toEqual([
            'TICKET',
            'TICKETPRODUCT',
            'TICKETCHANGE',
        ]);
        expect(recordsOf(ticket)).toEqual(['F T00000001 3']);
    });

    it('that was refused leaves no gap in the numbers when the order is thrown away then', async () => {
        const ticket = order();
        data.refuses = true;
        await ticket.DoCommit();
        data.refuses = false;
        // A ticket that has a record is no longer dropped silently, even if the server never
        // accepted it. Both F and C are sent, so the number drawn is accounted for.
        ticket.status = 'DE';
        expect(await ticket.DoCommit()).toBe(true);
        expect(recordsOf(ticket)).toEqual(['F T00000001 3', 'C T00000001 0 F']);
        expect(data.committed.filter(({ entrynfo }) => entrynfo.table === 'TICKETCHANGE')).toHaveLength(2);
    });

    it('of a ticket that was thrown away before anybody heard of it sends nothing', async () => {
        const ticket = order();
        // With no record and no unit known to the server, the commit takes the ticket off the
        // place and returns before anything is asked, drawn or sent. The T counter staying at 0
        // shows that.
        ticket.status = 'DE';
        await ticket.DoCommit();
        expect([data.committed, place.tickets, data.numbers.T]).toEqual([[], [], 0]);
    });

    it('records a ticket with a unit that was changed again before its row came back', async () => {
        const ticket = order();
        await ticket.DoCommit();
        ticket.products[0].comments = 'sin hielo';
        const { entrynfo } = data.committed.find(({ entrynfo }) => entrynfo.table === 'TICKETPRODUCT')!;
        // Plays the server's answer to the row as it was sent, without the comment that was added
        // since. The unit gets its `objid` while it still has a change of its own.
        ticket.products[0].OnChange({ ...entrynfo, objid: '80', updated: '2027-01-01 12:00:00' } as Row);
        add(ticket);
        // Both units count, 3 + 3. The record P over 6 also depends on the ticket being held
        // complete, since an incomplete one is not recorded.
        expect(ticket.price).toBe(6);
        await ticket.DoCommit();
        expect(recordsOf(ticket)).toEqual(['F T00000001 3', 'P R00000001 6 F']);
    });

    it('records nothing of a ticket whose units are not here', async () => {
        // Unit 8 is named but its row is never applied, so the ticket is not complete. The payment
        // is sent with the price the server gave, 12.5, and no record is written from units that
        // can't be summed. The match on the array also checks that just one row went out.
        data.Apply({ table: 'TICKET', objid: '5', place: '1', status: 'AC', price: '12.50', products: ['8'] });
        const ticket = data.Get<Ticket>('TICKET', '5');
        ticket.payment = 'PAYCASH';
        await ticket.DoCommit();
        expect(data.committed.map(({ entrynfo }) => entrynfo)).toMatchObject([{ status: 'PD', price: 12.5 }]);
    });
});

it('a payment during the first commit opens the drawer at once, and prints once the ticket has its number', async () => {
    const ticket = order();
    const seen: string[] = [];
    ticket.OnDrawer.subscribe(({ isauto }) => seen.push(`drawer ${isauto} ${ticket.invceno}`));
    ticket.OnPrint.subscribe(({ isauto }) => seen.push(`print ${isauto} ${ticket.invceno}`));
    const first = ticket.DoCommit();
    ticket.payment = 'PAYCASH';
    const second = ticket.DoCommit();
    // Read before anything is awaited: the second commit announces the drawer before it queues
    // behind the first, when there is no number yet. The receipt comes later and shows T00000001.
    // The third commit finds no print request left, so nothing is printed twice.
    expect(seen).toEqual(['drawer true null']);
    await Promise.all([first, second, ticket.DoCommit()]);
    expect(seen).toEqual(['drawer true null', 'print true T00000001']);
    expect(recordsOf(ticket)).toEqual(['F T00000001 3']);
    expect(data.committed.filter(({ entrynfo }) => entrynfo.table === 'TICKET').at(-1)!.entrynfo.status).toBe('PD');
});

it('what is ordered and paid is safe while the server still makes room for the ticket, and prints once it has', async () => {
    let answer!: (created: null) => void;
    // Keeps the server's answer open until `answer` is called. Both commits below share this one
    // request, as `_creating` is only set when it is empty.
    vi.spyOn(data, 'CreateTicket').mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const ticket = order();
    const printed = vi.fn();
    ticket.OnPrint.subscribe(printed);
    // Without force the commit doesn't wait for the room to be made, or this line would never
    // finish.
    expect(await ticket.DoCommit(false)).toBe(true);
    add(ticket);
    ticket.payment = 'PAYCARD';
    expect(await ticket.DoCommit(false)).toBe(true);
    const sent = data.committed.filter(({ entrynfo }) => entrynfo.table === 'TICKET');
    expect(sent.map(({ entrynfo }) => [entrynfo.status, entrynfo.price])).toEqual([
        ['AC', 3],
        ['PD', 6],
    ]);
    // The order is stored, but the receipt waits for the order number, and the ticket counts as
    // committing for as long as the request is open.
    expect([printed.mock.calls.length, ticket.IsCommitting]).toEqual([0, true]);
    // The server made no room after all. The receipt is still printed, since it waits for the end
    // of the request and not for its success.
    answer(null);
    await ticket.Numbered;
    // Printing is started without being awaited by the commit, so there is no promise to wait for
    // here.
    await vi.waitFor(() => expect(printed).toHaveBeenCalledOnce());
});

it('a supplement that others add while a payment is being signed is not paid with it', async () => {
    data.created.push({ objid: '70', orderno: '20270101-5', series: 'SABC123', invceno: 'T00000041' });
    const ticket = order();
    await ticket.DoCommit();
    let sign!: () => void;
    // Set up after the first commit, so that it holds back the signing of the second one's record.
    vi.spyOn(data.documents, 'Issue').mockReturnValueOnce(new Promise(resolve => (sign = resolve)));
    add(ticket);
    ticket.payment = 'PAYCASH';
    const commit = ticket.DoCommit();
    // The supplement has to arrive after the total was worked out and before the rows are
    // collected. The open call to `Issue` marks that moment.
    await vi.waitFor(() => expect(data.documents.Issue).toHaveBeenCalled());
    data.Apply(
        { table: 'EXTRA', objid: '1', status: 'AC', type: 'TICKET', price: '1.00' },
        { table: 'TICKETEXTRA', objid: '5', ticket: '70', extra: '1', status: 'AC', charge: '1.00' },
        { table: 'TICKET', objid: '70', status: 'AC', price: '4.00', place: '1', extras: ['5'] },
    );
    ticket.DoRefresh('TICKET', true);
    sign();
    await commit;
    // Two units make 6. The supplement of 1.00 came in between and is left out of the amount that
    // is sent as paid.
    expect(data.committed.findLast(({ entrynfo }) => entrynfo.table === 'TICKET')!.entrynfo.price).toBe(6);
});

it('a receipt does not wait until the server has answered the order before it', async () => {
    const ticket = order();
    // Bound before the spy takes its place, so the mock can still do the real commit.
    const commit = data.CommitChanges.bind(data);
    // The first commit stores its rows but never hears back. The second gets through because a
    // commit lets the next one go on before it awaits the server's answer.
    vi.spyOn(data, 'CommitChanges').mockImplementationOnce(async () => {
        await commit();
        return new Promise(() => undefined);
    });
    void ticket.DoCommit();
    ticket.payment = 'PAYCARD';
    expect(await ticket.DoCommit()).toBe(true);
});

it('a number is sent with its series, also when it is the one that another device has counted to', async () => {
    const record = { table: 'TICKETCHANGE', ticket: '5', total: '3.00', series: 'SOTHER' } as const;
    // This device has its own series and counts from R00000001 too. After the added unit the
    // ticket's number keeps its text and changes only its series.
    const number = { series: 'SOTHER', invceno: 'R00000001' };
    const lists = { products: ['1'], changes: ['1', '2'] };
    data.Apply(
        { ...record, objid: '1', reason: 'F', invoice: 'T00000001' },
        { ...record, objid: '2', reason: 'P', invoice: 'R00000001', prev: '1' },
        { table: 'TICKETPRODUCT', objid: '1', ticket: '5', product: '1', status: 'AC', price: '3.00', charge: '3.00' },
        { table: 'TICKET', objid: '5', place: '1', status: 'AC', price: '3.00', ...number, ...lists },
    );
    const ticket = data.Get<Ticket>('TICKET', '5');
    add(ticket);
    await ticket.DoCommit();
    const sent = data.committed.find(({ entrynfo }) => entrynfo.table === 'TICKET')!;
    expect(sent.entrynfo).toMatchObject({ series: 'SABC123', invceno: 'R00000001' });
    // Comparing values would leave out `invceno`, which is the same as before. Both fields are
    // marked as changed, so that series and number reach the server as a pair.
    expect(sent.changed).toEqual(expect.arrayContaining(['series', 'invceno']));
});

describe('an order whose number a device has sent again, though others have changed it since', () => {
    const record = { table: 'TICKETCHANGE', ticket: '5', total: '3.00' } as const;
    const number = { series: 'S2', invceno: 'R00000001' };
    // Two branches start from record 1. The one through 2 was ended by 4; the one through 3 goes
    // on to 5, which counts. The ticket row still bears S2 R00000001, the number of the ended
    // branch.
    const records = [
        { ...record, objid: '1', reason: 'F', series: 'S1', invoice: 'T00000001' },
        { ...record, objid: '2', reason: 'P', series: 'S2', invoice: 'R00000001', prev: '1' },
        { ...record, objid: '3', reason: 'P', series: 'S1', invoice: 'R00000001', prev: '1', total: '1.00' },
        { ...record, objid: '4', reason: 'C', series: 'S2', invoice: 'R00000001', prev: '2' },
        { ...record, objid: '5', reason: 'P', series: 'S0', invoice: 'R00000009', prev: '3' },
    ] as const;
    const unit = {
        table: 'TICKETPRODUCT',
        objid: '1',
        ticket: '5',
        product: '1',
        price: '3.00',
        charge: '3.00',
    } as const;
    const ticket = { table: 'TICKET' as const, objid: '5', place: '1', price: '3.00', products: ['1'], ...number };

    it('is not invoiced once more, and bears the number that counts', async () => {
        const changes = records.map(({ objid }) => objid);
        data.Apply(...records, { ...unit, status: 'AC' }, { ...ticket, status: 'AC', changes });
        const order = data.Get<Ticket>('TICKET', '5');
        order.comments = 'sin hielo';
        await order.DoCommit();
        // Record 5 has the ticket's total of 3.00, so nothing is added. The ticket only takes over
        // that record's series and number.
        expect(order.changes).toHaveLength(records.length);
        expect([order.series, order.invceno]).toEqual(['S0', 'R00000009']);
    });

    it('is cancelled under the numbers of its invoices', async () => {
        // Picks records 1 and 3, not the last of the list. Both R00000001 numbers look alike, so
        // the series S1 shows that the record's number was used and not the S2 on the ticket.
        const [first, , last] = records;
        data.Apply(first, last, { ...unit, status: 'DE' }, { ...ticket, status: 'CC', changes: ['1', '3'] });
        const order = data.Get<Ticket>('TICKET', '5');
        await order.DoCommit();
        const ended = order.changes.slice(2).map(({ reason, series, invoice }) => `${reason} ${series} ${invoice}`);
        expect(ended).toEqual(['C S1 R00000001', 'C S1 T00000001']);
    });
});

it('the chain ends in the newest record that counts, whatever the server has marked', () => {
    const record = { table: 'TICKETCHANGE', ticket: '5', total: '12.50', series: 'S1', invoice: 'T1' } as const;
    // Record 1 has the latest time and the valid mark, yet 2 and 3 follow it through `prev`, so 3
    // is the end of the chain. Record 4 is listed without a row. The mark found on 1 still answers
    // `ticketsii`.
    data.Apply(
        { ...record, objid: '1', reason: 'T', created: '2027-01-01 12:00:00', ticketsii: ['1'] },
        { ...record, objid: '2', reason: 'F', prev: '1', created: '2027-01-01 10:00:00' },
        { ...record, objid: '3', reason: 'P', prev: '2', created: '2027-01-01 11:00:00' },
        { table: 'TICKETSII', objid: '1', tckchg: '1', valid: '2027-01-01 12:00:00' },
        { table: 'TICKET', objid: '5', place: '1', status: 'PD', price: '12.50', changes: ['1', '2', '3', '4'] },
    );
    const ticket = data.Get<Ticket>('TICKET', '5');
    expect([ticket.change!.objid, ticket.change!.Reason, ticket.ticketsii!.IsValid]).toEqual(['3', null, true]);
});

it('a cancelled ticket keeps none of the invoices that another device wrote before it heard of that', async () => {
    const record = { table: 'TICKETCHANGE', ticket: '5', total: '3.00', series: 'S1' } as const;
    // Record 2 ended the F, but 3 and 4 were chained to it on another device. Committing ends 4
    // first and then 3, each with its own total of 3, and gives the F no second C.
    data.Apply(
        { ...record, objid: '1', reason: 'F', invoice: 'T00000001' },
        { ...record, objid: '2', reason: 'C', invoice: 'T00000001', prev: '1' },
        { ...record, objid: '3', reason: 'P', invoice: 'R00000001', prev: '1' },
        { ...record, objid: '4', reason: 'P', invoice: 'R00000002', prev: '3' },
        { table: 'TICKETPRODUCT', objid: '1', ticket: '5', product: '1', status: 'DE' },
        { table: 'TICKET', objid: '5', place: '1', status: 'CC', products: ['1'], changes: ['1', '2', '3', '4'] },
    );
    const ticket = data.Get<Ticket>('TICKET', '5');
    await ticket.DoCommit();
    expect(recordsOf(ticket).slice(4)).toEqual(['C R00000002 3 P', 'C R00000001 3 P']);
});
