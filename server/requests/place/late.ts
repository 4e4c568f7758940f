import { sumCents } from '../../../src/app/modules/model/price-parts';
import type { Handler, PlaceCall } from '../../answer';
import { dropLate, latePayments } from '../../store/late-payments';

/** What has come into tills that were closed, for each closing; `last` is what `lateKnown` wants. */
export const lateList: Handler<PlaceCall> = ({ store, place }) => {
    const late = latePayments(store, place);
    const closings = [...new Set(late.map(({ closing }) => closing))].map(closing => {
        const tickets = late
            .filter(entry => entry.closing === closing)
            .map(({ ticket }) => store.get('TICKET', ticket));
        const sum = sumCents(tickets, ticket => Number(ticket?.price ?? 0));
        return { closed: store.get('AUDIT', closing)?.created ?? null, count: tickets.length, sum };
    });
    return { closings, last: late.at(-1)?.id ?? 0 };
};

/** The owner has read of them. */
export const lateKnown: Handler<PlaceCall> = ({ store, place, query }) => {
    dropLate(store, place, Number(query.last) || 0);
    return {};
};
