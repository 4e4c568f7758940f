import { UnitEvents } from '@wire/flags';
import type { TableName } from '@wire/tables';
import { sumCents } from '../../src/app/modules/model/values/price-parts';
import type { Row, Store } from '../store/store';
import { rowOf, type Change } from '../sync/records';
import { isPaidUnit, isSettled, isTaken, partOf, type Payments } from './payments';

/** What is made for a ticket together with its units. The records of its invoices stay where they were numbered. */
const PARTS: ReadonlySet<TableName> = new Set(['TICKETOFFER', 'TICKETEXTRA', 'TICKETINVOICE'] as const);

/**
 * Two devices may take money for one order, each for other things that were on it there: both were right. What only the second
 * payment covers becomes a paid order of its own, as if its device had parted that off first. What was paid twice waits there
 * for its refund. Answers the changes to apply in place of those that were sent.
 */
export function partPayments(changes: readonly Change[], payments: Payments, store: Store): readonly Change[] {
    return payments.secondPayments.reduce((list, payment) => partOne(list, payment, payments, store), changes);
}

function partOne(changes: readonly Change[], payment: Change, { reopened }: Payments, store: Store): readonly Change[] {
    const ticket = rowOf(payment, store)!;
    const uuid = partOf(ticket, payment.entry);
    // When the answer was lost, what is sent again belongs there as well, whatever became of it since.
    const known = store.byUuid('TICKET', uuid);
    const isCovered = (change: Change) => change.table === 'TICKETPRODUCT' && isOn(change, ticket) && isPaid(change);
    if (!known && !changes.some(change => isCovered(change) && isUnpaid(change, ticket, reopened, store)))
        return changes;

    const relation = { table: 'TICKET', _uuid: uuid } as const;
    const there = (change: Change): Change => ({
        ...change,
        entry: { ...change.entry, ticket: null },
        requires: { ...change.requires, ticket: { intofrom: { to: null, by: 'ticket' }, relation, requires: {} } },
    });
    // What the first payment has bought as well stays with that: the order of the second one has a copy.
    const copyOf = (id: unknown) => `${String(id)}-${uuid}`;
    const isShared = (change: Change) =>
        change.entry.status !== 'DE' && isOn(change, ticket) && rowOf(change, store) !== null;
    const copy = (change: Change): Change => {
        return { ...there(change), objid: null, uuid: copyOf(rowOf(change, store)!.objid), changed: null };
    };
    const offers = changes.filter(change => change.table === 'TICKETOFFER' && isShared(change));
    const ids = offers.map(change => rowOf(change, store)!.objid);
    const taken = new Set(known ? ids.filter(id => store.byUuid('TICKETOFFER', copyOf(id))) : ids);
    /** A unit with the offer that it has on the new order. */
    const withOffer = (change: Change): Change => {
        const offer = (change.entry.offer ?? change.requires.offer?.relation?.objid) as string | null;
        if (!offer || !taken.has(offer)) return change;
        const relation = { table: 'TICKETOFFER', _uuid: copyOf(offer) } as const;
        return {
            ...change,
            entry: { ...change.entry, offer: null },
            requires: { ...change.requires, offer: { intofrom: { to: null, by: 'offer' }, relation, requires: {} } },
        };
    };
    const moved = changes.map(change => {
        if (isCovered(change)) return withOffer(there(change));
        if (!PARTS.has(change.table) || !isOn(change, ticket)) return change;
        const before = rowOf(change, store);
        return before ? change : there(change);
    });
    if (known) return moved;
    const { created, qrcode, place, session, taxrate } = ticket;
    const own = { objid: null, _uuid: uuid, created, qrcode, place, session, taxrate, series: null, invceno: null };
    const entry = { ...payment.entry, ...own };
    const order = { ...payment, objid: null, uuid, entry, changed: null, touched: [], seen: null };
    const extras = changes.filter(change => change.table === 'TICKETEXTRA' && isShared(change));
    const needed = requiredBy(payment, changes);
    const rest = moved.filter(change => !needed.includes(change));
    return [...needed, order, ...offers.map(copy), ...rest, ...extras.map(copy)];
}

/** An invoice over the orders of an account that somebody else had settled already holds only what is left of them. */
export function countInvoices({ secondPayments }: Payments, store: Store): void {
    for (const { entry, requires } of secondPayments) {
        const uuid = requires.invceac?.relation?._uuid;
        const known = store.get('ACCOUNTINVOICE', entry.invceac as string | null);
        const invoice = known ?? (uuid ? store.byUuid('ACCOUNTINVOICE', uuid) : null);
        if (!invoice) continue;
        const sum = sumCents(store.find('TICKET', { invceac: invoice.objid }), ({ price }) => Number(price)).toFixed(2);
        if (sum !== invoice.amount) store.update('ACCOUNTINVOICE', invoice.objid, { amount: sum });
    }
}

/** What a change names that is made by the same request, such as the account that a ticket is put on. */
function requiredBy(payment: Change, changes: readonly Change[]): readonly Change[] {
    const found = new Set([payment]);
    // What is added here is looked at in its turn.
    for (const { requires } of found) {
        const names = Object.values(requires).map(requirement => requirement?.relation?._uuid);
        for (const change of changes) if (change.uuid && names.includes(change.uuid)) found.add(change);
    }
    return changes.filter(change => change !== payment && found.has(change));
}

const isOn = ({ entry, requires }: Change, { objid }: Row): boolean =>
    (entry.ticket ?? requires.ticket?.relation?.objid) === objid;

/** The sender has taken the money for the unit, or put it on an account. */
const isPaid = ({ entry: { flags } }: Change): boolean =>
    (['PP', 'PD'] as const).some(event => UnitEvents.has(flags as string | null, event));

function isUnpaid(change: Change, ticket: Row, reopened: ReadonlySet<string>, store: Store): boolean {
    const unit = rowOf(change, store);
    const home = unit ? store.get('TICKET', unit.ticket as string) : ticket;
    // Who has taken it off since still has the money, which nobody else owes unless somebody else has taken it as well.
    if (change.entry.status === 'UN') return !isSettled(home);
    if (change.entry.status !== 'AC') return false;
    // The money for it went back just before.
    if (home && reopened.has(home.objid)) return true;
    return !unit || (unit.status === 'AC' && !(isTaken(home) && isPaidUnit(unit.flags, home)));
}
