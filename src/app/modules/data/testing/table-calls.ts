import { setTimeout as wait } from 'node:timers/promises';
import type { QrCode } from '../../model/qr-code';
import { requestsOf, settle, type ShownRequest } from '../../model/orders/table-requests';
import type { Ticket } from '../../model/ticket';
import type { Colleague } from './colleague';
import { invoice, noteMoney } from './ticket-acts';

const ticketsOf = (shown: readonly ShownRequest[]): Ticket[] => [
    ...new Set(shown.flatMap(({ request, reason }) => (reason && request.ticket) || [])),
];

/** What the guests of an order's table ask for it. */
export const callsFor = (ticket: Ticket): readonly ShownRequest[] =>
    ticket.qrcode ? requestsOf(ticket.qrcode).filter(({ request }) => request.ticket === ticket) : [];

/** The tables whose guests wait for somebody who may take or bring the money. */
export function waitingTables({ place, evening, name }: Colleague): readonly QrCode[] {
    return place.tables.filter(table => {
        const shown = requestsOf(table);
        return shown.length > 0 && ticketsOf(shown).every(ticket => evening.IsCashier(name, ticket));
    });
}

/** Somebody reads what the guests of a table ask for, goes there, and settles it as the screen shows it. */
export async function answerTable(table: QrCode, by: Colleague): Promise<void> {
    const shown = requestsOf(table);
    const tickets = ticketsOf(shown);
    for (const ticket of tickets) by.evening.Hand(by.name, ticket);
    await wait(by.dice.Below(100));
    let unpaid: Ticket | null = null;
    const isSent = await by.data.InTransaction(transaction => {
        const before = tickets.map(ticket => {
            return { ticket, isPaid: ticket.IsPaid, price: ticket.price, owed: Number(ticket.ToRefund) };
        });
        const settled = settle(shown);
        unpaid = settled.invoice;
        for (const { ticket, isPaid, price, owed } of before) {
            if (!isPaid && ticket.IsPaid) noteMoney(ticket, price, by);
            if (owed && !ticket.ToRefund) by.evening.Take(by.name, ticket, -owed);
        }
        for (const object of settled.changed) transaction.SendCommit(object);
    });
    if (!isSent) throw new Error(`${by.name}: the answer to a table was refused`);
    // So dear a ticket is paid with its invoice.
    if (unpaid) await invoice.Do(unpaid, by);
}
