/*
 * Checks what summaryInvoice puts on an invoice over several tickets: which tickets, whose name
 * and which taxes. Every case starts from the records of settled and replaces the two server calls
 * with fixed answers, so that each source of tickets and of the client can be present, empty or
 * failing on its own.
 */
import { expect, it } from 'vitest';
import type { AccountInvoice } from '../model/account-invoice';
import { openBar } from '../model/testing/test-bar';
import type { Ticket } from '../model/ticket';
import { summaryInvoice } from './summary-invoice';

/** An invoice over tickets of 0.13 at 4 % and 110.00 at 10 %; the account belongs to somebody else by now. */
function settled() {
    const { data, place } = openBar();
    // The times in the records carry no zone; with UTC they can be compared to the Z times
    // expected below.
    data.timezone = 'UTC';
    const span = { since: '2026-01-10 12:00:00', until: '2026-01-12 12:00:00' };
    const ticket = { table: 'TICKET', place: '1', status: 'PD', payment: 'PAYCASH', account: '3' } as const;
    // Ticket 12 belongs to invoice 7 and must never show up on invoice 6. The place lists no
    // tickets yet, so they reach an invoice only through the faked server answer.
    data.Apply(
        { table: 'INVOICEBUSINESS', objid: '4', place: '1', status: 'AC', name: 'Now' },
        { table: 'INVOICEBUSINESS', objid: '5', place: '1', status: 'AC', name: 'Then' },
        { table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC', client: '4' },
        { table: 'ACCOUNTINVOICE', objid: '6', account: '3', amount: '110.13', invoice: 'A00000001', ...span },
        { ...ticket, objid: '10', price: '0.13', taxrate: '4', invceac: '6', created: span.since },
        { ...ticket, objid: '11', price: '110.00', taxrate: '10', invceac: '6', created: span.until },
        { ...ticket, objid: '12', price: '9.00', taxrate: '10', invceac: '7', created: span.until },
        { table: 'TICKETCHANGE', objid: '20', ticket: '10', reason: 'I', client: '5', created: span.since },
    );
    const [small, large, other] = ['10', '11', '12'].map(id => data.Get<Ticket>('TICKET', id));
    return { data, place, invoice: data.Get<AccountInvoice>('ACCOUNTINVOICE', '6'), small, large, other };
}

it('names the client of that time, and a base and a tax for each rate which add up to the total', async () => {
    const { data, invoice, small, large, other } = settled();
    const asked: (readonly [Date, Date])[] = [];
    const reports = {
        LoadCreatedTickets: async (_place: unknown, since: Date, until: Date) => {
            asked.push([since, until]);
            // Latest first and with a stranger among them: summaryInvoice has to filter by invoice
            // and sort by creation itself.
            return [large, small, other];
        },
        TicketObjects: async () => [],
    };
    // With a change on its first ticket, summaryInvoice needn't ask for the whole ticket; the
    // empty answer of TicketObjects would otherwise make the result null.
    small.AddChild('changes', data.Get('TICKETCHANGE', '20'));
    const shown = await summaryInvoice(reports, invoice);
    expect(shown!.tickets).toEqual([small, large]);
    // Highest rate first. 110.00 at 10 % parts into 100 and 10. For 0.13 at 4 % the base is 0.125,
    // rounded to 0.13, and the tax is what remains of the total, 0.
    expect(shown!.taxes).toEqual([
        { rate: 10, base: 100, tax: 10 },
        { rate: 4, base: 0.13, tax: 0 },
    ]);
    expect(shown!.client?.name).toBe('Then');
    // The last second counts whole.
    expect(asked).toEqual([[new Date('2026-01-10T12:00:00Z'), new Date('2026-01-12T12:00:01Z')]]);
});

it('names nobody when the account had no client yet', async () => {
    const { data, invoice, small } = settled();
    // A change that names no client still counts as an answer: the result must be null and not
    // fall back to the account's present client.
    data.Apply({ table: 'TICKETCHANGE', objid: '21', ticket: '10', reason: 'F', client: null });
    small.AddChild('changes', data.Get('TICKETCHANGE', '21'));
    const reports = { LoadCreatedTickets: async () => [small], TicketObjects: async () => [] };
    expect((await summaryInvoice(reports, invoice))!.client).toBeNull();
});

it('has the tickets of an invoice that the server does not know yet', async () => {
    const { data, invoice, large } = settled();
    // Now the place itself holds ticket 11, which is where it is found while the server's list is
    // empty.
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', tickets: ['11'] });
    const reports = { LoadCreatedTickets: async () => [], TicketObjects: async () => [large] };
    expect((await summaryInvoice(reports, invoice))!.tickets).toEqual([large]);
});

// In the first row the list of tickets fails. In the second, ticket 11 arrives without a change,
// and asking for it whole brings nothing, so its client can't be told.
it.each([
    ['its tickets', null],
    ['the client of that time', ['11']],
])('shows nothing when %s could not be loaded', async (_what, loaded) => {
    const { data, invoice } = settled();
    const LoadCreatedTickets = async () => loaded && loaded.map(id => data.Get<Ticket>('TICKET', id));
    expect(await summaryInvoice({ LoadCreatedTickets, TicketObjects: async () => [] }, invoice)).toBeNull();
});
