/** How the venue of an evening works, by its settings. */
export const KINDS = {
    /** Guests pay at the end, and somebody follows each order through its preparation. */
    bar: {},
    /** Guests pay on their phones too, and staff come to the table for the rest. */
    tables: { optionTableService: '1' },
    /** Nobody follows the preparation. */
    direct: { optionTableService: '1', optionTrackTicket: '0' },
    /** Nothing is prepared before it is paid. */
    prepay: { optionTableService: '1', optionPrePayment: '1' },
    /** Both: what is paid is handed over the counter. */
    counter: { optionPrePayment: '1', optionTrackTicket: '0' },
} as const satisfies Record<string, Readonly<Record<string, string>>>;

export type VenueKind = keyof typeof KINDS;
