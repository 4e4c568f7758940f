import { TicketFlags } from '@wire/flags';
import { isStaff, type Caller } from '../rights/caller';
import type { Fields } from '../rights/writing';
import { setAccepted } from '../store/new-units';
import type { Row } from '../store/store';
import type { Work } from '../sync/apply';
import type { Change } from '../sync/records';
import type { Rules } from '../sync/rules';

const IN_BOOKS = ['AC', 'RD', 'PP', 'PD', 'CC', 'DE'];

/** What counts of the news of an order whose sender may not have heard what others have done with it. */
export function keepKnown(values: Fields, before: Row, { entry }: Change, work: Work): Fields {
    const { store, caller, payments } = work;
    const sent = { ...values, ...keptStatus(values, before, caller) };
    let next: Fields = {
        ...keptSlip(sent, before),
        ...keptOrigin(before, caller),
        ...keptPayer(sent, before, caller),
    };
    next = { ...next, ...keptPayment(next, before, work) };
    if (!('payid' in entry) && isPaidAnew(next, before)) next = { ...next, payid: null };
    const isSentOn = before.status === 'PR' && next.status && next.status !== 'PR';
    if (isSentOn && isStaff(caller.roleAt(before.place as string))) {
        // It had gone back to its guest: who still had it, and sends it on, has sold what is on it.
        setAccepted(store, before.objid, true);
        payments.toAddUp.add(before.objid);
    }
    return next;
}

/** Those who prepare an order have heard of it, whatever a device sends that has not heard of that. */
function keptSlip(values: Fields, before: Row): Fields {
    if (!values.flags || !TicketFlags.has(before.flags as string, 'NewTicketPrinted')) return values;
    return { ...values, flags: TicketFlags.with(values.flags, { NewTicketPrinted: true }) };
}

/** What staff have ordered or sold stays in the books, whatever a device calls it: one that is only announced is in none. */
function keptStatus({ status }: Fields, before: Row, caller: Caller): Fields {
    const isCart = ['PA', 'PR'].includes(before.status as string) || !isStaff(caller.roleAt(before.place as string));
    const known = isCart || caller.isHouse ? ['PR', ...IN_BOOKS] : IN_BOOKS;
    return status === undefined || known.includes(status!) ? {} : { status: before.status as string };
}

/** When it was ordered and by whom is told once: with another time it would leave the report of its day. */
function keptOrigin({ status, place, created, session }: Row, caller: Caller): Fields {
    const isCart = status === 'PR' && !isStaff(caller.roleAt(place as string));
    return status === 'PA' || isCart ? {} : { created, session: session as string | null };
}

/**
 * Devices write no payer for one that they had not loaded yet, so only a ticket that is open again loses its payer. Nobody
 * takes money in the name of a colleague.
 */
function keptPayer({ paidby, status, payment }: Fields, before: Row, caller: Caller): Fields {
    const cleared = status === 'PR' || status === 'AC' || payment === null;
    if (!paidby) return before.paidby && !cleared ? { paidby: before.paidby as string } : {};
    if (paidby === before.paidby || caller.isHouse || caller.isOwn(paidby)) return {};
    return { paidby: (before.paidby as string | null) ?? caller.session };
}

/** Older applications write no id for a payment, and that of an earlier one would stand for it. */
const isPaidAnew = (next: Fields, before: Row): boolean =>
    (['paidon', 'account'] as const).some(name => name in next && next[name] !== before[name]);

/** Who has not heard of a payment changes nothing of what was paid; other news of the order is welcome. */
function keptPayment({ flags }: Fields, before: Row, { payments }: Work): Fields {
    if (!payments.paidElsewhere.has(before.objid)) return {};
    const kept = ['status', 'payment', 'payid', 'paidby', 'paidon', 'given', 'account', 'invceac', 'price', 'refund'];
    const [TicketToPay, TicketPaid] = (['TicketToPay', 'TicketPaid'] as const).map(name =>
        TicketFlags.has(before.flags as string, name),
    );
    return {
        ...Object.fromEntries(kept.map(name => [name, before[name] as string | null])),
        flags: TicketFlags.with(flags, { TicketToPay, TicketPaid }),
    };
}

/** The offers and supplements of a paid ticket are those that it was paid with. */
export const appliedRules: Rules = {
    prepare(values, before, { entry }, { payments }) {
        const ticket = (before?.ticket ?? values.ticket) as string;
        if (payments.paidElsewhere.has(ticket) || payments.heardMeanwhile.has(ticket)) {
            if (!before) return { ...values, status: 'DE' };
            // A supplement that is taken off too late has to be given back.
            return values.status === 'UN' ? { status: 'UN' } : {};
        }
        return payments.paidNow.has(ticket) ? { ...values, status: entry.status as string } : values;
    },
};
