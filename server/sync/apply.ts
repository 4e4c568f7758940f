import type { Relation } from '@wire/records';
import { isCalledOff, type AnyStatus } from '@wire/statuses';
import { TABLES } from '@wire/tables';
import SQLite from 'better-sqlite3';
import type { Services } from '../http/answer';
import { keepUpload, type Upload } from '../files';
import { keepIssuers } from '../books/issuers';
import { takeGuestOrders, type GuestOrders } from '../orders/guest-orders';
import { dropLateExtras, lateUnits, mergedTickets } from '../merging/merged-tickets';
import { forgetTold } from '../orders/new-orders';
import { takeUnsigned } from '../orders/owed-documents';
import { Payments } from '../merging/payments';
import { countInvoices, partPayments } from '../merging/second-payments';
import { isStaff, type Caller } from '../rights/caller';
import { isSound } from '../rights/references';
import { hasRoom, mayAskOwner } from '../rights/share';
import { permitted, type Fields, type Proposal } from '../rights/writing';
import { homeOf } from '../store/family';
import { markMerged } from '../store/guest-orders';
import { addRefused } from '../store/refused-orders';
import type { Row, Store } from '../store/store';
import { BadValue, NoRight } from '../store/values';
import { Overtaken } from '../merging/overtaken';
import { keepOwing } from '../merging/owing-accounts';
import { followProducts, leaveGroups } from '../merging/product-heirs';
import { idOf, readChange, recordOf, rowOf, unchanged, valuesOf, type Change } from './records';
import { refusalOf } from './refusal';
import { rulesOf } from './rules';

/** What became of a change: the row goes back to its sender, who waits for it. */
export interface Echo {
    readonly change: Change;
    readonly objid: string;
    /** The row as it was. */
    readonly before: Row | null;
    readonly inserted: boolean;
}

export interface Applied {
    readonly echoes: Echo[];
    /** The changes that did not count. */
    readonly refused: Relation[];
    /** The owner has to decide about the orders among them. */
    undecided: boolean;
    /** The tickets of guests that have to be priced. */
    orders: GuestOrders;
    /** The tickets of staff that have to be added up anew. */
    merged: readonly string[];
    /** The venues where documents can be signed that are missing. */
    unsigned: ReadonlySet<string>;
    /** What is left to do once everything is stored, such as sending mails. */
    readonly after: (() => Promise<void> | void)[];
}

/** What the rules of a table work with. */
export interface Work extends Services {
    readonly caller: Caller;
    readonly payments: Payments;
    readonly overtaken: Overtaken;
    readonly after: (() => Promise<void> | void)[];
}

/**
 * Applies the changes of one request in their order and in one transaction. One that may not count is left out and
 * named: refusing the whole request would make the device send the same list again for ever. The sender has heard of what
 * happened until `since`.
 */
export function applyChanges(
    records: readonly unknown[],
    caller: Caller,
    services: Services,
    since = Infinity,
): Applied {
    const applied: Applied = {
        echoes: [],
        refused: [],
        undecided: false,
        orders: new Map(),
        merged: [],
        unsigned: new Set(),
        after: [],
    };
    if (records.length === 0) return applied;
    const sent = records.map(readChange).filter(change => change !== null);
    if (sent.length < records.length) console.warn('[SYNC] left out an entry that is no change');
    services.store.write(() => {
        for (const change of sent) makeRoomAgain(change, caller, services.store);
        const changes = partPayments(sent, new Payments(sent, caller, services.store, since), services.store);
        const payments = new Payments(changes, caller, services.store, since);
        const overtaken = new Overtaken(changes, services.store, since);
        const work: Work = { ...services, caller, payments, overtaken, after: applied.after };
        const barred = new Set<string>();
        const refused: Change[] = [];
        for (const change of changes) {
            const before = rowOf(change, services.store);
            const outcome = attempt(change, before, work);
            const { objid, accepted, inserted } = outcome;
            if (!accepted) refused.push(change);
            if (outcome.barred) barred.add(outcome.barred);
            if (objid) applied.echoes.push({ change, objid, before, inserted });
        }
        countInvoices(payments, services.store);
        // An order that was parted off for its payment has no invoice yet.
        const parted = changes.filter(change => change.table === 'TICKET' && !sent.includes(change));
        for (const { change, objid } of applied.echoes) if (parted.includes(change)) payments.toAddUp.add(objid);
        const changed = applied.echoes.map(({ change, ...rest }) => ({
            table: change.table,
            sent: change.entry,
            ...rest,
        }));
        // Devices send these to say that somebody is there, which the others read from the session.
        if (changed.some(({ table }) => table === 'STAFF' || table === 'QRCODE')) {
            services.store.touch('SESSION', caller.session);
        }
        leaveGroups(changed, services.store);
        followProducts(changed, services.store);
        keepOwing(changed, services.store);
        keepIssuers(changed, services.store);
        dropLateExtras(changed, payments, services.store);
        forgetTold(applied, work, since);
        applied.orders = takeGuestOrders(changed, caller, services.store);
        // Orders of guests are worked out in any case, but what staff have put onto them is not parted off by that.
        const needsSum = (id: string) =>
            !applied.orders.has(id) || lateUnits(services.store.get('TICKET', id), services.store).length > 0;
        applied.merged = mergedTickets(changed, payments, services.store).filter(needsSum);
        // An order that the house makes of what nobody has paid has no invoice yet.
        const made = changed.filter(({ table, inserted }) => table === 'TICKET' && inserted).map(({ objid }) => objid);
        for (const id of caller.isHouse ? made : applied.merged) markMerged(services.store, id);
        // What guests owe is entered once it has been worked out.
        const settled = changed.filter(
            ({ table, objid }) => !applied.orders.has(services.store.ticketOf(table, objid)!),
        );
        services.books.keep(settled, caller.author);
        applied.unsigned = takeUnsigned(changed, services.store);
        applied.after.push(() => services.taxOffice.submitNew(changed));
        applied.refused.push(...refused.map(relationOf));
        // Money was taken for these orders: the owner decides what becomes of what former staff have sold.
        const former = [...barred].filter(venue => caller.former().roleAt(venue) === 'waiter');
        const isSale = ({ table, objid, entry }: Change) =>
            table === 'TICKET' && !(objid && isCalledOff(entry.status as AnyStatus));
        const order = refused.find(isSale);
        for (const venue of order ? former : []) {
            const id = (order!.uuid ?? order!.objid)!;
            const records = JSON.stringify(refused.map(recordOf));
            if (!mayAskOwner(caller, records.length)) continue;
            applied.undecided = true;
            addRefused(services.store, venue, { id, session: Number(caller.session), records });
            // The owner may have the venue open for days: by this the page hears of it.
            for (const { objid } of services.store.find('STAFF', { place: venue, user: caller.user })) {
                services.store.touch('STAFF', objid);
            }
        }
    });
    return applied;
}

/**
 * A device has room made for an order before it sends it. Where a backup has replaced that database since, the order
 * comes all the same, and perhaps after its units.
 */
function makeRoomAgain(change: Change, caller: Caller, store: Store): void {
    const { table, objid, changed, entry, requires } = change;
    if (table !== 'TICKET' || changed || !objid || !store.wasGiven(objid) || rowOf(change, store)) return;
    const place = idOf(entry.place ?? requires.place?.relation?.objid);
    if (!place || !isStaff(caller.roleAt(place))) return;
    store.insert(table, { status: 'PA', place, session: caller.session }, { objid, maker: caller.session });
}

function relationOf({ table, objid, uuid }: Change): Relation {
    return objid ? { table, objid } : { table, _uuid: uuid! };
}

interface Outcome {
    readonly objid: string | null;
    readonly accepted: boolean;
    readonly inserted: boolean;
    /** The venue in which the sender had no right to it. */
    readonly barred?: string | null;
}

function attempt(change: Change, before: Row | null, work: Work): Outcome {
    try {
        return work.store.attempt(() => apply(change, before, work));
    } catch (error) {
        // A disk that can't be written or a broken database ends the whole request; a bad record ends only itself.
        const isBroken = error instanceof SQLite.SqliteError && !error.code.startsWith('SQLITE_CONSTRAINT');
        if (isBroken || (error as NodeJS.ErrnoException).syscall) throw error;
        const barred = error instanceof NoRight ? error.venue : null;
        const refusal = refusalOf(change, before, work.caller, work.store, barred);
        if (error instanceof BadValue) console.warn(`[SYNC] refused ${refusal}: ${error.message}`);
        else console.error(`[SYNC] refused ${refusal}`, error);
        return { objid: before?.objid ?? null, accepted: false, inserted: false, barred };
    }
}

function apply(change: Change, found: Row | null, work: Work): Outcome {
    const { table, uuid, objid } = change;
    const { store, site, caller } = work;
    if (TABLES[table].serverOnly) return { objid: found?.objid ?? null, accepted: true, inserted: false };
    if (!found && objid) throw new BadValue('no such row');
    const rules = rulesOf(table);
    const uploads: Upload[] = [];
    const wanted = keepHome(found, valuesOf(change, found, store, uploads));
    const before = found ?? rules.same?.(wanted, work) ?? null;

    if (before && !found) {
        const venue = store.venueFor(table, wanted);
        if (!permitted(caller, { table, before: null, values: wanted, venue }, store)) {
            throw new NoRight('not allowed to add it', venue);
        }
        if (uuid) store.alias(table, uuid, before.objid);
        if (rules.meet) {
            rules.meet(before, work);
            return same(before);
        }
    }
    // A file comes beside the values of its row, which can be the same as before.
    if (before && unchanged(before, wanted) && !change.entry.b64) return same(before);

    const venue = before ? store.venueOf(table, before.objid) : store.venueFor(table, wanted);
    const proposal: Proposal = { table, before, values: wanted, venue };
    const allowed = permitted(caller, proposal, store);
    if (!allowed) throw new NoRight(before ? 'not allowed to change it' : 'not allowed to add it', venue);
    if (!isSound({ ...proposal, values: allowed }, caller, store)) throw new BadValue('names rows of others');
    const files = uploads.map(({ content }) => content.length);
    if (typeof change.entry.b64 === 'string') files.push(change.entry.b64.length);
    if (!hasRoom(caller, before, allowed, files)) throw new BadValue('too much from one sender');
    for (const upload of uploads) keepUpload(site.folder, upload);

    const values = rules.prepare(keepFinal(before, allowed), before, change, work);
    if (before) {
        if (!unchanged(before, values)) store.update(table, before.objid, values);
        // Who starts anew puts what was sent on top of older rows, and has to hear that it did not count.
        else store.touch(table, before.objid);
        return same(before);
    }
    const row = rules.insert?.(values, uuid, work) ?? store.insert(table, values, { uuid, maker: caller.session });
    return { objid: row.objid, accepted: true, inserted: true };
}

const same = ({ objid }: Row): Outcome => ({ objid, accepted: true, inserted: false });

/** Without what leads to its venue, a row would be gone for everybody there, and out of its books. */
function keepHome(before: Row | null, values: Fields): Fields {
    const by = before && homeOf(before.table, before);
    if (!by || homeOf(before.table, { ...before, ...values })) return values;
    return { ...values, [by]: before[by] as string };
}

/** A deleted row stays deleted, whatever a device that missed it sends; some tables are brought back on purpose. */
function keepFinal(before: Row | null, values: Fields): Fields {
    if (before?.status !== 'DE' || TABLES[before.table].revives) return values;
    return { ...values, status: 'DE' };
}
