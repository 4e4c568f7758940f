import { TABLES, TABLE_NAMES, type TableName } from '@wire/tables';

/**
 * The reference that leads from a row towards its venue, with a second one for rows that may lack the first.
 * Tables that are missing here belong to no single venue.
 */
export const HOME: Partial<Record<TableName, readonly [string, string?]>> = {
    PLACEOPT: ['place'],
    PLACELINK: ['place'],
    PLACEAREA: ['place'],
    DRAWITEM: ['area'],
    QRCODE: ['place'],
    ASKWAITER: ['qrcode', 'ticket'],
    PAYPAL: ['place'],
    STAFF: ['place'],
    SESSION: ['qrcode'],
    RASPPI: ['place'],
    PRINTER: ['rasppi'],
    PRINTERPRODUCT: ['printer'],
    PRINTERPRODUCTOPT: ['product'],
    PRODUCT: ['place'],
    CATEGORY: ['product'],
    PRODUCTOPT: ['category', 'product'],
    CATEGORYDEP: ['category'],
    PRESELECT: ['product'],
    PRESELECTOPT: ['preselect'],
    OFFER: ['place'],
    OFFERPRODUCT: ['offer'],
    OFFERPRODUCTOPT: ['product'],
    OFFERPERIOD: ['offer'],
    EXTRA: ['place'],
    EXTRAPRODUCT: ['extra'],
    EXTRAPRODUCTOPT: ['product'],
    EXTRAPERIOD: ['extra'],
    EXTRATABLE: ['extra'],
    TICKET: ['place'],
    TICKETPRODUCT: ['ticket'],
    TICKETOPTION: ['product'],
    TICKETOFFER: ['ticket'],
    TICKETEXTRA: ['ticket'],
    TICKETINVOICE: ['ticket'],
    TICKETCHANGE: ['ticket'],
    TICKETBAI: ['tckchg'],
    TICKETSII: ['tckchg'],
    PAYMENT: ['source'],
    CASHCHANGE: ['place'],
    AUDIT: ['place'],
    AUDITINFO: ['audit'],
    INVOICEBUSINESS: ['place'],
    PAYACCOUNT: ['place'],
    ACCOUNTINVOICE: ['account'],
};

/** Where a row belongs: its venue, and its ticket when it is a part of one. */
export interface Belonging {
    venue: number | null;
    root: number | null;
}

/** The name of the reference that leads this row towards its venue. */
export function homeOf(table: TableName, row: Readonly<Record<string, unknown>>): string | undefined {
    return HOME[table]?.find(by => by && row[by]);
}

/** The tables whose rows live and move with their ticket. */
export const TICKET_FAMILY: readonly TableName[] = [
    'TICKETPRODUCT',
    'TICKETOPTION',
    'TICKETOFFER',
    'TICKETEXTRA',
    'TICKETINVOICE',
    'TICKETCHANGE',
    'TICKETBAI',
    'TICKETSII',
];

/**
 * Parents with lists that grow for years. Their stored rows have no lists: an answer names the children that it holds,
 * and the devices only ever add to their lists.
 */
export const LONG_LISTS: ReadonlySet<TableName> = new Set(['PLACE', 'QRCODE', 'USER']);

export interface ParentLink {
    readonly parent: TableName;
    readonly list: string;
    readonly by: string;
}

/** For each table, the lists of other tables that its rows stand in. */
export const LISTED_BY = new Map<TableName, ParentLink[]>(TABLE_NAMES.map(name => [name, []]));
for (const parent of TABLE_NAMES) {
    for (const [list, info] of Object.entries(TABLES[parent].lists)) {
        LISTED_BY.get(info.table)!.push({ parent, list, by: info.by });
    }
}
