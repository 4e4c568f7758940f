import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { TestSurroundings } from '../src/app/modules/model/testing/test-surroundings';
import type { Ticket } from '../src/app/modules/model/ticket';
import { TicketUpdate } from '../src/app/modules/model/orders/ticket-update';
import { demoVenue, updateRows } from './demo-venue';

/** What the demo charges must be what the application itself makes of it, or amounts change when a ticket is opened. */
let data: TestSurroundings;
// A Wednesday evening: no offer or supplement begins or ends while the open orders are being taken.
const now = Date.parse('2027-01-06T20:00:00Z');
const rows = updateRows(demoVenue({ now }).tables);

beforeAll(() => {
    vi.useFakeTimers({ now, toFake: ['Date'] });
    data = new TestSurroundings();
    // Without their sums, so that the application has to find them.
    for (const row of rows) data.Apply(row.table === 'TICKET' ? { ...row, price: '0.00' } : row);
});
afterAll(() => void vi.useRealTimers());

const tickets = rows.filter(({ table }) => table === 'TICKET');

it('charges every ticket what the application charges', () => {
    for (const { objid, price } of tickets) {
        const ticket = data.Get<Ticket>('TICKET', objid);
        new TicketUpdate(ticket).OnUpdate();
        expect(ticket.price, `ticket ${objid}`).toBe(Number(price));
    }
});

it('applies the offers and supplements of open tickets as the application does', () => {
    const open = tickets.filter(({ status }) => status === 'AC' || status === 'RD');
    expect(open.length).toBeGreaterThan(8);
    for (const { objid, price } of open) {
        const ticket = data.Get<Ticket>('TICKET', objid);
        ticket.isopen = true;
        new TicketUpdate(ticket).OnUpdate();
        ticket.isopen = false;
        expect(ticket.price, `ticket ${objid}`).toBe(Number(price));
    }
});

it('leaves the tax office nothing to be told when a ticket is sent again', () => {
    for (const { objid } of tickets) {
        const ticket = data.Get<Ticket>('TICKET', objid);
        expect(ticket.change, `ticket ${objid}`).toBeTruthy();
        expect(ticket.change?.Reason ?? null, `ticket ${objid} ${ticket.status}`).toBeNull();
    }
});
