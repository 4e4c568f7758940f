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
    readonly standsOn: Row;
    readonly sentOn: Row;
    readonly isMoved: boolean;
    /** The sender has taken the money for it. */
    readonly isPaidNow: boolean;
}

const has = (flags: unknown, event: UnitEvent): boolean => UnitEvents.has(flags as string | null, event);

export const unitRules: Rules = {
    prepare(given, unit, { entry, requires }, work) {
        if (!unit) return unpaid(given, work);
        const { store, payments } = work;
        // Guests may write some fields only. Nobody makes another product of it: the log names what is taken off an order.
        const status = ['AC', 'UN', 'DE'].includes(given.status!) ? given.status : unit.status;
        const sent = { flags: unit.flags, ...given, status, product: unit.product } as Fields;
        const orders = [sent.ticket || (unit.ticket as string), requires.ticket?.relation._uuid ?? ''];
        const isPaidNow = orders.some(order => payments.paidNow.has(order));
        const values = takenOff(sent, unit, entry.status, isPaidNow, payments);
        const isMoved = Boolean(values.ticket) && values.ticket !== unit.ticket;
        const standsOn = store.get('TICKET', unit.ticket as string);
        const sentOn = isMoved ? store.get('TICKET', values.ticket) : standsOn;
        if (!standsOn || !sentOn) return values;
        // The sender's sums hold a unit that another device has taken off.
        if (unit.status !== 'AC' && entry.status === 'AC') payments.toAddUp.add(sentOn.objid);
        const news = { unit, sent, values, isOff: entry.status === 'DE', standsOn, sentOn, isMoved, isPaidNow };
        return WRITE[outcomeOf(news, work)](news, work);
    },
};

type Outcome = 'off' | 'staysPaid' | 'paidBefore' | 'staysOpen' | 'paidThere' | 'openThere';

/**
 * What was paid stays on its order, at the price that it was paid with. Nothing that was not comes onto a paid order.
 *
 *     it stands on                                the sender has it on          outcome
 *     an order opened again (its money is back)   any, taken off and owed       off
 *     an order that it was paid with              another one, or unpaid        staysPaid: where it is
 *     an order that it was paid with              the same, paid                paidBefore: keeps its price
 *     an open order                               one that was paid without it  staysOpen: where it is
 *     an open order                               one that was paid with it     paidThere
 *     an open order                               an open order                 openThere
 */
function outcomeOf(news: UnitNews, work: Work): Outcome {
    const { unit, standsOn, sentOn, isMoved } = news;
    const { paidNow, reopened, firstPaid } = work.payments;
    if (isBackAlready(news, work.payments)) return 'off';
    // That its guest had asked for the bill looks like an account, which the order may be put on just now.
    const isStill = !reopened.has(standsOn.objid) && !firstPaid.has(standsOn.objid);
    const wasPaid = isTaken(standsOn) && isStill && isPaidUnit(unit.flags, standsOn);
    const isPaid = isPaidThere(news, work);
    if (wasPaid && (isMoved || !isPaid)) return 'staysPaid';
    if (isPaid) return wasPaid && !paidNow.has(sentOn.objid) ? 'paidBefore' : 'paidThere';
    return isMoved && isTaken(sentOn) ? 'staysOpen' : 'openThere';
}

/** What is stored for each outcome. Orders on which the sender counts wrongly are added up anew. */
const WRITE: Record<Outcome, (news: UnitNews, work: Work) => Fields> = {
    off({ values, standsOn, sentOn }, { payments }) {
        for (const { objid } of [standsOn, sentOn]) payments.toAddUp.add(objid);
        return { status: 'DE', flags: UnitEvents.with(values.flags, { UN: false, PD: false, DE: true }) };
    },
    staysPaid: keptPaid,
    paidBefore({ unit, values }) {
        const { offer, charge } = placeOf(unit);
        return { ...values, flags: keptReady(unit, values), offer, charge: charge ?? values.charge ?? null };
    },
    staysOpen(news, { payments }) {
        payments.toAddUp.add(news.standsOn.objid);
        return { ...keptOpen(news, payments), ...placeOf(news.unit) };
    },
    paidThere(news, work) {
        if (news.isMoved) takeOver(news, work);
        return { ...news.values, flags: keptReady(news.unit, news.values) };
    },
    openThere(news, work) {
        if (news.isMoved) takeOver(news, work);
        return keptOpen(news, work.payments);
    },
};

/** Whose money did not count has not been paid for what came onto the order at that time either. */
function unpaid(given: Fields, { payments }: Work): Fields {
    if (!payments.paidElsewhere.has(given.ticket!) || !has(given.flags, 'PD')) return given;
    payments.toAddUp.add(given.ticket!);
    const isOff = given.status !== 'AC';
    const flags = UnitEvents.with(given.flags, { PP: false, PD: false, UN: false, DE: isOff });
    return { ...given, status: isOff ? 'DE' : 'AC', flags };
}

/**
 * What was taken off stays off, and keeps what has happened to it, whatever somebody sends who has not heard of it, or sends
 * once more: its money would be given back a second time, or never.
 */
function takenOff(values: Fields, before: Row, sent: unknown, isPaidNow: boolean, { paidElsewhere }: Payments): Fields {
    if (before.status !== 'UN' && before.status !== 'DE') return values;
    // Only who knows that it was paid, and owed, can have given the money back.
    const isGivenBack = sent === 'DE' && has(values.flags, 'UN') && !paidElsewhere.has(before.ticket as string);
    // One that was taken off unpaid may be paid just now, and one that went back with an earlier payment as well.
    const isPaid = isPaidNow && (has(before.flags, 'UN') ? sent === 'AC' && has(values.flags, 'PD') : sent === 'UN');
    const isOwed = before.status === 'UN' ? !isGivenBack : isPaid;
    const status = isOwed ? 'UN' : values.status;
    const all = UnitEvents.all(before.flags as string, values.flags);
    const flags = isOwed ? UnitEvents.with(all, { DE: false }) : all;
    return { ...values, status, flags };
}

/** Its money went back when its order was opened again, which one of two devices has not heard of: nothing is owed. */
function isBackAlready(
    { values, sent, standsOn, sentOn }: UnitNews,
    { paidNow, reopened, paidElsewhere }: Payments,
): boolean {
    const isPaidFor = (ticket: Row) => paidNow.has(ticket.objid) || (isSettled(ticket) && !reopened.has(ticket.objid));
    const isOpenAgain = reopened.has(standsOn.objid) && !has(sent.flags, 'PD');
    // The other order has been paid anew without it.
    const isPaidAnew = isPaidFor(sentOn) && !paidElsewhere.has(sentOn.objid);
    return values.status === 'UN' && (isOpenAgain || (!isPaidFor(standsOn) && !isPaidAnew));
}

/** Whether the order on which the sender has it was paid with it, or put on an account. */
function isPaidThere({ unit, sent, sentOn, isMoved }: UnitNews, { store, payments }: Work): boolean {
    // When the answer was lost, what was paid twice is owed there already.
    if (isMoved && store.byUuid('TICKETPRODUCT', secondOf(unit, sentOn.objid))) return false;
    // Who has heard of an earlier payment only knows nothing of what this one was for.
    const isHeard = isTaken(sentOn) && !payments.paidElsewhere.has(sentOn.objid);
    return payments.paidNow.has(sentOn.objid) || (isHeard && isPaidUnit(sent.flags, sentOn));
}

/** The order on which a unit stands, and what it costs there. */
const placeOf = ({ ticket, offer, charge }: Row) => ({ ticket, offer, charge }) as Fields;

/** One that is paid stays ready, also for a device that has not heard that it is. */
const keptReady = (unit: Row, { flags }: Fields): string =>
    UnitEvents.with(flags, { RD: has(flags, 'RD') || has(unit.flags, 'RD') });

/** It was paid where it stands. The sender has taken it off, put it onto another order, or been paid for it there as well. */
function keptPaid(news: UnitNews, { store, payments }: Work): Fields {
    const { unit, sent, values, isOff, standsOn, sentOn, isMoved, isPaidNow } = news;
    if (isMoved) payments.toAddUp.add(sentOn.objid);
    // Money that went back was that of the other order, or of an earlier payment.
    const isOther = isMoved || payments.paidElsewhere.has(standsOn.objid);
    // On an account nothing has been paid yet.
    const isPaidTwice = isMoved && isPaidNow && !isOff && has(sent.flags, 'PD');
    const isOpenAgain = isMoved && !isPaidTwice && payments.reopened.has(sentOn.objid);
    const isBack = isOpenAgain || (isOther && isOff && has(sent.flags, 'UN'));
    // Where somebody else was paid for the other order as well, that money has not gone back.
    if (isBack && !payments.paidElsewhere.has(sentOn.objid)) forgetSecond(unit, sentOn, store);
    if (!isBack && isPaidTwice) oweTwice(unit, { ...values, flags: sent.flags }, store);
    // What the sender knows of the other ticket does not say that the money for this one was given back.
    const asked = isMoved && unit.status === 'UN' ? 'UN' : values.status;
    const status = asked === 'UN' && !isSettled(standsOn) ? 'DE' : asked;
    if (status !== unit.status) payments.toAddUp.add(standsOn.objid);
    const isOwed =
        isSettled(standsOn) && (has(unit.flags, 'UN') || (unit.status === 'AC' && !isBack && has(values.flags, 'UN')));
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

/** The unit leaves the order on which it stands for the one on which its sender has it. */
function takeOver({ unit, standsOn, sentOn }: UnitNews, { store, payments, caller }: Work): void {
    payments.toAddUp.add(standsOn.objid);
    // It went back to its guest before this device, which had put it onto another order, heard of that.
    const isAccepted = isStaff(caller.roleAt(sentOn.place as string)) && acceptUnit(store, unit.objid);
    if (isAccepted) payments.toAddUp.add(sentOn.objid);
}

/** Who has not heard that an order was opened again may send its units as paid ones, or as owed ones. */
function keptOpen({ unit, values, sentOn }: UnitNews, { toAddUp }: Payments): Fields {
    if (has(unit.flags, 'PD') || !has(values.flags, 'PD')) return values;
    toAddUp.add(sentOn.objid);
    const isOff = values.status !== 'AC';
    const flags = UnitEvents.with(values.flags, { PD: false, UN: false, DE: isOff });
    return { ...values, status: isOff ? 'DE' : 'AC', flags };
}
