import type { VenueOption } from '@wire/options';

const TABLES = { optionTableService: '1', optionOpenCashpay: '1', optionCashModal: '1' } as const;

/** How the venue of an evening works, by its settings. */
export const KINDS = {
    /** Guests pay at the end, and somebody follows each order through its preparation. */
    bar: {},
    /** Guests pay on their phones too, and staff come to the table for the rest. */
    tables: TABLES,
    /** Nobody follows the preparation. */
    direct: { ...TABLES, optionTrackTicket: '0' },
    /** Nothing is prepared before it is paid. */
    prepay: { ...TABLES, optionPrePayment: '1' },
    /** Both: what is paid is handed over the counter. */
    counter: { optionPrePayment: '1', optionTrackTicket: '0' },
} as const satisfies Record<string, Readonly<Partial<Record<VenueOption, string>>>>;

export type VenueKind = keyof typeof KINDS;

const NAMES = Object.keys(KINDS) as VenueKind[];

export const kindOf = (seed: number): VenueKind => NAMES[seed % NAMES.length];
