import { moneyText } from '../../common/money-texts';
import type { Texts } from '../common/ticket-texts';

/** One line of the log, by the names of its columns, as it was received. */
export type LogRow = Readonly<Record<string, unknown>>;

export const textOf = (value: unknown): string => String(value ?? '');

const SERVICES: Readonly<Record<string, string>> = { e2: 'ticketsii', e3: 'ticketbai' };
const TBAI_ERROR = /^TBAI ERRNO \((.*)\).*$/s;

/** What a line tells that is not about an order: an opened drawer, or what a tax service answered. */
export function eventText(texts: Texts, row: LogRow): string | null {
    const { event, drawer, session, change, series, invceno, price } = row;
    if (event === 'e1') {
        const printer = textOf(drawer) || texts.tr('@place_reports_printer_no_name');
        return texts.tr('@place_reports_event_drawer', [printer, textOf(session)]);
    }
    const service = SERVICES[textOf(event)];
    if (!service) return null;
    const error = textOf(row['error']).replace(TBAI_ERROR, 'ERROR: $1');
    const amount = moneyText(price as string | null) + texts.tr('@currency');
    const bill = [textOf(series), textOf(invceno), amount];
    const outcome = error ? 'failure' : 'success';
    return texts.tr(`@place_reports_event_${service}_${outcome}_${textOf(change)}`, error ? [...bill, error] : bill);
}
