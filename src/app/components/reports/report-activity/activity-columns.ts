/*
 * Turns the header of a received log into the columns of its sheet. The columns are first listed
 * in a fixed order, then reduced to those whose field the header names, so the order on screen
 * does not follow the header. Cells are read from a row by field name, and eventText decides
 * whether the row is told as one event across several columns or as an ordinary order. Nothing is
 * kept between calls, so a log with another header needs another call.
 */
import { fromServerTime } from '@wire/time';
import {
    basketOutline,
    cardOutline,
    cashOutline,
    checkmarkCircleOutline,
    checkmarkDoneCircleOutline,
    closeCircleOutline,
    arrowRedoCircleOutline,
    fileTrayFullOutline,
    handLeftOutline,
    recordingOutline,
    restaurantOutline,
    ribbonOutline,
    ticketOutline,
} from 'ionicons/icons';
import { venueZone } from '../../../modules/common/venue-clock';
import { localTime } from '../../../modules/model/values/local-time';
import type { Place } from '../../../modules/model/place';
import { moneyText } from '../../common/money-texts';
import { Texts, statusText } from '../common/ticket-texts';
import { SheetColumn, SheetIcon, byNumber, byOrderNo } from '../common/ui-sheet/sheet-column';
import { LogRow, eventText, textOf } from './event-text';

/**
 * Keyed by the exact text of the action. An action without an entry gets null for an icon, while
 * its row stays in the sheet.
 */
const ACTIONS: Readonly<Record<string, SheetIcon>> = {
    COMPLETED: { icon: checkmarkDoneCircleOutline, tone: 'success' },
    CREATED: { icon: checkmarkCircleOutline, tone: 'primary' },
    READY: { icon: restaurantOutline, tone: 'medium' },
    MODIFIED: { icon: basketOutline, tone: 'medium' },
    RETURN: { icon: basketOutline, tone: 'warning' },
    INVOICE: { icon: ticketOutline, tone: 'warning' },
    PAYCASH: { icon: cashOutline, tone: 'medium' },
    PAYCARD: { icon: cardOutline, tone: 'medium' },
    ACTIVE: { icon: checkmarkCircleOutline, tone: 'primary' },
    REOPEN: { icon: arrowRedoCircleOutline, tone: 'warning' },
    TOPAY: { icon: handLeftOutline, tone: 'medium' },
    TOACC: { icon: ribbonOutline, tone: 'success' },
    PAYMENT: { icon: checkmarkDoneCircleOutline, tone: 'success' },
    REFUND: { icon: handLeftOutline, tone: 'danger' },
    CANCELLED: { icon: closeCircleOutline, tone: 'danger' },
    DRAWER: { icon: fileTrayFullOutline, tone: 'dark' },
    TICKETSII: { icon: recordingOutline, tone: 'dark' },
    TICKETBAI: { icon: recordingOutline, tone: 'dark' },
};

/** Times come in UTC; what is none stays as it is. */
function timeText(value: unknown): string {
    // Where no time comes out, a null or absent value ends as an empty cell, because textOf makes
    // '' of it.
    const time = fromServerTime(textOf(value));
    return time ? localTime(time, venueZone()) : textOf(value);
}

/** The columns that a person sees, of those that the log has. */
export function activityColumns(texts: Texts, place: Place, header: readonly string[]): SheetColumn<LogRow>[] {
    const column = (field: string, more?: Partial<SheetColumn<LogRow>>): SheetColumn<LogRow> => ({
        field,
        title: `@report_field_${field}`,
        text: row => textOf(row[field]),
        ...more,
    });
    const time = (field: string) => column(field, { text: row => timeText(row[field]), isUnsearched: true });
    // The cell shows a formatted text, but the order comes from the raw value: as texts, '12,50€'
    // would stand before '9,50€'. A null amount is compared as 0.
    const amount = (field: string) =>
        column(field, {
            text: row => moneyText(row[field] as string | number | null) + texts.tr('@currency'),
            compare: byNumber(row => Number(row[field])),
            isFigure: true,
        });
    // PayPal and account need both: the place has to accept them, and the header has to name them.
    const shown: SheetColumn<LogRow>[] = [
        column('action', {
            icon: ({ action }) => ACTIONS[textOf(action)] ?? null,
            width: 44,
            isUnsearched: true,
            spoken: '@place_reports_action',
        }),
        time('date'),
        column('orderno', {
            // An event puts its message where the order number would be, but sorting still goes by
            // the raw orderno.
            text: row => eventText(texts, row) ?? textOf(row['orderno']),
            compare: byOrderNo(({ orderno }) => textOf(orderno)),
            // What happened without an order is told over all the columns behind its time.
            span: row => (eventText(texts, row) === null ? 1 : fields.length - 2),
            width: 140,
        }),
        column('series'),
        column('invceno'),
        column('status', { text: ({ status }) => statusText(texts, textOf(status)) }),
        amount('price'),
        amount('refund'),
        column('removed'),
        column('payment'),
        ...(place.AcceptPayPal ? [column('paypal', { isUnsearched: true })] : []),
        ...(place.AcceptAccount ? [column('account')] : []),
        column('session'),
        column('paidby', { isUnsearched: true }),
        time('paidon'),
    ];
    // The span of an event reads this constant, which works because it is asked for only after the
    // columns are built. The 2 it takes off are action and date, which stand before orderno: with
    // ten fields left, an event covers 8 columns, its own included.
    const fields = shown.filter(({ field }) => header.includes(field));
    return fields;
}
