import { TicketFlags } from '@wire/flags';
import type { InvoiceLetter } from '@wire/invoice-numbers';
import { bringsMoney } from '@wire/payments';
import { joinRefunds } from '@wire/refunds';
import { isCalledOff, isClosed } from '@wire/statuses';
import { fromServerTime, toServerTime } from '@wire/time';
import { createHash } from 'node:crypto';
import { localTime } from '../../src/app/modules/model/values/local-time';
import { isSettled, isTaken } from '../merging/payments';
import { keepKnown } from '../merging/rules-ticket';
import { mayOrder, pardonPaid } from '../orders/order-limit';
import { isStaff } from '../rights/caller';
import type { Fields } from '../rights/writing';
import { noteLeft } from '../store/left-orders';
import { GUEST_SERIES } from '../store/numbers';
import type { Row } from '../store/store';
import { BadValue } from '../store/values';
import { fromLocalTime, zoneOf } from '../zone';
import type { Work } from './apply';
import { unchanged } from './records';
import type { Rules } from './rules';

const DAY = 86400_000;

export const ticketRules: Rules = {
    prepare(values, before, change, work) {
        const { store, numbers, caller } = work;
        const place = (before?.place ?? values.place) as string;
        let next = before ? keepKnown(values, before, change, work) : values;
        if ('refunds' in next) next = { ...next, refunds: joinRefunds(before?.refunds, next.refunds) };
        if (!isStaff(caller.roleAt(place))) {
            if (!before && !mayOrder(caller)) throw new BadValue('too many orders');
            next = { ...next, ...guestNumber(next, before, place, work) };
        }
        next = { ...next, ...wholePayment(next, before) };
        if (before && unchanged(before, next)) return next;
        if (before && !isTaken(before) && isTaken({ ...before, ...next } as Row)) pardonPaid(before);
        if (next.invceno && next.invceno !== before?.invceno) warnOfTwice(next, place, work);
        if (!before?.orderno) {
            // One that was taken without a network comes later, perhaps on another day.
            const made = fromServerTime(next.created) ?? new Date();
            next = { ...next, orderno: numbers.order(place, localTime(made, zoneOf(store, place)).slice(0, 10)) };
        }
        if (before && appears(before, next)) store.touchFamily(before.objid);
        if (before && next.qrcode !== undefined && next.qrcode !== before.qrcode) {
            if (before.qrcode) noteLeft(store, before.objid, before.qrcode as string);
            const calls = next.qrcode ? store.find('ASKWAITER', { ticket: before.objid, status: 'AC' }) : [];
            for (const { objid } of calls) store.update('ASKWAITER', objid, { qrcode: next.qrcode });
        }
        return { ...next, tmcommit: toServerTime(Date.now()) };
    },
};

/**
 * Closings count what was paid by its time and its method: without them its money would be in none. What is on an account
 * waits for its money, or nobody would ask for it.
 */
function wholePayment(values: Fields, before: Row | null): Fields {
    const ticket = { ...before, ...values } as Row;
    if (isCalledOff(ticket.status)) return {};
    if (!isSettled(ticket)) {
        const isSeenAsPaid = ticket.account && !TicketFlags.has(ticket.flags as string, 'TicketToPay');
        return isSeenAsPaid ? { status: 'PP', payment: 'PAYACCOUNT' } : {};
    }
    return {
        paidon: (ticket.paidon || before?.paidon || toServerTime(Date.now())) as string,
        payment: [ticket.payment, before?.payment].find(bringsMoney) ?? 'PAYCASH',
    };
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

/** Both sales stand, for their invoices have been handed out: whoever keeps the books has to know. */
function warnOfTwice({ series, invceno }: Fields, place: string, { numbers, store }: Work): void {
    const [, letter, digits] = /^([TRAF])(\d{8})$/.exec(invceno!) ?? [];
    if (!letter || !series) return;
    // A device counts upwards, so that few numbers have to be looked for.
    if (Number(digits) > (numbers.last(place, series)[letter as InvoiceLetter] ?? 0)) return;
    const [other] = store.find('TICKET', { place, series, invceno });
    if (other) console.error(`[SYNC] ${series} ${invceno} stands on two sales: TICKET ${other.objid} has it already`);
}

/** Whether somebody sees the ticket who did not before, and so needs everything that belongs to it. */
function appears(before: Row, values: Fields): boolean {
    if (values.qrcode !== undefined && values.qrcode !== before.qrcode) return true;
    return isClosed(before.status) && before.updated < toServerTime(Date.now() - 6 * DAY);
}

/** Tax records are never changed once they are written. */
export const changeRules: Rules = {
    prepare: (values, before) => (before ? {} : values),
};

export const askRules: Rules = {
    prepare(values, before, _change, { store }) {
        const ticket = store.get('TICKET', values.ticket ?? null);
        if (!ticket) return values;
        // Everybody at the table hears of money that is owed there, also those who have not seen the order that it is for.
        if (!before && values.reason === 'REFUND') {
            store.touch('TICKET', ticket.objid);
            store.touchFamily(ticket.objid);
        }
        // Somebody may have moved the order before this call was heard of.
        return ticket.qrcode ? { ...values, qrcode: ticket.qrcode as string } : values;
    },
};

export const baiRules: Rules = {
    /** A device and the server may both have signed it. */
    same: ({ tckchg = null }, { store }) => (tckchg && store.find('TICKETBAI', { tckchg })[0]) || null,
    meet() {},
    prepare(values, before, _change, { site }) {
        if (before) return {};
        if (!values.xml) return values;
        const month = (issueDay(values.xml) ?? toServerTime(Date.now())).slice(0, 7);
        const name = `${month}-${createHash('sha256').update(values.xml).digest('hex').slice(0, 40)}.xml`;
        site.folder.write('tax', name, values.xml);
        return { ...values, xml: name };
    },
    insert(values, uuid, { store, site, numbers, caller }) {
        const document = store.insert('TICKETBAI', values, { uuid, maker: caller.session });
        const xml = values.xml && site.folder.read('tax', values.xml)?.toString('utf8');
        const change = store.get('TICKETCHANGE', values.tckchg);
        const venue = change && store.venueOf('TICKETCHANGE', change.objid);
        const signer = caller.isHouse ? GUEST_SERIES : (change?.series as string);
        if (venue && values.sign && change.reason !== 'C') numbers.noteSigned(venue, signer, change);
        const issued = xml && issueTime(xml);
        if (!issued || !venue) return document;
        const zone = zoneOf(store, venue);
        // Later documents name this one by the date that is signed in it. One that has it already stays: when the clocks
        // go back, an hour comes twice.
        if (issued !== localTime(fromServerTime(change.created)!, zone))
            store.update('TICKETCHANGE', change.objid, { created: fromLocalTime(issued, zone) });
        return document;
    },
};

/** "2026-12-31" */
function issueDay(xml: string): string | null {
    const [, day, month, year] = /<FechaExpedicionFactura>(\d\d)-(\d\d)-(\d{4})</.exec(xml) ?? [];
    return day ? `${year}-${month}-${day}` : null;
}

/** By the clock of the venue, "2026-12-31 23:59:00". Cancellations name the day alone. */
function issueTime(xml: string): string | null {
    const day = issueDay(xml);
    const [, time] = /<HoraExpedicionFactura>(\d\d:\d\d:\d\d)</.exec(xml) ?? [];
    return day && time ? `${day} ${time}` : null;
}
