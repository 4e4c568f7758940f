import { ProductFlags, UnitEvents } from '@wire/flags';
import type { TableName } from '@wire/tables';
import { mayAddClient, mayCall } from '../orders/order-limit';
import { HOME, LISTED_BY } from '../store/family';
import { isOrdered } from '../store/new-units';
import type { Row, Store } from '../store/store';
import type { Caller } from './caller';
import { isTooLong } from './share';
import { isOver, isOwn, marks, ticketMay } from './visitor-ticket';
import type { Fields, Proposal } from './writing';

/** Pricing a ticket takes longer the more units it has, and everybody waits meanwhile. */
const MOST_UNITS = 500;
const PARTS = ['TICKETPRODUCT', 'TICKETOPTION', 'TICKETOFFER', 'TICKETEXTRA', 'TICKETINVOICE'];

/** What guests say of a unit that they choose, and of one that they have ordered. */
const CHOSEN = ['AC', 'PP', 'DE'] as const;
const ORDERED = ['PP'] as const;

/** What guests and customers may write: their own orders until they are paid, and calls to the waiter. */
export function visitorMay(caller: Caller, proposal: Proposal, store: Store): Fields | null {
    const { table, before, values, venue } = proposal;
    if (isTooLong(values)) return null;
    // A kitchen cooks for nobody who gave an address that may not exist.
    if (!caller.qrcode && store.get('USER', caller.user)?.status !== 'AC') return null;
    // A guest's device sends its table only to show that somebody sits there.
    if (table === 'QRCODE') return before?.objid === caller.qrcode ? {} : null;
    if (table === 'TICKET') return ticketMay(caller, proposal, store);
    if (table === 'ASKWAITER') return askMay(caller, proposal, store);
    if (table === 'INVOICEBUSINESS') {
        const isOwn = before ? store.makerOf(table, before.objid) === caller.session : mayAddClient(caller);
        return isOwn ? { ...values, place: venue } : null;
    }
    if (!PARTS.includes(table)) return null;
    const ticket = ticketOf(proposal, store);
    if (!ticket || isOver(ticket) || (!before && isFull(ticket, table))) return null;
    if (isOwn(caller, ticket, store)) return staying(proposal, partMay(caller, proposal, ticket, store));
    if (!caller.qrcode || ticket.qrcode !== caller.qrcode) return null;
    if (table === 'TICKETINVOICE') return staying(proposal, values);
    return table === 'TICKETPRODUCT' && before ? marks(UnitEvents, before, values, ORDERED) : null;
}

function isFull(ticket: Row, table: TableName): boolean {
    const lists = LISTED_BY.get(table)!.filter(({ parent }) => parent === 'TICKET');
    return lists.some(({ list }) => (ticket[list] as string[]).length >= MOST_UNITS);
}

/** A part stays on its ticket: on another one, somebody else would pay for it. */
function staying({ table, before }: Proposal, values: Fields | null): Fields | null {
    const [home] = HOME[table]!;
    return before && values ? { ...values, [home]: before[home] as string } : values;
}

/** What a guest's device says of prices and offers is left out: they are worked out here. */
function partMay(caller: Caller, { table, before, values }: Proposal, ticket: Row, store: Store): Fields | null {
    switch (table) {
        case 'TICKETPRODUCT': {
            // What has been ordered stays ordered.
            if (before && isOrdered(store, before.objid)) return marks(UnitEvents, before, values, ORDERED);
            const { price: _p, charge: _c, fixed: _f, market: _m, offer: _o, ...chosen } = values;
            const status = values.status && { status: values.status === 'DE' ? 'DE' : 'AC' };
            const order: Fields = { ...chosen, ...status, ...marks(UnitEvents, before, values, CHOSEN) };
            return isOrderable(caller, order, before, store) ? order : null;
        }
        case 'TICKETOPTION':
            return before || isOrderedBefore(values, store) || !isOffered(values, store) ? null : values;
        case 'TICKETOFFER':
        case 'TICKETEXTRA': {
            if (before) return { status: values.status === 'DE' ? 'DE' : (before.status as string) };
            const { price: _p, charge: _c, fixed: _f, refund: _r, ...applied } = values;
            // An order keeps what its venue has deleted since: nobody may put that on a new one.
            const source =
                table === 'TICKETOFFER' ? store.get('OFFER', values.offer) : store.get('EXTRA', values.extra);
            const isGone = values.status === 'DE' || source?.status === 'DE';
            return { ...applied, status: isGone ? 'DE' : 'AC' };
        }
        default:
            return values;
    }
}

/**
 * What is sold by weight costs nothing without one, and a negative one would pay for the rest. Whether a unit can be had
 * now is decided when it is ordered.
 */
function isOrderable(caller: Caller, order: Fields, before: Row | null, store: Store): boolean {
    const { product: id, weight } = { ...before, ...order };
    const product = store.get('PRODUCT', id as string | null);
    const flags = product?.flags as string | null | undefined;
    if (!product || (ProductFlags.has(flags, 'Weighted') && !(Number(weight) > 0))) return false;
    const isHidden = ProductFlags.has(flags, caller.qrcode ? 'HideApp' : 'HideWeb') || product.isgroup === '1';
    // What staff typed in for one ticket, or type when it is ordered, has no price for a guest.
    const isTyped = product.status === 'OT' || product.generic === '1' || ProductFlags.has(flags, 'MarketPrice');
    return before?.product === id || (!isHidden && !isTyped);
}

/** Whether the unit of an option was ordered before: one that comes along with its options has no charge yet. */
function isOrderedBefore({ product: line }: Fields, store: Store): boolean {
    const unit = store.get('TICKETPRODUCT', line);
    return Boolean(unit?.charge) && isOrdered(store, unit!.objid);
}

/** An option that the product has, and that was not chosen before: some lower the price. */
function isOffered({ product: line, prodopt }: Fields, store: Store): boolean {
    const option = store.get('PRODUCTOPT', prodopt);
    const owner = option?.product ?? store.get('CATEGORY', option?.category as string)?.product;
    if (!option || !owner || owner !== store.get('TICKETPRODUCT', line)?.product) return false;
    return store.find('TICKETOPTION', { product: line, prodopt }).length === 0;
}

function ticketOf({ table, before, values }: Proposal, store: Store): Row | null {
    const row = before ?? values;
    if (table === 'TICKETOPTION')
        return store.get('TICKET', store.get('TICKETPRODUCT', row.product as string)?.ticket as string);
    return store.get('TICKET', row.ticket as string);
}

/** Guests call for themselves. What staff owe somebody, only staff settle. */
function askMay(caller: Caller, { before, values }: Proposal, store: Store): Fields | null {
    if (!caller.qrcode) return null;
    if (before)
        return before.session === caller.session && before.reason !== 'REFUND' ? { status: values.status } : null;
    const reasons = [null, 'PAYCASH', 'PAYCARD'];
    if (!reasons.includes(values.reason ?? null)) return null;
    const ticket = store.get('TICKET', values.ticket);
    if (ticket && ticket.qrcode !== caller.qrcode && !isOwn(caller, ticket, store)) return null;
    // Each request stands for the whole ticket: with two of them staff would ask for its price twice.
    const open = ticket ? store.find('ASKWAITER', { ticket: ticket.objid, status: 'AC' }) : [];
    if (values.status === 'AC' && open.some(({ reason }) => reason && reason !== 'REFUND')) return null;
    return mayCall(caller) ? { ...values, session: caller.session, qrcode: caller.qrcode } : null;
}
