/*
 * Groups the late payments of a place by closing and adds up each group, then drops entries once
 * the caller hands back the number that the list gave as `last`.
 */
import { sumCents } from '../../../src/app/modules/model/values/price-parts';
import type { Handler, PlaceCall } from '../../http/answer';
import { dropLate, latePayments } from '../../store/late-payments';

/** What has changed in tills that were closed, for each closing; `last` is what `lateKnown` wants. */
export const lateList: Handler<PlaceCall> = ({ store, place }) => {
    const late = latePayments(store, place);
    const closings = [...new Set(late.map(({ closing }) => closing))].map(closing => {
        const entries = late.filter(entry => entry.closing === closing);
        // An entry with neither `back` nor `cash` counts as a paid ticket, at the price its row
        // holds now; a ticket that is not found still counts but adds 0.
        const paid = entries
            .filter(({ back, cash }) => !back && !cash)
            .map(({ ticket }) => store.get('TICKET', ticket));
        const sum = sumCents(paid, ticket => Number(ticket?.price ?? 0));
        const back = sumCents(entries, entry => entry.back);
        const cash = sumCents(entries, entry => entry.cash);
        return { closed: store.get('AUDIT', closing)?.created ?? null, count: paid.length, sum, back, cash };
    });
    return { closings, last: late.at(-1)?.id ?? 0 };
};

/** The owner has read of them. */
export const lateKnown: Handler<PlaceCall> = ({ store, place, query }) => {
    // A missing or unreadable number becomes 0, as does the `last` of an empty list.
    dropLate(store, place, Number(query.last) || 0);
    return {};
};
