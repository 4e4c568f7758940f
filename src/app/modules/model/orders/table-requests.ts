import { isPayment, type AskReason, type AskWaiter } from '../ask-waiter';
import type { DataObject } from '../base/data-object';
import { sumCents, toCents } from '../values/price-parts';
import type { QrCode } from '../qr-code';
import type { Ticket } from '../ticket';
import { pay, refund } from './ticket-actions';

/** One call from a table as a person saw it: what changes later has not been answered. */
export interface ShownRequest {
    readonly request: AskWaiter;
    readonly reason: AskReason | null;
    /** What the guest pays, or gets back. */
    readonly amount: number;
}

/** What is to be collected at a table, or given back. */
export interface Brief {
    /** Nobody asks about money. */
    readonly isgeneric: boolean;
    /** More is given back than collected. */
    readonly torefund: boolean;
    readonly amount: number;
    readonly pending: number;
    readonly refund: number;
    /** The part of the refund that was paid online: it goes back there, and not in cash. */
    readonly paypal: number;
    readonly paycash: number;
    readonly paycard: number;
    readonly givechange: number;
    readonly backchange: number;
}

export interface Settled {
    /** What has to be committed. */
    readonly changed: readonly DataObject[];
    /** The ticket whose payment waits for its invoice. */
    readonly invoice: Ticket | null;
    /** The person has taken money for them that is not booked: they were paid or changed meanwhile. */
    readonly missed: readonly Ticket[];
    /** Nothing could be handed on: all of it is asked for again. */
    Undo(): void;
}

/** The open calls from a table, the newest first. Who asks twice for one bill pays it once, in the way asked last. */
export function requestsOf(table: QrCode): readonly ShownRequest[] {
    const open = table.requests.filter(request => request.IsValid && request.IsRecent);
    const billed = new Set<Ticket>();
    return open
        .sort((one, other) => (other.created?.getTime() ?? 0) - (one.created?.getTime() ?? 0))
        .filter(({ reason, ticket }) => {
            if (!isPayment(reason)) return true;
            const isFirst = !billed.has(ticket!);
            billed.add(ticket!);
            return isFirst;
        })
        .map(request => ({ request, reason: request.reason, amount: amountOf(request) }));
}

function amountOf({ reason, ticket, amount }: AskWaiter): number {
    return toCents((isPayment(reason) ? ticket!.price : amount) ?? 0);
}

export function briefOf(shown: readonly ShownRequest[]): Brief {
    const sum = (count: (shown: ShownRequest) => number) => sumCents(shown, count);
    const paid = (method: AskReason) =>
        sum(({ request: { ticket }, reason, amount }) => {
            if (reason === method) return amount;
            return reason === 'REFUND' && ticket?.payment === method ? -amount : 0;
        });
    const given = ({ request: { ticket }, reason }: ShownRequest) => (reason === 'PAYCASH' && ticket?.given) || 0;
    const pending = sum(({ reason, amount }) => (isPayment(reason) ? amount : 0));
    const back = sum(({ reason, amount }) => (reason === 'REFUND' ? amount : 0));
    return {
        isgeneric: shown.every(({ reason }) => !reason),
        torefund: back > pending,
        amount: toCents(Math.abs(pending - back)),
        pending,
        refund: back,
        paypal: sum(({ request: { ticket }, reason, amount }) =>
            reason === 'REFUND' && ticket?.payment === 'PAYPAL' ? amount : 0,
        ),
        paycash: paid('PAYCASH'),
        paycard: paid('PAYCARD'),
        givechange: sum(given),
        backchange: sum(one => Math.max(0, given(one) && given(one) - one.amount)),
    };
}

/** All that the answer to a call may change. */
function partsOf({ request }: ShownRequest): readonly DataObject[] {
    const { ticket } = request;
    return ticket ? [request, ticket, ...(ticket.Children as readonly DataObject[])] : [request];
}

/** Whether what the person has done is still to be booked. Money that was taken is, also when the guest has ended the call. */
function isDue({ request, reason, amount }: ShownRequest): boolean {
    const { ticket } = request;
    const isOpen = isPayment(reason) ? ticket!.IsValid && !ticket!.IsPaid && ticket!.status !== 'PR' : request.IsValid;
    return isOpen && request.reason === reason && amountOf(request) === amount;
}

/** Does what the guests asked for, except where something else is asked by now. */
export function settle(shown: readonly ShownRequest[]): Settled {
    const changed = new Set<DataObject>();
    const before = new Map(shown.flatMap(partsOf).map(part => [part, { ...part.Record }]));
    const missed = shown.filter(one => isPayment(one.reason) && !isDue(one)).map(({ request }) => request.ticket!);
    let invoice: Ticket | null = null;
    for (const one of shown) {
        if (!isDue(one)) continue;
        const { request, reason } = one;
        const { ticket } = request;
        const asked = isPayment(reason) ? ticket!.requests.filter(other => isPayment(other.reason)) : [request];
        if (reason === 'REFUND') refund(ticket!);
        else if (reason) pay(ticket!, reason);
        if (isPayment(reason) && ticket!.pendpay) {
            invoice ??= ticket;
            continue;
        }
        ticket?.DoUpdate();
        if (reason) changed.add(ticket!);
        for (const answered of asked) {
            answered.status = 'DE';
            changed.add(answered);
        }
    }
    const Undo = () => {
        for (const [part, record] of before) part.Data = record;
    };
    return { changed: [...changed], invoice, missed, Undo };
}
