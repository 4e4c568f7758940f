export type Cell = string | number | boolean | null | undefined;
export type CsvRows = readonly (readonly Cell[])[];

/** Spreadsheets run a text that begins like this as a formula. */
const FORMULA = /^[=+\-@\t\r]/;
/** An amount may be negative, with or without its currency. */
const AMOUNT = /^-\d+([.,]\d+)?\D?$/;

/** What a cell reads. Guests write their own invoice data, which must stay a text on the owner's desk. */
export function cellText(cell: Cell): string {
    const text = String(cell ?? '');
    return FORMULA.test(text) && !AMOUNT.test(text) ? `'${text}` : text;
}

/** Rows with a semicolon behind every cell. */
export function csvText(rows: CsvRows): string {
    return rows.map(row => `${row.map(cell => `${quoted(cellText(cell))};`).join('')}\n`).join('');
}

function quoted(text: string): string {
    return /[;"\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
