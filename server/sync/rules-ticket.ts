import { TicketFlags, UnitEvents } from '@wire/flags';
import type { InvoiceLetter } from '@wire/invoice-numbers';
import { toServerTime } from '@wire/time';
import { createHash } from 'node:crypto';
import { localTime } from '../../src/app/modules/model/local-time';
import { mayOrder } from '../orders/order-limit';
import { isPaidUnit, isSettled, isTaken } from '../orders/payments';
import { isStaff } from '../rights/caller';
import type { Fields } from '../rights/writing';
import { acceptUnit } from '../store/new-units';
import { GUEST_SERIES } from '../store/numbers';
import type { Row, Store } from '../store/store';
import { BadValue } from '../store/values';
import { fromLocalTime, zoneOf } from '../zone';
import type { Work } from './apply';
import { unchanged } from './records';
import type { Rules } from './rules';

const DAY = 86400_000;

export const ticketRules: Rules = {
    prepare(values, before, _change, work) {
        const { store, numbers, caller } = work;
        const place = (before?.place ?? values.place) as string;
        let next: Fields = { ...values, ...keptPayer(values, before), ...keptPayment(values, before, work) };
        if (!isStaff(caller.roleAt(place))) {
            if (!before && !mayOrder(caller)) throw new BadValue('too many orders');
            next = { ...next, ...guestNumber(next, before, place, work) };
        }
        if (before && unchanged(before, next)) return next;
        if (!before?.orderno) {
            const day = localTime(Date.now(), zoneOf(store, place)).slice(0, 10);
            next = { ...next, orderno: numbers.order(place, day) };
        }
        if (before && appears(before, next)) store.touchFamily(before.objid);
        return { ...next, tmcommit: toServerTime(Date.now()) };
    },
};

/** Devices write no payer for one that they had not loaded yet, so only a ticket that is open again loses its payer. */
function keptPayer({ paidby, status, payment }: Fields, before: Row | null): Fields {
    const cleared = status === 'PR' || status === 'AC' || payment === null;
    return before?.paidby && !paidby && !cleared ? { paidby: before.paidby as string } : {};
}

/** Who has not heard of a payment changes nothing of what was paid; other news of the order is welcome. */
function keptPayment({ flags }: Fields, before: Row | null, { payments }: Work): Fields {
    if (!before || !payments.unheard.has(before.objid)) return {};
    const kept = ['status', 'payment', 'paidby', 'paidon', 'given', 'account', 'price', 'refund'];
    const [TicketToPay, TicketPaid] = (['TicketToPay', 'TicketPaid'] as const).map(name =>
        TicketFlags.has(before.flags as string, name),
    );
    return {
        ...Object.fromEntries(kept.map(name => [name, before[name] as string | null])),
        flags: TicketFlags.with(flags, { TicketToPay, TicketPaid }),
    };
}

/** What was paid stays on its ticket, at the price that it was paid with. Nothing that was not comes onto a paid ticket. */
export const lineRules: Rules = {
    prepare(sent, before, { entry, requires }, { store, payments, caller }) {
        if (!before) return sent;
        const goals = [sent.ticket || (before.ticket as string), requires.ticket?.relation._uuid ?? ''];
        const isTakenNow = goals.some(ticket => payments.taken.has(ticket));
        const values = takenOff(sent, before, entry.status, isTakenNow);
        const [known, home] = [before.flags as string | null, store.get('TICKET', before.ticket as string)];
        const isMoved = Boolean(values.ticket) && values.ticket !== before.ticket;
        const goal = isMoved ? store.get('TICKET', values.ticket) : home;
        if (!home || !goal) return values;
        // The sender's sums hold a unit that another device has taken off.
        if (before.status !== 'AC' && entry.status === 'AC') payments.doubtful.add(goal.objid);
        const isPaidFor = (ticket: Row) =>
            payments.taken.has(ticket.objid) || (isSettled(ticket) && !payments.reopened.has(ticket.objid));
        const isOffAnew =
            payments.reopened.has(home.objid) && entry.status === 'DE' && !UnitEvents.has(sent.flags, 'PD');
        if (values.status === 'UN' && (isOffAnew || (!isPaidFor(home) && !isPaidFor(goal)))) {
            // Its money went back when the order was opened again, which one of two devices has not heard of.
            payments.doubtful.add(home.objid);
            return { status: 'DE', flags: UnitEvents.with(values.flags, { UN: false, PD: false, DE: true }) };
        }
        const isPaid = payments.taken.has(goal.objid) || (isTaken(goal) && isPaidUnit(sent.flags, goal));
        const wasPaid = isTaken(home) && isPaidUnit(known, home) && !payments.reopened.has(home.objid);
        if (wasPaid && (isMoved || !isPaid)) {
            if (isMoved) payments.doubtful.add(goal.objid);
            const isOff = entry.status === 'DE';
            const isBack =
                isMoved && ((isOff && UnitEvents.has(sent.flags, 'UN')) || payments.reopened.has(goal.objid));
            if (isBack) forgetSecond(before.objid, goal, store);
            // On an account nothing has been paid yet.
            else if (isMoved && isTakenNow && !isOff && UnitEvents.has(sent.flags, 'PD')) {
                oweTwice(before.objid, { ...values, flags: sent.flags }, store);
            }
            const status = values.status ?? (before.status as string);
            if (status !== before.status) payments.doubtful.add(home.objid);
            const events = { PP: UnitEvents.has(known, 'PP'), PD: UnitEvents.has(known, 'PD') };
            // What the sender has given back was paid on the other ticket: here it is still owed.
            return { status, flags: UnitEvents.with(values.flags, isBack ? { ...events, UN: false } : events) };
        }
        if (isMoved && !isPaid && isTaken(goal)) return { ...values, ticket: home.objid };
        if (isMoved) {
            payments.doubtful.add(home.objid);
            // It went back to its guest before this device, which had put it onto another order, heard of that.
            if (isStaff(caller.roleAt(goal.place as string)) && acceptUnit(store, before.objid)) {
                payments.doubtful.add(goal.objid);
            }
        }
        if (!isPaid && !UnitEvents.has(known, 'PD') && UnitEvents.has(values.flags, 'PD')) {
            // Its order was opened again, of which this device has not heard.
            payments.doubtful.add(goal.objid);
            return { ...values, flags: UnitEvents.with(values.flags, { PD: false }) };
        }
        // One that is being paid stays ready, also for a device that has not heard that it is.
        const isReady = isPaid && UnitEvents.has(known, 'RD');
        const marked = isReady ? { ...values, flags: UnitEvents.with(values.flags, { RD: true }) } : values;
        if (!wasPaid || payments.taken.has(goal.objid)) return marked;
        // The sender may have heard of an earlier payment only, at other prices.
        const { offer, charge } = before as Fields;
        return { ...marked, offer, charge: charge ?? values.charge ?? null };
    },
};

/**
 * What was taken off stays off, and keeps what has happened to it, whatever somebody sends who has not heard of it, or sends
 * once more: its money would be given back a second time, or never.
 */
function takenOff(values: Fields, before: Row, sent: unknown, isTakenNow: boolean): Fields {
    if (before.status !== 'UN' && before.status !== 'DE') return values;
    const isKnown = (flags: unknown) => UnitEvents.has(flags as string, 'UN');
    // Only who knows that it was owed can have given the money back. One that was taken off unpaid may be paid just now.
    const isPaid = sent === 'UN' && !isKnown(before.flags) && isTakenNow;
    const isOwed = before.status === 'UN' ? !(sent === 'DE' && isKnown(values.flags)) : isPaid;
    const status = isOwed ? 'UN' : values.status;
    const all = UnitEvents.all(before.flags as string, values.flags);
    const flags = isOwed ? UnitEvents.with(all, { DE: false }) : all;
    // Guests may write some fields only.
    return values.flags === undefined ? values : { ...values, status, flags };
}

const secondOf = (unit: string, ticket: unknown) => `${unit}-${String(ticket)}`;

/** A unit that was paid on two tickets stays on the first; on the other one it waits for its refund. */
function oweTwice(unit: string, values: Fields, store: Store): void {
    const uuid = secondOf(unit, values.ticket);
    if (store.byUuid('TICKETPRODUCT', uuid)) return;
    const flags = UnitEvents.with(values.flags, { UN: true });
    const { objid: product } = store.insert('TICKETPRODUCT', { ...values, status: 'UN', flags }, { uuid });
    for (const { prodopt } of store.find('TICKETOPTION', { product: unit })) {
        store.insert('TICKETOPTION', { product, prodopt: prodopt as string });
    }
}

/** Who took the money for it on the other ticket has given that back. */
function forgetSecond(unit: string, { objid }: Row, store: Store): void {
    const second = store.byUuid('TICKETPRODUCT', secondOf(unit, objid));
    if (second?.status !== 'UN') return;
    store.update('TICKETPRODUCT', second.objid, {
        status: 'DE',
        flags: UnitEvents.with(second.flags as string, { DE: true }),
    });
}

/** The offers and supplements of a paid ticket are those that it was paid with. */
export const appliedRules: Rules = {
    prepare(values, before, { entry }, { payments }) {
        const ticket = (before?.ticket ?? values.ticket) as string;
        if (payments.unheard.has(ticket)) {
            if (!before) return { ...values, status: 'DE' };
            // A supplement that is taken off too late has to be given back.
            return values.status === 'UN' ? { status: 'UN' } : {};
        }
        return payments.taken.has(ticket) ? { ...values, status: entry.status as string } : values;
    },
};

/** All guests of a venue share one series, so a number that another order may hold already is replaced. */
function guestNumber(values: Fields, before: Row | null, place: string, { numbers }: Work): Fields {
    const { series, invceno } = values;
    // A number stays with its order: a tax record may hold it already.
    if (before?.invceno) return { series: before.series as string, invceno: before.invceno as string };
    if (!invceno) return {};
    const [, letter, digits] = /^([TRF])(\d{8})$/.exec(invceno) ?? [];
    if (!letter || series !== GUEST_SERIES) throw new BadValue('no number of a guest');
    const last = numbers.last(place, series)[letter as InvoiceLetter] ?? 0;
    return Number(digits) === last + 1 ? {} : { invceno: numbers.take(place, series, letter as InvoiceLetter) };
}

/** Whether somebody sees the ticket who did not before, and so needs everything that belongs to it. */
function appears(before: Row, values: Fields): boolean {
    if (values.qrcode !== undefined && values.qrcode !== before.qrcode) return true;
    return ['PD', 'CC', 'DE'].includes(before.status as string) && before.updated < toServerTime(Date.now() - 6 * DAY);
}

/** Tax records are never changed once they are written. */
export const changeRules: Rules = {
    prepare: (values, before) => (before ? {} : values),
};

/** Everybody at the table hears of money that is owed there, also those who have not seen the order that it is for. */
export const askRules: Rules = {
    prepare(values, before, _change, { store }) {
        if (!before && values.reason === 'REFUND' && values.ticket) {
            store.touch('TICKET', values.ticket);
            store.touchFamily(values.ticket);
        }
        return values;
    },
};

export const baiRules: Rules = {
    prepare(values, before, _change, { site }) {
        if (before) return {};
        if (!values.xml) return values;
        const name = `${createHash('sha256').update(values.xml).digest('hex').slice(0, 40)}.xml`;
        site.folder.write('tax', name, values.xml);
        return { ...values, xml: name };
    },
    insert(values, uuid, { store, site, numbers, caller }) {
        const document = store.insert('TICKETBAI', values, { uuid, maker: caller.session });
        const xml = values.xml && site.folder.read('tax', values.xml)?.toString('utf8');
        const change = store.get('TICKETCHANGE', values.tckchg);
        const venue = change && store.venueOf('TICKETCHANGE', change.objid);
        if (venue && values.sign && change.reason !== 'C') numbers.noteSigned(venue, change);
        const issued = xml && venue && issueTime(xml, zoneOf(store, venue));
        // Later documents name this one by the date that is signed in it, not by the time of its arrival.
        if (issued) store.update('TICKETCHANGE', change.objid, { created: issued });
        return document;
    },
};

function issueTime(xml: string, zone: string): string | null {
    const [, day, month, year] = /<FechaExpedicionFactura>(\d\d)-(\d\d)-(\d{4})</.exec(xml) ?? [];
    const [, time] = /<HoraExpedicionFactura>(\d\d:\d\d:\d\d)</.exec(xml) ?? [];
    return day && time ? fromLocalTime(`${year}-${month}-${day} ${time}`, zone) : null;
}
