import { UnitEvents, type UnitEvent } from '@wire/flags';
import { isPaidUnit, isSettled, isTaken, type Payments } from './payments';
import { isStaff } from '../rights/caller';
import type { Fields } from '../rights/writing';
import { acceptUnit } from '../store/new-units';
import type { Row, Store } from '../store/store';
import type { Work } from '../sync/apply';
import type { Rules } from '../sync/rules';

/** What somebody sends of a unit, who may not have heard what others have done with it. */
interface UnitNews {
    readonly unit: Row;
    /** As it was sent, and as it may count when the unit was off already. */
    readonly sent: Fields;
    readonly values: Fields;
    readonly isOff: boolean;
    /** The order on which it stands, and the one on which the sender has it. */
    readonly home: Row;
    readonly goal: Row;
    readonly isMoved: boolean;
    /** The sender has taken the money for it. */
    readonly isTakenNow: boolean;
}

const has = (flags: unknown, event: UnitEvent): boolean => UnitEvents.has(flags as string | null, event);

/** What was paid stays on its ticket, at the price that it was paid with. Nothing that was not comes onto a paid ticket. */
export const unitRules: Rules = {
    prepare(given, unit, { entry, requires }, work) {
        if (!unit) return unpaid(given, work);
        // Guests may write some fields only.
        const sent = { status: unit.status, flags: unit.flags, ...given } as Fields;
        const { store, payments } = work;
        const goals = [sent.ticket || (unit.ticket as string), requires.ticket?.relation._uuid ?? ''];
        const isTakenNow = goals.some(ticket => payments.taken.has(ticket));
        const values = takenOff(sent, unit, entry.status, isTakenNow, payments);
        const isMoved = Boolean(values.ticket) && values.ticket !== unit.ticket;
        const home = store.get('TICKET', unit.ticket as string);
        const goal = isMoved ? store.get('TICKET', values.ticket) : home;
        if (!home || !goal) return values;
        // The sender's sums hold a unit that another device has taken off.
        if (unit.status !== 'AC' && entry.status === 'AC') payments.doubtful.add(goal.objid);
        const news = { unit, sent, values, isOff: entry.status === 'DE', home, goal, isMoved, isTakenNow };
        if (isBackAlready(news, payments)) {
            for (const { objid } of [home, goal]) payments.doubtful.add(objid);
            return { status: 'DE', flags: UnitEvents.with(values.flags, { UN: false, PD: false, DE: true }) };
        }
        // That its guest had asked for the bill looks like an account, which the order may be put on just now.
        const isPaidHome = isTaken(home) && !payments.reopened.has(home.objid) && !payments.first.has(home.objid);
        const wasPaid = isPaidHome && isPaidUnit(unit.flags, home);
        const isPaid = isPaidThere(news, work);
        if (wasPaid && (isMoved || !isPaid)) return keptPaid(news, work);
        if (isMoved) payments.doubtful.add(home.objid);
        if (isMoved && !isPaid && isTaken(goal)) return { ...keptOpen(news, payments), ...placeOf(unit) };
        if (isMoved) acceptMoved(news, work);
        if (!isPaid) return keptOpen(news, payments);
        const marked = { ...values, flags: keptReady(unit, values) };
        if (!wasPaid || payments.taken.has(goal.objid)) return marked;
        const { offer, charge } = placeOf(unit);
        return { ...marked, offer, charge: charge ?? values.charge ?? null };
    },
};

/** Whose money did not count has not been paid for what came onto the order at that time either. */
function unpaid(given: Fields, { payments }: Work): Fields {
    if (!payments.unheard.has(given.ticket!) || !has(given.flags, 'PD')) return given;
    payments.doubtful.add(given.ticket!);
    const isOff = given.status !== 'AC';
    const flags = UnitEvents.with(given.flags, { PP: false, PD: false, UN: false, DE: isOff });
    return { ...given, status: isOff ? 'DE' : 'AC', flags };
}

/**
 * What was taken off stays off, and keeps what has happened to it, whatever somebody sends who has not heard of it, or sends
 * once more: its money would be given back a second time, or never.
 */
function takenOff(values: Fields, before: Row, sent: unknown, isTakenNow: boolean, { unheard }: Payments): Fields {
    if (before.status !== 'UN' && before.status !== 'DE') return values;
    // Only who knows that it was paid, and owed, can have given the money back.
    const isGivenBack = sent === 'DE' && has(values.flags, 'UN') && !unheard.has(before.ticket as string);
    // One that was taken off unpaid may be paid just now, and one that went back with an earlier payment as well.
    const isPaid = isTakenNow && (has(before.flags, 'UN') ? sent === 'AC' && has(values.flags, 'PD') : sent === 'UN');
    const isOwed = before.status === 'UN' ? !isGivenBack : isPaid;
    const status = isOwed ? 'UN' : values.status;
    const all = UnitEvents.all(before.flags as string, values.flags);
    const flags = isOwed ? UnitEvents.with(all, { DE: false }) : all;
    return { ...values, status, flags };
}

/** Its money went back when its order was opened again, which one of two devices has not heard of: nothing is owed. */
function isBackAlready({ values, sent, home, goal }: UnitNews, { taken, reopened, unheard }: Payments): boolean {
    const isPaidFor = (ticket: Row) => taken.has(ticket.objid) || (isSettled(ticket) && !reopened.has(ticket.objid));
    const isOpenAgain = reopened.has(home.objid) && !has(sent.flags, 'PD');
    // The other order has been paid anew without it.
    const isPaidAnew = isPaidFor(goal) && !unheard.has(goal.objid);
    return values.status === 'UN' && (isOpenAgain || (!isPaidFor(home) && !isPaidAnew));
}

/** Whether the order on which the sender has it was paid with it, or put on an account. */
function isPaidThere({ unit, sent, goal, isMoved }: UnitNews, { store, payments }: Work): boolean {
    // When the answer was lost, what was paid twice is owed there already.
    if (isMoved && store.byUuid('TICKETPRODUCT', secondOf(unit, goal.objid))) return false;
    // Who has heard of an earlier payment only knows nothing of what this one was for.
    const isHeard = isTaken(goal) && !payments.unheard.has(goal.objid);
    return payments.taken.has(goal.objid) || (isHeard && isPaidUnit(sent.flags, goal));
}

/** The order on which a unit stands, and what it costs there. */
const placeOf = ({ ticket, offer, charge }: Row) => ({ ticket, offer, charge }) as Fields;

/** One that is paid stays ready, also for a device that has not heard that it is. */
const keptReady = (unit: Row, { flags }: Fields): string =>
    UnitEvents.with(flags, { RD: has(flags, 'RD') || has(unit.flags, 'RD') });

/** It was paid where it stands. The sender has taken it off, put it onto another order, or been paid for it there as well. */
function keptPaid(news: UnitNews, { store, payments }: Work): Fields {
    const { unit, sent, values, isOff, home, goal, isMoved, isTakenNow } = news;
    if (isMoved) payments.doubtful.add(goal.objid);
    const isBack = isMoved && ((isOff && has(sent.flags, 'UN')) || payments.reopened.has(goal.objid));
    // On an account nothing has been paid yet.
    const isPaidTwice = isMoved && isTakenNow && !isOff && has(sent.flags, 'PD');
    if (isBack) forgetSecond(unit, goal, store);
    else if (isPaidTwice) oweTwice(unit, { ...values, flags: sent.flags }, store);
    // What the sender knows of the other ticket does not say that the money for this one was given back.
    const asked = isMoved && unit.status === 'UN' ? 'UN' : values.status;
    const status = asked === 'UN' && !isSettled(home) ? 'DE' : asked;
    if (status !== unit.status) payments.doubtful.add(home.objid);
    const isOwed =
        isSettled(home) && (has(unit.flags, 'UN') || (unit.status === 'AC' && !isBack && has(values.flags, 'UN')));
    const events = { PP: has(unit.flags, 'PP'), PD: has(unit.flags, 'PD'), UN: isOwed, DE: status === 'DE' };
    return { status, flags: UnitEvents.with(keptReady(unit, values), events) };
}

const secondOf = ({ objid }: Row, ticket: unknown) => `${objid}-${String(ticket)}`;

/** A unit that was paid on two tickets stays on the first; on the other one it waits for its refund. */
function oweTwice(unit: Row, values: Fields, store: Store): void {
    const uuid = secondOf(unit, values.ticket);
    if (store.byUuid('TICKETPRODUCT', uuid)) return;
    const flags = UnitEvents.with(values.flags, { UN: true });
    const { objid: product } = store.insert('TICKETPRODUCT', { ...values, status: 'UN', flags }, { uuid });
    for (const { prodopt } of store.find('TICKETOPTION', { product: unit.objid })) {
        store.insert('TICKETOPTION', { product, prodopt: prodopt as string });
    }
}

/** Who took the money for it on the other ticket has given that back. */
function forgetSecond(unit: Row, { objid }: Row, store: Store): void {
    const second = store.byUuid('TICKETPRODUCT', secondOf(unit, objid));
    if (second?.status !== 'UN') return;
    const flags = UnitEvents.with(second.flags as string, { DE: true });
    store.update('TICKETPRODUCT', second.objid, { status: 'DE', flags });
}

function acceptMoved({ unit, goal }: UnitNews, { store, payments, caller }: Work): void {
    // It went back to its guest before this device, which had put it onto another order, heard of that.
    const isAccepted = isStaff(caller.roleAt(goal.place as string)) && acceptUnit(store, unit.objid);
    if (isAccepted) payments.doubtful.add(goal.objid);
}

/** Who has not heard that an order was opened again may send its units as paid ones, or as owed ones. */
function keptOpen({ unit, values, goal }: UnitNews, { doubtful }: Payments): Fields {
    if (has(unit.flags, 'PD') || !has(values.flags, 'PD')) return values;
    doubtful.add(goal.objid);
    const isOff = values.status !== 'AC';
    const flags = UnitEvents.with(values.flags, { PD: false, UN: false, DE: isOff });
    return { ...values, status: isOff ? 'DE' : 'AC', flags };
}
