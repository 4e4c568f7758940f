/*
 * Checks how a ticket's change is named and how the log keeps and reports its entries. A table
 * feeds pairs of states straight to ticketAction, while the last test drives ActionsLog through
 * real KeyValues over one in-memory disk. Each new log on that disk plays a restart, so what it
 * reports has been through JSON text.
 */
import type { TicketStatus } from '@wire/statuses';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ActionsLog, LoggedTicket, ticketAction } from './actions-log';
import { MemoryDatabase } from './database';
import { KeyValues } from './key-values';

/**
 * Price defaults to 10, so a row differs in price only where it passes a third argument.
 */
const state = (status: TicketStatus, payment: string | null = null, price: number | null = 10) => ({
    status,
    payment,
    price,
});

// An undefined first state stands for a ticket without an entry. The row from 10 to 9 expects
// PAYMENT, because a named status change wins over a new price.
it.each([
    ['a new order', undefined, state('PR'), 'CREATED'],
    ['a sale known only when paid', undefined, state('PD', 'PAYCASH'), 'COMPLETED'],
    ['a first entry that is cancelled', undefined, state('CC'), 'CANCELLED'],
    ['sent to the kitchen', state('PR'), state('AC'), 'ACTIVE'],
    ['more after it was ready', state('RD'), state('AC'), 'MODIFIED'],
    ['opened again', state('PD', 'PAYCASH'), state('AC'), 'REOPEN'],
    ['on account', state('AC'), state('PP', 'PAYACCOUNT'), 'TOACC'],
    ['the bill is asked for', state('AC'), state('PP', 'PAYCARD'), 'TOPAY'],
    ['paid, at another price', state('AC'), state('PD', 'PAYCASH', 9), 'PAYMENT'],
    ['cancelled after payment', state('PD', 'PAYCASH'), state('CC', 'PAYCASH'), 'REFUND'],
    ['cancelled unpaid', state('AC'), state('CC'), 'CANCELLED'],
    ['cancelled unpaid, by an empty text', state('AC', ''), state('CC', ''), 'CANCELLED'],
    ['a new price, unpaid', state('AC'), state('AC', null, 12), 'MODIFIED'],
    ['a new price, paid', state('PD', 'PAYCASH'), state('PD', 'PAYCASH', 5), 'RETURN'],
    ['another payment method', state('PD', 'PAYCASH'), state('PD', 'PAYCARD'), 'PAYCARD'],
    ['a free ticket, unchanged', state('AC', null, 0), state('AC', null, 0), 'NOCHANGES'],
    ['a deleted ticket, unchanged', state('DE'), state('DE'), 'NOCHANGES'],
    ['null beside the empty text', state('AC', ''), state('AC', null), 'NOCHANGES'],
])('logs %s', (_, before, after, action) => expect(ticketAction(before, after)).toBe(action));

const ticket = (invceno: string, fields: Partial<LoggedTicket> = {}): LoggedTicket => ({
    _uuid: 'u',
    series: 'SA',
    invceno,
    status: 'AC',
    price: 10,
    refund: 0,
    payment: null,
    paidby: null,
    paidon: null,
    account: null,
    transaction: null,
    session: { objid: '3' },
    ...fields,
});

beforeEach(() => {
    vi.spyOn(console, 'log').mockImplementation(() => undefined);
    // Only Date is faked: setTimeout stays real, or settle would never resolve.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-01T10:00:00Z') });
});
afterEach(() => void vi.useRealTimers());

it('keeps the newest thousand entries over a restart and reports those of a period', async () => {
    const disk = new MemoryDatabase();
    const start = () => new ActionsLog(new KeyValues(async () => disk), 'log');
    // Add does not wait for its write, so the disk may be read only after this pause.
    const settle = () => new Promise(resolve => setTimeout(resolve, 20));
    await start().Add(ticket('T999'));
    await settle();
    const [entry] = JSON.parse(disk.values.get('log') as string);
    // Fills the log exactly to its limit, so that the next entry must push out the oldest.
    disk.values.set('log', JSON.stringify(Array(1000).fill(entry)));
    const log = start();
    const changing = { ...ticket('T999', { status: 'PD', payment: 'PAYCASH', paidon: new Date() }) };
    vi.setSystemTime(new Date('2027-01-01T11:00:00Z'));
    // Not awaited yet, so that the ticket can be altered while the log is still loading.
    const added = log.Add(changing);
    // The log was asked about the ticket as it was.
    changing.status = 'DE';
    await added;
    await settle();

    const at = (hour: number) => new Date(`2027-01-01T${hour}:00:00Z`);
    // Both bounds count: 999 entries left from ten o'clock and the new one at eleven make 1000.
    // Without trimming it would be 1001.
    expect((await start().Report(at(10), at(11))).reglog).toHaveLength(1000);
    const { header, reglog } = await start().Report(at(11), at(12));
    const row = Object.fromEntries(header.map((name, column) => [name, reglog[0][column]]));
    expect(reglog).toHaveLength(1);
    // Comparing the pairs as lists checks the order of the columns too, which comparing objects
    // would ignore.
    expect(Object.entries(row)).toEqual(
        Object.entries({
            action: 'PAYMENT',
            date: '2027-01-01 11:00:00',
            series: 'SA',
            invceno: 'T999',
            status: 'PD',
            price: 10,
            refund: 0,
            payment: 'PAYCASH',
            paypal: '',
            account: '',
            session: '3',
            paidby: '',
            paidon: '2027-01-01 10:00:00',
        }),
    );
});
