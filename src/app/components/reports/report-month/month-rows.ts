/*
 * Lays out the month as rows for a CSV file, from the days and columns that the monthly screen
 * already holds. The head and one line for each day come first, then an empty row, then a block
 * for each active day. For March that is 1 + 31 + 1 rows, so the first block starts at index 33.
 */
import type { CsvRows } from '../common/csv-text';
import { taxText } from '../common/taxes';
import { sheetTexts } from '../common/ui-sheet/sheet-column';
import type { UiOneDayReport } from './one-day-report';
import type { UiMonthlyReport } from './ui-monthly-report';

/**
 * The order must match the cells that dayLine returns.
 */
const FIELDS = ['date', 'audits', 'tickets', 'total', 'base', 'taxes'];

/** The data download: a line for each day, then every day that had activity with all that happened. */
export function monthRows(month: UiMonthlyReport): CsvRows {
    const heads = FIELDS.map(field => month.tr(`@place_reports_monthly_field_${field}`).toUpperCase());
    const active = month.Days.filter(({ Empty }) => !Empty);
    return [heads, ...month.Days.map(day => dayLine(month, day)), [], ...active.flatMap(day => dayRows(month, day))];
}

function dayLine(month: UiMonthlyReport, { Title, Empty, Brief }: UiOneDayReport): CsvRows[number] {
    const { audits, orders, total, base, taxes } = Brief;
    const nothing = `0${month.tr('@currency')}`;
    // A day with a closing but no tickets is not empty, and has its zeros written by month.money.
    return [Title, audits, orders, ...[total, base, taxes].map(sum => (Empty ? nothing : month.money(sum)))];
}

function dayRows(month: UiMonthlyReport, { Title, Audits, Orders, Brief }: UiOneDayReport): CsvRows {
    const tr = (key: string) => month.tr(key);
    const { orderno, invoice, ticktno, bai, sii, paidon, payment, price } = month.OrderColumns;
    // Brief carries base, taxes and rate like its parts, so the same step writes the sums of the
    // day first and then those of each tax rate.
    const sums = [
        [tr('@place_reports_income_field_total'), Brief.total],
        ...[Brief, ...Brief.parts].flatMap(({ base, taxes, rate }) => [
            [tr('@place_reports_income_field_base'), base] as const,
            [taxText(month, '@place_reports_income_field_taxes', rate), taxes] as const,
        ]),
        [tr('@place_reports_income_field_avrge'), Brief.avrge],
    ] as const;
    // A list without entries leaves out its column heads too.
    return [
        [Title],
        [tr('@place_reports_monthly_csv_audits'), Brief.audits],
        ...(Audits.length ? sheetTexts(month.AuditColumns, Audits, tr) : []),
        [
            tr('@place_reports_monthly_csv_orders'),
            Brief.orders,
            ...sums.map(([label, sum]) => `${label}: ${month.money(sum)}`),
        ],
        ...(Orders.length ? sheetTexts([orderno, invoice, ticktno, bai, sii, paidon, payment, price], Orders, tr) : []),
        [],
    ];
}
