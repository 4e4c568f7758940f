/*
 * Joins the latest change numbered in a series with its TICKETBAI row, if there is one, into a
 * single reference.
 */
import { fromServerTime } from '@wire/time';
import type { LastInvoice } from '../../src/app/modules/model/base/surroundings';
import { localTime } from '../../src/app/modules/model/values/local-time';
import type { PlaceCall } from '../http/answer';
import { zoneOf } from '../zone';

/** The invoice signed last by whoever counts in a series, which their next document names. */
export function lastRecord(
    { numbers, store, place }: Pick<PlaceCall, 'numbers' | 'store' | 'place'>,
    series: string,
): LastInvoice | null {
    const change = numbers.lastChange(place, series);
    if (!change) return null;
    // The day is the one in the venue's zone: 23:30 UTC is already tomorrow one hour further east.
    const [date] = localTime(fromServerTime(change.created)!, zoneOf(store, place)).split(' ');
    // Without such a row the series and number still come back, with `tbai` and `id` null.
    const [document] = store.find('TICKETBAI', { tckchg: change.objid });
    return {
        created: date.split('-').reverse().join('-'),
        series: change.series as string,
        invoice: change.invoice as string,
        tbai: (document?.sign as string | null) ?? null,
        id: (document?.id as string | null) ?? null,
    };
}
