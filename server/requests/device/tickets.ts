import { ErrorCode } from '@wire/errors';
import { INVOICE_LETTERS, invoiceNumber } from '@wire/invoice-numbers';
import { localTime } from '../../../src/app/modules/model/values/local-time';
import { Refusal, type Handler, type PlaceCall } from '../../http/answer';
import { takesDeliveries } from '../../option';
import { lastRecord } from '../../orders/last-record';
import { mayOrder } from '../../orders/order-limit';
import { mayLeave, ROW } from '../../rights/share';
import { isStaff } from '../../rights/caller';
import { GUEST_SERIES } from '../../store/numbers';
import { zoneOf } from '../../zone';

function seriesOf({ query, role }: PlaceCall): string {
    if (!isStaff(role)) return GUEST_SERIES;
    if (!/^\w{1,32}$/.test(query.serial ?? '')) throw new Refusal(ErrorCode.InvalidParameters);
    return `S${query.serial}`;
}

/** Staff get the last numbers of their device and count on from them; others get the next number ready to use. */
export const getTicket: Handler<PlaceCall> = call => {
    const series = seriesOf(call);
    const last = call.numbers.last(call.place, series);
    const ready = INVOICE_LETTERS.map(letter => [letter, invoiceNumber(letter, (last[letter] ?? 0) + 1)]);
    const counters = isStaff(call.role) ? last : Object.fromEntries(ready);
    return { last: { ...counters, last: lastRecord(call, series) } };
};

export const previousTicket: Handler<PlaceCall> = call => ({ ticket: lastRecord(call, seriesOf(call)) });

/**
 * Reserves a ticket. It stays hidden until its first commit. Staff number their tickets themselves, for they must be
 * able to go on without a network, and a number that has been signed cannot change.
 */
export const newTicket: Handler<PlaceCall> = ({ query, caller, place, role, store, numbers }) => {
    const isClosed = role === 'customer' && !takesDeliveries(store, place);
    if (isClosed || !mayLeave(caller, ROW) || (!isStaff(role) && !mayOrder(caller))) {
        throw new Refusal(ErrorCode.NotAuthorized);
    }
    return store.write(() => {
        const orderno = numbers.order(place, localTime(Date.now(), zoneOf(store, place)).slice(0, 10));
        const isInvoice = !['0', undefined].includes(query.invoice);
        const invceno = isStaff(role) ? null : numbers.take(place, GUEST_SERIES, isInvoice ? 'F' : 'T');
        const series = invceno && GUEST_SERIES;
        const values = { status: 'PA', place, session: caller.session, orderno, series, invceno };
        const { objid } = store.insert('TICKET', values, { maker: caller.session });
        return { ticket: { objid, orderno, series, invceno } };
    });
};
