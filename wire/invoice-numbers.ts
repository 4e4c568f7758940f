/** Simplified tickets, rectifications, invoices of accounts, and invoices, each counted by itself. */
export const INVOICE_LETTERS = ['T', 'R', 'A', 'F'] as const;
export type InvoiceLetter = (typeof INVOICE_LETTERS)[number];

/** The number as it stands on the invoice: its letter and eight digits. */
export function invoiceNumber(letter: InvoiceLetter, count: number): string {
    return letter + String(count).padStart(8, '0').slice(-8);
}
