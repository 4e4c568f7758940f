/*
 * Keeps a bounded history of ticket changes under one storage key and turns a period of it into a
 * table. Add copies the ticket into a flat entry, compares it with the latest entry of the same
 * series and number, and stores the list only if something changed. Add and Report share one
 * array, loaded on first use, so a report also sees entries whose write is still under way.
 */
import { isCalledOff, type TicketStatus } from '@wire/statuses';
import { fromServerTime, toServerTime } from '@wire/time';
import { sharedTime } from '../model/values/shared-clock';
import { statusAction } from '../model/orders/status-action';
import type { KeyValues } from './key-values';

interface Reference {
    readonly objid: string | null;
}

/** What the log reads of a ticket. */
export interface LoggedTicket {
    readonly _uuid: string | null;
    readonly series: string | null;
    readonly invceno: string | null;
    readonly status: TicketStatus | null;
    readonly price: number | null;
    readonly refund: number | null;
    readonly payment: string | null;
    readonly paidby: Reference | null;
    readonly paidon: Date | null;
    readonly account: Reference | null;
    readonly transaction: Reference | null;
    readonly session: Reference | null;
}

export interface ActionEntry {
    date: string;
    action: string;
    _uuid: string | null;
    series: string | null;
    invceno: string | null;
    status: TicketStatus | null;
    price: number | null;
    refund: number | null;
    payment: string | null;
    paidby: string | null;
    paidon: string | null;
    account: string | null;
    /**
     * Holds the objid of the ticket's transaction.
     */
    paypal: string | null;
    session: string | null;
    hshchk: true;
}

export interface ActionsReport {
    header: string[];
    reglog: (string | number)[][];
}

const KEPT_ENTRIES = 1000;
const HEADER = [
    'action',
    'date',
    'series',
    'invceno',
    'status',
    'price',
    'refund',
    'payment',
    'paypal',
    'account',
    'session',
    'paidby',
    'paidon',
] as const;

type TicketState = Pick<ActionEntry, 'status' | 'price' | 'payment'>;

/** What happened to a ticket since its previous entry. No payment method may be null or the empty text. */
export function ticketAction(previous: TicketState | undefined, ticket: TicketState): string {
    const { status, price, payment } = ticket;
    if (!previous) return isCalledOff(status) ? 'CANCELLED' : status === 'PD' ? 'COMPLETED' : 'CREATED';
    // A status change for which statusAction gives no name falls through to the comparisons of
    // price and payment.
    const moved = status !== previous.status && statusAction(previous.status, ticket);
    if (moved) return moved;
    if (price !== previous.price) return payment ? 'RETURN' : 'MODIFIED';
    // The new method itself becomes the action: PAYCASH followed by PAYCARD logs PAYCARD. A method
    // that merely disappears counts as no change.
    if (payment && payment !== previous.payment) return payment;
    return 'NOCHANGES';
}

/** What this device did to the tickets of one venue, oldest first. */
export class ActionsLog {
    /**
     * Holds the promise rather than the list, so that calls made during the first read share it
     * and end up with the same array.
     */
    private _entries: Promise<ActionEntry[]> | null = null;

    constructor(
        private readonly _values: KeyValues,
        private readonly _key: string,
    ) {}

    async Add(ticket: LoggedTicket): Promise<void> {
        // The ticket may change while the log is being read.
        const entry = this._entry(ticket);
        const entries = await this._load();
        // Searches from the end, since the list runs from oldest to newest. Nothing is awaited
        // from here to the push, so of two overlapping calls the second compares with the entry of
        // the first.
        const previous = entries.findLast(
            ({ series, invceno }) => series === entry.series && invceno === entry.invceno,
        );
        entry.action = ticketAction(previous, entry);
        if (entry.action === 'NOCHANGES') return;
        entries.push(entry);
        // Trims in place because the shared promise holds this very array: at 1001 entries the
        // first one goes.
        if (entries.length > KEPT_ENTRIES) entries.splice(0, entries.length - KEPT_ENTRIES);
        // The list becomes text during this call, so later pushes cannot alter what is written. A
        // refused write yields false instead of an error, and the next one carries the whole list
        // again.
        void this._values._SetStorage(this._key, entries);
    }

    async Report(first: Date, last: Date): Promise<ActionsReport> {
        const within = (await this._load()).filter(({ date }) => {
            const time = fromServerTime(date);
            // Both ends are included, and an entry whose date cannot be read is left out.
            return time !== null && time >= first && time <= last;
        });
        // HEADER sets the order of the cells too. Null becomes an empty text, while a price or
        // refund of 0 stays 0.
        return { header: [...HEADER], reglog: within.map(entry => HEADER.map(name => entry[name] ?? '')) };
    }

    private _load(): Promise<ActionEntry[]> {
        return (this._entries ??= this._values._GetStorage<ActionEntry[]>(this._key).then(entries => entries ?? []));
    }

    /**
     * Reads the ticket without awaiting anything, and leaves the action empty until Add has found
     * the previous entry.
     */
    private _entry(ticket: LoggedTicket): ActionEntry {
        return {
            date: toServerTime(sharedTime()),
            action: '',
            _uuid: ticket._uuid,
            series: ticket.series,
            invceno: ticket.invceno,
            status: ticket.status,
            price: ticket.price,
            refund: ticket.refund,
            payment: ticket.payment,
            paidby: ticket.paidby?.objid ?? null,
            paidon: ticket.paidon ? toServerTime(ticket.paidon) : null,
            account: ticket.account?.objid ?? null,
            paypal: ticket.transaction?.objid ?? null,
            session: ticket.session?.objid ?? null,
            hshchk: true,
        };
    }
}
