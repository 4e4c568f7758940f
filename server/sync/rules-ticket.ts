import type { InvoiceLetter } from '@wire/invoice-numbers';
import { toServerTime } from '@wire/time';
import { createHash } from 'node:crypto';
import { localTime } from '../../src/app/modules/model/local-time';
import { isPaidUnit, isSettled } from '../orders/merged-tickets';
import { isStaff } from '../rights/caller';
import type { Fields } from '../rights/writing';
import { GUEST_SERIES } from '../store/numbers';
import type { Row, Store } from '../store/store';
import { BadValue } from '../store/values';
import { fromLocalTime, zoneOf } from '../zone';
import type { Work } from './apply';
import { unchanged, type Change } from './records';
import type { Rules } from './rules';

const DAY = 86400_000;
/** Where a unit's flags say that it is ready, and that it was paid. */
const [READY, PAID] = [2, 4];

export const ticketRules: Rules = {
    prepare(values, before, change, work) {
        const { store, numbers, caller } = work;
        const place = (before?.place ?? values.place) as string;
        let next: Fields = { ...values, ...keptPayer(values, before), ...keptPayment(values, before, change) };
        if (!isStaff(caller.roleAt(place))) {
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

/** Whoever says that an order is ready, or sends more of it, may not have heard yet that it was paid. */
function keptPayment({ status, flags }: Fields, before: Row | null, { changed, entry }: Change): Fields {
    if (before?.status !== 'PD' || !changed || entry.payment) return {};
    const isOpened = changed.includes('payment') || changed.includes('paidon');
    if (isOpened || (status !== 'RD' && status !== 'AC')) return {};
    return { status: 'PD', flags: flags && `${flags.slice(0, 3)}01` };
}

/** While a ticket is paid, so are its units, and one that is being paid stays ready, also for devices that have not heard. */
export const lineRules: Rules = {
    prepare(given, before, _change, { store }) {
        const values = before ? { ...given, ...keptTicket(given, before, store) } : given;
        const { flags } = values;
        const known = before?.flags as string | null | undefined;
        if (!flags || !known) return values;
        const isPaid = known[PAID] === '1' && isSettled(store.get('TICKET', before!.ticket as string));
        const isReady = known[READY] === '1' && known[PAID] !== '1' && flags[PAID] === '1';
        const kept = [...flags].map((flag, at) => ((at === PAID && isPaid) || (at === READY && isReady) ? '1' : flag));
        return { ...values, flags: kept.join('') };
    },
};

/** What was taken off a paid ticket, since nobody had paid for it, stays off when a device has not heard of that yet. */
function keptTicket({ ticket, flags }: Fields, before: Row, store: Store): Fields {
    const isMoved = ticket && ticket !== before.ticket && !isPaidUnit(flags) && isSettled(store.get('TICKET', ticket));
    return isMoved ? { ticket: before.ticket as string } : {};
}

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
