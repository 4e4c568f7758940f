/** Percent; the rate of a venue that has set none, and of a ticket that carries none. */
export const DEFAULT_TAX_RATE = 10;
