/*
 * Maps the name of a changed table to the refresh targets that screens follow. The table groups
 * below are flattened once, at load, into a map, and each lookup only reads it.
 */
import type { TableName } from '@wire/tables';

/** What screens follow of a venue, in the order in which a change of the venue itself tells them all. */
export const REFRESH_TARGETS = [
    'PLACE',
    'QRCODE',
    'PRODUCT',
    'TICKET',
    'TILL',
    'EXTRA',
    'OFFER',
    'STAFF',
    'CLIENT',
    'FLOOR',
    'SESSION',
    'USER',
] as const;

/**
 * Derived from the array, so a misspelled target in the groups below fails to compile; their table
 * names are plain strings and get no such check.
 */
export type RefreshTarget = (typeof REFRESH_TARGETS)[number];

/** The tables whose changes each target stands for. */
const TABLES_OF: readonly [readonly RefreshTarget[], string][] = [
    [['PLACE'], 'PLACE ADDRESS PAYPAL PLACELINK PLACEOPT RASPPI PRINTER PRINTERPRODUCT'],
    [['FLOOR'], 'PLACEAREA DRAWITEM'],
    [['TILL'], 'CASHCHANGE AUDIT AUDITINFO'],
    [['TICKET'], 'TICKET TICKETCHANGE TICKETBAI TICKETSII TICKETINVOICE TICKETEXTRA TICKETOFFER'],
    [['TICKET'], 'TICKETOPTION TICKETPRODUCT'],
    [['TICKET', 'PLACE'], 'PAYMENT'],
    [['EXTRA'], 'EXTRA EXTRAPRODUCT EXTRATABLE EXTRAPERIOD'],
    [['OFFER'], 'OFFER OFFERPRODUCT OFFERPERIOD'],
    [['TICKET', 'QRCODE'], 'ASKWAITER'],
    [['CLIENT'], 'INVOICEBUSINESS PAYACCOUNT ACCOUNTINVOICE'],
    [['PRODUCT'], 'PRODUCT CATEGORY CATEGORYDEP PRODUCTOPT PRESELECT PRESELECTOPT'],
    [['QRCODE'], 'QRCODE'],
    [['SESSION'], 'SESSION'],
    [['USER'], 'USER USERADDRESS'],
    [['STAFF'], 'STAFF'],
];

/**
 * PAYMENT yields the entry ['PAYMENT', ['TICKET', 'PLACE']]. A table named in two groups would
 * keep only the later one's targets, so combined targets need a group of their own.
 */
const TARGETS = new Map<string, readonly RefreshTarget[]>(
    TABLES_OF.flatMap(([targets, tables]) => tables.split(' ').map(table => [table, targets] as const)),
);

export function targetsOf(table: TableName): readonly RefreshTarget[] {
    const targets = TARGETS.get(table);
    if (!targets) console.warn(`[LOST REFRESH] Unrecognized updated table: '${table}'`);
    // An unlisted table refreshes nothing, but callers can still iterate the result.
    return targets ?? [];
}
