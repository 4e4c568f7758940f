import { TicketFlags, type FlagText } from '@wire/flags';
import { isClosed } from '@wire/statuses';
import { fromServerTime } from '@wire/time';
import { optionOf } from '../option';
import { isTaken } from '../merging/payments';
import type { Row, Store } from '../store/store';
import type { Caller } from './caller';
import type { Fields, Proposal } from './writing';

const HOUR = 3600_000;

export const isOver = (ticket: Row): boolean => isClosed(ticket.status) || isTaken(ticket);

export function isOwn(caller: Caller, ticket: Row, store: Store): boolean {
    if (ticket.session === caller.session) return true;
    return caller.user !== null && store.get('SESSION', ticket.session as string)?.user === caller.user;
}

/** What guests and customers may write on tickets: their own orders, and for all of their table that they want to pay. */
export function ticketMay(caller: Caller, { before, values, venue }: Proposal, store: Store): Fields | null {
    const own = !before || isOwn(caller, before, store);
    // Who has paid still hears that the order is ready, and says so.
    if (before && isOver(before)) {
        const isSame = values.status === undefined || values.status === before.status;
        return own && isSame ? marks(TicketFlags, before, values, ['TicketReadyNotified']) : null;
    }
    if (!own && (!caller.qrcode || before?.qrcode !== caller.qrcode)) return null;
    const paying = {
        status: nextStatus(before, values.status, own, optionOf(store, venue!, 'optionPrePayment') === '1'),
        // What is paid online, the server alone says.
        payment: ['PAYCASH', 'PAYCARD'].includes(values.payment!) ? values.payment : null,
        paidby: values.paidby ? caller.session : null,
        given: values.given,
        ...marks(TicketFlags, before, values, own ? ['TicketReadyNotified', 'TicketToPay'] : ['TicketToPay']),
    };
    if (!own) return paying;
    const { created, comments, series, invceno } = values;
    // An order that a device sends late keeps its time, but none goes into the books of other days.
    const isRecent = Math.abs(Date.now() - (fromServerTime(created)?.getTime() ?? 0)) < 24 * HOUR;
    const order = { ...(isRecent && { created }), comments, series, invceno, place: venue };
    // Staff may have moved the ticket to another table since.
    const qrcode = before && before.status !== 'PA' ? (before.qrcode as string | null) : caller.qrcode;
    return { ...order, ...paying, session: (before?.session as string) ?? caller.session, qrcode };
}

/** Guests compose, order and ask for the bill. What has begun in the kitchen or is paid, only staff may tell. */
function nextStatus(before: Row | null, wanted: string | null, own: boolean, isPrepay: boolean): string | null {
    const now = before?.status ?? 'PA';
    if (now === 'PA' || now === 'PR') {
        if (!own) return now;
        if (wanted === 'AC') return isPrepay ? 'PR' : 'AC';
        return ['PP', 'CC', 'DE'].includes(wanted!) ? wanted : 'PR';
    }
    if (wanted === 'PP') return wanted;
    if (now !== 'PP') return now;
    // The guest pays in another way or not yet: the order is what it was before.
    const isUnpaidOrder = own && isPrepay && !TicketFlags.has(before!.flags as string | null, 'NewTicketPrinted');
    if (isUnpaidOrder) return 'PR';
    return wanted === 'RD' ? 'RD' : 'AC';
}

/** The flags as they stand, but for those that the sender may set. */
export function marks<Name extends string>(
    kind: FlagText<Name>,
    before: Row | null,
    { flags }: Fields,
    names: readonly Name[],
): { flags?: string } {
    if (!flags) return {};
    const wanted = Object.fromEntries(names.map(name => [name, kind.has(flags, name)])) as Record<Name, boolean>;
    return { flags: kind.with(before?.flags as string | null, wanted) };
}
