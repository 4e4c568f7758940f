import { fromServerTime, toServerTime } from '@wire/time';
import { HOME } from '../store/family';
import type { Row, Store } from '../store/store';
import type { Caller } from './caller';
import type { Fields, Proposal } from './writing';

const CLOSED = ['PD', 'CC', 'DE'];
const COMPOSING = ['PA', 'PR'];
/** Every device of the venue gets what a guest writes. */
const LONGEST = 2000;
/** Pricing a ticket takes longer the more units it has, and everybody waits meanwhile. */
const MOST_UNITS = 500;
const HOUR = 3600_000;
const PARTS = ['TICKETPRODUCT', 'TICKETOPTION', 'TICKETOFFER', 'TICKETEXTRA', 'TICKETINVOICE'];

/** What guests and customers may write: their own orders until they are paid, and calls to the waiter. */
export function visitorMay(caller: Caller, proposal: Proposal, store: Store): Fields | null {
    const { table, before, values, venue } = proposal;
    if (Object.values(values).some(text => (text?.length ?? 0) > LONGEST)) return null;
    // A guest's device sends its table only to show that somebody sits there.
    if (table === 'QRCODE') return before?.objid === caller.qrcode ? {} : null;
    if (table === 'TICKET') return ticketMay(caller, proposal, store);
    if (table === 'ASKWAITER') return askMay(caller, proposal, store);
    if (table === 'INVOICEBUSINESS') {
        return !before || store.makerOf(table, before.objid) === caller.session ? { ...values, place: venue } : null;
    }
    if (!PARTS.includes(table)) return null;
    const ticket = ticketOf(proposal, store);
    if (!ticket || CLOSED.includes(ticket.status as string)) return null;
    if (isOwn(caller, ticket, store)) return staying(proposal, partMay(caller, proposal, ticket, store));
    if (!caller.qrcode || ticket.qrcode !== caller.qrcode) return null;
    if (table === 'TICKETINVOICE') return staying(proposal, values);
    return table === 'TICKETPRODUCT' && before ? withoutPaid(before, { flags: values.flags }, 4) : null;
}

/** A part stays on its ticket: on another one, somebody else would pay for it. */
function staying({ table, before }: Proposal, values: Fields | null): Fields | null {
    const [home] = HOME[table]!;
    return before && values ? { ...values, [home]: before[home] as string } : values;
}

/** What a guest's device says of prices is left out: they are worked out here. */
function partMay(caller: Caller, { table, before, values }: Proposal, ticket: Row, store: Store): Fields | null {
    switch (table) {
        case 'TICKETPRODUCT': {
            const { price: _p, charge: _c, fixed: _f, market: _m, ...order } = withoutPaid(before, values, 4);
            // What has been ordered stays ordered.
            if (before && !COMPOSING.includes(ticket.status as string)) return { flags: order.flags };
            if (!before && (ticket.products as string[]).length >= MOST_UNITS) return null;
            if (!isOrderable(caller, order, before, store)) return null;
            const isForeign = order.offer && store.ticketOf('TICKETOFFER', order.offer) !== ticket.objid;
            return isForeign ? { ...order, offer: null } : order;
        }
        case 'TICKETOPTION':
            return before || !isOffered(values, store) ? null : values;
        case 'TICKETOFFER':
        case 'TICKETEXTRA': {
            const { price: _p, charge: _c, fixed: _f, refund: _r, ...applied } = values;
            return { ...applied, status: values.status === 'DE' ? 'DE' : ((before?.status as string) ?? 'AC') };
        }
        default:
            return values;
    }
}

/** What is sold by weight costs nothing without one, and a negative one would pay for the rest. */
function isOrderable(caller: Caller, order: Fields, before: Row | null, store: Store): boolean {
    const { product: id, weight } = { ...before, ...order };
    const product = store.get('PRODUCT', id as string | null);
    const flags = (product?.flags as string | null) ?? '';
    if (!product || (flags[4] === '1' && !(Number(weight) > 0))) return false;
    const isHidden = flags[caller.qrcode ? 0 : 2] === '1' || product.isgroup === '1';
    return before?.product === id || (!isHidden && isOnMenu(product));
}

/** Devices may show the menu of a moment ago, but not older prices, nor what staff typed in for one ticket. */
function isOnMenu({ status, updated }: Row): boolean {
    return status !== 'OT' && (status !== 'DE' || updated > toServerTime(Date.now() - HOUR));
}

/** An option that the product has, and that was not chosen before: some lower the price. */
function isOffered({ product: line, prodopt }: Fields, store: Store): boolean {
    const option = store.get('PRODUCTOPT', prodopt);
    const owner = option?.product ?? store.get('CATEGORY', option?.category as string)?.product;
    if (!option || !isOnMenu(option) || !owner || owner !== store.get('TICKETPRODUCT', line)?.product) return false;
    return store.find('TICKETOPTION', { product: line, prodopt }).length === 0;
}

function ticketOf({ table, before, values }: Proposal, store: Store): Row | null {
    const row = before ?? values;
    if (table === 'TICKETOPTION')
        return store.get('TICKET', store.get('TICKETPRODUCT', row.product as string)?.ticket as string);
    return store.get('TICKET', row.ticket as string);
}

export function isOwn(caller: Caller, ticket: Row, store: Store): boolean {
    if (ticket.session === caller.session) return true;
    return caller.user !== null && store.get('SESSION', ticket.session as string)?.user === caller.user;
}

function ticketMay(caller: Caller, { before, values, venue }: Proposal, store: Store): Fields | null {
    if (before && CLOSED.includes(before.status as string)) return null;
    const own = !before || isOwn(caller, before, store);
    if (!own && (!caller.qrcode || before?.qrcode !== caller.qrcode)) return null;
    const paying = {
        status: nextStatus(before, values.status, own),
        payment: values.payment,
        paidby: values.paidby ? caller.session : null,
        given: values.given,
        flags: withoutPaid(before, values, 4).flags,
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
function nextStatus(before: Row | null, wanted: string | null, own: boolean): string | null {
    const now = (before?.status as string | null) ?? 'PA';
    const composing = COMPOSING.includes(now);
    if (composing && !own && wanted !== 'PP') return now;
    if (['PR', 'CC', 'DE'].includes(wanted!)) return composing ? wanted : now;
    if (wanted === 'PP' || wanted === 'AC') return wanted;
    return wanted === 'RD' && now === 'PP' ? 'RD' : now === 'PA' ? 'PR' : now;
}

/** Keeps the mark at one place of a flag text as it was: it says that the money has come. */
function withoutPaid(before: Row | null, values: Fields, at: number): Fields {
    if (!values.flags) return values;
    const was = (before?.flags as string | null)?.[at] ?? '0';
    return { ...values, flags: values.flags.slice(0, at) + was + values.flags.slice(at + 1) };
}

function askMay(caller: Caller, { before, values }: Proposal, store: Store): Fields | null {
    if (!caller.qrcode) return null;
    if (before) return before.qrcode === caller.qrcode ? { status: values.status } : null;
    const reasons = [null, 'PAYCASH', 'PAYCARD'];
    if (!reasons.includes(values.reason ?? null)) return null;
    const ticket = store.get('TICKET', values.ticket);
    if (ticket && ticket.qrcode !== caller.qrcode && !isOwn(caller, ticket, store)) return null;
    return { ...values, session: caller.session, qrcode: caller.qrcode };
}
