/** Percent; the rate of a venue that has set none, and of a ticket that carries none. */
export const DEFAULT_TAX_RATE = 10;

/** Euros; a ticket of this price or more needs an invoice of its own. */
export const INVOICE_MAX_PRICE = 3000;
