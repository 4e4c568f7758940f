/**
 * The 48 tables that the application and the server share. The application's record classes, the server's columns, its
 * checks and its rights all read these descriptions. Every row also has `objid`, `created` and `updated`. What the
 * codes in `status` mean stands in `statuses.ts`.
 */

import { ProductFlags, TicketFlags, UnitEvents, type FlagText } from './flags';

/**
 * Two of these need a companion in FieldInfo: 'ref' goes with `to` and 'flags' with `size`. A
 * 'flag' is a single value and has no size. The compiler does not tie them together; the helpers
 * `ref` and `flags` do.
 */
export type FieldType = 'text' | 'ref' | 'int' | 'dec' | 'flag' | 'flags' | 'time' | 'photo';

/** Who may set a field: both sides, only the server ("row"), or a device without ever getting it back ("sent"). */
export type FieldOrigin = 'both' | 'row' | 'sent';

/**
 * One flat shape for all field types, so `to` and `size` are optional for the compiler even where
 * the type calls for them. Build new fields with the helpers below rather than by hand, or a
 * reference without its target would still compile.
 */
export interface FieldInfo {
    readonly type: FieldType;
    /** The table that a reference points to. */
    readonly to?: TableName;
    /** The number of characters of a flag string. */
    readonly size?: number;
    /**
     * Never left out: the plain helpers set 'both', and `row` or `sent` replace it.
     */
    readonly origin: FieldOrigin;
}

/** A list of ids in a row: the rows of `table` whose field `by` names this row. */
export interface ListInfo {
    /**
     * The child table, which holds the reference, not the table that declares the list:
     * PLACE.products names PRODUCT here.
     */
    readonly table: TableName;
    /**
     * A plain string, so the compiler accepts a misspelt field; tables.spec.ts catches it. The
     * name need not resemble the parent table: PLACE.transaction goes through PAYMENT.source.
     */
    readonly by: string;
    /** A device keeps one object instead of a list, and an empty list clears it. */
    readonly single?: boolean;
}

/**
 * The full description of one table. Fields are what a row holds itself, while lists are derived
 * from references in other tables, so a new relation takes two entries: a `ref` in the child and a
 * `list` or `single` in the parent. No table below uses the same name for both a field and a list.
 */
export interface TableInfo {
    /**
     * The common columns are left out, except that TICKET, TICKETCHANGE, CASHCHANGE and AUDIT
     * declare `created` themselves, as a time that both sides may set. Looking up a name that the
     * table lacks gives undefined at run time, although the type says FieldInfo.
     */
    readonly fields: Readonly<Record<string, FieldInfo>>;
    /**
     * An empty object, not undefined, when the table has no children, so it can be walked without
     * a check.
     */
    readonly lists: Readonly<Record<string, ListInfo>>;
    /** A deleted row may come back: status "DE" is not final. */
    readonly revives: boolean;
    /** The server alone writes this table. */
    readonly serverOnly: boolean;
}

// prettier-ignore
export const TABLE_NAMES = [
    'ACCOUNTINVOICE', 'ADDRESS', 'ASKWAITER', 'AUDIT', 'AUDITINFO', 'CASHCHANGE', 'CATEGORY', 'CATEGORYDEP',
    'DRAWITEM', 'EXTRA', 'EXTRAPERIOD', 'EXTRAPRODUCT', 'EXTRAPRODUCTOPT', 'EXTRATABLE', 'INVOICEBUSINESS',
    'OFFER', 'OFFERPERIOD', 'OFFERPRODUCT', 'OFFERPRODUCTOPT', 'PAYACCOUNT', 'PAYMENT', 'PAYPAL', 'PLACE',
    'PLACEAREA', 'PLACELINK', 'PLACEOPT', 'PRESELECT', 'PRESELECTOPT', 'PRINTER', 'PRINTERPRODUCT',
    'PRINTERPRODUCTOPT', 'PRODUCT', 'PRODUCTOPT', 'QRCODE', 'RASPPI', 'SESSION', 'STAFF', 'TICKET', 'TICKETBAI',
    'TICKETCHANGE', 'TICKETEXTRA', 'TICKETINVOICE', 'TICKETOFFER', 'TICKETOPTION', 'TICKETPRODUCT', 'TICKETSII',
    'USER', 'USERADDRESS',
] as const;

/**
 * The union of the literal names, which exists only because TABLE_NAMES is `as const`; without
 * that it would widen to string. Since TABLES is a record over this union, a name added to the
 * array does not compile until it has a description, and a description under an unlisted name does
 * not compile either.
 */
export type TableName = (typeof TABLE_NAMES)[number];

/**
 * This object and the ones below it are shared by every field that uses them, so changing one in
 * place would change columns in many tables. `row` and `sent` therefore copy.
 */
const text: FieldInfo = { type: 'text', origin: 'both' };
const int: FieldInfo = { type: 'int', origin: 'both' };
/**
 * The same column name can differ between tables: `coord_w` and `coord_h` are of this type in
 * PLACEAREA but `int` in DRAWITEM.
 */
const dec: FieldInfo = { type: 'dec', origin: 'both' };
const flag: FieldInfo = { type: 'flag', origin: 'both' };
const time: FieldInfo = { type: 'time', origin: 'both' };
/**
 * Many tables take this in by shorthand, so the constant's name is also the column's name there;
 * PLACE.logo shows the long form.
 */
const photo: FieldInfo = { type: 'photo', origin: 'both' };
/**
 * A string with a fixed number of signs: `flags(7)` gives { type: 'flags', size: 7, origin: 'both'
 * }.
 */
const flags = (size: number): FieldInfo => ({ type: 'flags', size, origin: 'both' });
/**
 * Takes the size from the list of flag names, so PRODUCT, TICKET and TICKETPRODUCT follow when a
 * name is added in `flags.ts`. Five names would give a size of 5.
 */
const named = ({ names }: FlagText<string>): FieldInfo => flags(names.length);
/**
 * Holds the target's name, not its description, so the order of the entries in TABLES does not
 * matter, and a table can point to itself, as PRODUCT.parent does, or in a circle, as
 * TICKET.paypal and PAYMENT.ticket do.
 */
const ref = (to: TableName): FieldInfo => ({ type: 'ref', to, origin: 'both' });
/**
 * Keeps type, target and size and changes only the origin: `row(flags(2))` gives { type: 'flags',
 * size: 2, origin: 'row' }. The spread has to come first, or the field's own 'both' would win.
 */
const row = (field: FieldInfo): FieldInfo => ({ ...field, origin: 'row' });
/**
 * Copies like `row`. An origin is replaced, not combined, so with nested wrappers the outer one
 * counts. PLACELINK.b64 is the one field that uses it.
 */
const sent = (field: FieldInfo): FieldInfo => ({ ...field, origin: 'sent' });
/**
 * Leaves `single` undefined rather than false, so test it for truth, not against false.
 */
const list = (table: TableName, by: string): ListInfo => ({ table, by });
/**
 * Relates the tables exactly as `list` does, with the reference still in the child; PLACE uses it
 * for `paypal` and `printer`.
 */
const single = (table: TableName, by: string): ListInfo => ({ table, by, single: true });

/**
 * What an entry may say beyond its fields and lists. Named options keep the two booleans from
 * being swapped at the call.
 */
interface TableOptions {
    /**
     * Set for PLACEAREA, PAYPAL, PRESELECTOPT, TICKET and TICKETINVOICE; elsewhere the default
     * keeps a deletion final.
     */
    readonly revives?: boolean;
    /**
     * Set for SESSION, TICKETSII and PAYMENT. It does not alter the origins of the fields, so
     * those tables also wrap each field in `row`. The reverse does not hold: AUDITINFO has many
     * `row` fields, but its `audit` may come from both sides.
     */
    readonly serverOnly?: boolean;
}

/**
 * Fills in what an entry leaves out. The arguments go by position, so a table with options but no
 * lists must pass an empty object in between, as PAYPAL does; otherwise the options would be taken
 * for lists.
 */
function table(
    fields: Record<string, FieldInfo>,
    lists: Record<string, ListInfo> = {},
    { revives = false, serverOnly = false }: TableOptions = {},
): TableInfo {
    // Both booleans are definite here, so readers of a TableInfo never meet undefined in them.
    return { fields, lists, revives, serverOnly };
}

/**
 * The columns that OFFERPERIOD and EXTRAPERIOD have in common, spread in after the reference to
 * their owner. A change here reaches both tables, and a key named `offer` or `extra` would
 * overwrite that reference. `ini` and `end` are plain texts, not of type `time`.
 */
const period = { status: text, weekdays: flags(7), ini: text, end: text, timezone: int };

// prettier-ignore
export const TABLES: Readonly<Record<TableName, TableInfo>> = {
    // The venue
    PLACE: table(
        {
            status: text, user: ref('USER'), name: text, description: text, photo, logo: photo, address: ref('ADDRESS'),
            business: text, company: flag, activity: text, taxid: text, fiscal: ref('ADDRESS'), phone: text,
        },
        {
            products: list('PRODUCT', 'place'), options: list('PLACEOPT', 'place'), links: list('PLACELINK', 'place'),
            tables: list('QRCODE', 'place'), offers: list('OFFER', 'place'), extras: list('EXTRA', 'place'),
            waiters: list('STAFF', 'place'), tickets: list('TICKET', 'place'), cashchange: list('CASHCHANGE', 'place'),
            audits: list('AUDIT', 'place'), accounts: list('PAYACCOUNT', 'place'), transaction: list('PAYMENT', 'source'),
            clients: list('INVOICEBUSINESS', 'place'), paypal: single('PAYPAL', 'place'), printer: single('RASPPI', 'place'),
        },
    ),
    PLACEOPT: table({ place: ref('PLACE'), opkey: text, value: text }),
    PLACELINK: table({ place: ref('PLACE'), link: text, url: text, b64: sent(text) }),
    ADDRESS: table({ formatted: text, door: text, latitude: dec, longitude: dec, accuracy: int, timezone: text }),
    PLACEAREA: table(
        { status: text, place: ref('PLACE'), name: text, coord_w: dec, coord_h: dec },
        { draw: list('DRAWITEM', 'area') },
        { revives: true },
    ),
    DRAWITEM: table({
        status: text, type: text, area: ref('PLACEAREA'), custom: text, shape: text, sort: int,
        coord_x: int, coord_y: int, coord_w: int, coord_h: int, coord_r: int,
    }),
    QRCODE: table(
        {
            status: text, place: ref('PLACE'), prefix: text, number: text, area: ref('PLACEAREA'), draw: ref('DRAWITEM'),
            authorization: text,
        },
        {
            sessions: list('SESSION', 'qrcode'), requests: list('ASKWAITER', 'qrcode'), tickets: list('TICKET', 'qrcode'),
            extras: list('EXTRATABLE', 'qrcode'),
        },
    ),
    ASKWAITER: table({
        status: text, session: ref('SESSION'), qrcode: ref('QRCODE'), reason: text, amount: dec, ticket: ref('TICKET'),
    }),
    PAYPAL: table(
        { place: ref('PLACE'), status: text, firstname: text, lastname: text, email: text }, {}, { revives: true },
    ),

    // People
    USER: table(
        {
            status: row(text), email: text, firstname: text, lastname: text, photo, phone: text, lang: text, license: flag,
        },
        {
            places: list('PLACE', 'user'), waiter: list('STAFF', 'user'), address: list('USERADDRESS', 'user'),
            session: list('SESSION', 'user'),
        },
    ),
    USERADDRESS: table({ status: text, user: ref('USER'), address: ref('ADDRESS') }),
    STAFF: table({ status: text, place: ref('PLACE'), user: ref('USER'), photo, email: text }),
    SESSION: table(
        { status: row(text), id: row(text), deviceid: row(text), user: row(ref('USER')), qrcode: row(ref('QRCODE')) },
        {},
        { serverOnly: true },
    ),

    // Printing
    RASPPI: table(
        { place: ref('PLACE'), id: text, status: text, ping: row(time), version: row(text) },
        { printers: list('PRINTER', 'rasppi') },
    ),
    PRINTER: table(
        {
            rasppi: ref('RASPPI'), status: text, name: text, type: text, device: text, width: int, font: int,
            mt: int, mr: int, mb: int, ml: int, updates: flag, oncash: flag, oncard: flag, copies: int, bold: flag,
            style: row(text),
        },
        { products: list('PRINTERPRODUCT', 'printer') },
    ),
    PRINTERPRODUCT: table(
        { status: text, printer: ref('PRINTER'), product: ref('PRODUCT') },
        { options: list('PRINTERPRODUCTOPT', 'product') },
    ),
    PRINTERPRODUCTOPT: table({ status: text, product: ref('PRINTERPRODUCT'), prodopt: ref('PRODUCTOPT') }),

    // The catalogue
    PRODUCT: table(
        {
            status: text, place: ref('PLACE'), name: text, code: text, price: dec, photo, description: text,
            isgroup: flag, generic: flag, type: text, parent: ref('PRODUCT'), ctgref: text, sort: int, flags: named(ProductFlags),
        },
        { categories: list('CATEGORY', 'product'), selects: list('PRESELECT', 'product') },
    ),
    CATEGORY: table(
        { product: ref('PRODUCT'), name: text, sort: int, type: text, fxmin: int, fxmax: int },
        { options: list('PRODUCTOPT', 'category'), depends: list('CATEGORYDEP', 'category') },
    ),
    PRODUCTOPT: table({
        status: text, product: ref('PRODUCT'), catalog: flag, category: ref('CATEGORY'), name: text, description: text,
        price: dec, sort: int,
    }),
    CATEGORYDEP: table({ category: ref('CATEGORY'), productopt: ref('PRODUCTOPT') }),
    PRESELECT: table(
        { product: ref('PRODUCT'), name: text, code: text, sort: int, photo, description: text },
        { options: list('PRESELECTOPT', 'preselect') },
    ),
    PRESELECTOPT: table(
        { status: text, preselect: ref('PRESELECT'), prodopt: ref('PRODUCTOPT') }, {}, { revives: true },
    ),

    // Offers and supplements
    OFFER: table(
        { status: text, place: ref('PLACE'), name: text, price: dec, photo, description: text, ismenu: flag, allday: flag },
        { periods: list('OFFERPERIOD', 'offer'), products: list('OFFERPRODUCT', 'offer') },
    ),
    OFFERPRODUCT: table(
        { status: text, offer: ref('OFFER'), product: ref('PRODUCT'), grouped: int },
        { options: list('OFFERPRODUCTOPT', 'product') },
    ),
    OFFERPRODUCTOPT: table({ status: text, product: ref('OFFERPRODUCT'), prodopt: ref('PRODUCTOPT') }),
    OFFERPERIOD: table({ offer: ref('OFFER'), ...period }),
    EXTRA: table(
        {
            status: text, place: ref('PLACE'), name: text, price: dec, photo, description: text, type: text,
            allday: flag, allprd: flag,
        },
        {
            periods: list('EXTRAPERIOD', 'extra'), tables: list('EXTRATABLE', 'extra'),
            products: list('EXTRAPRODUCT', 'extra'),
        },
    ),
    EXTRAPRODUCT: table(
        { status: text, extra: ref('EXTRA'), product: ref('PRODUCT') },
        { options: list('EXTRAPRODUCTOPT', 'product') },
    ),
    EXTRAPRODUCTOPT: table({ status: text, product: ref('EXTRAPRODUCT'), prodopt: ref('PRODUCTOPT') }),
    EXTRAPERIOD: table({ extra: ref('EXTRA'), ...period }),
    EXTRATABLE: table({ status: text, extra: ref('EXTRA'), qrcode: ref('QRCODE') }),

    // Tickets
    TICKET: table(
        {
            created: time, status: text, place: ref('PLACE'), session: ref('SESSION'), paidby: ref('SESSION'), paidon: time,
            qrcode: ref('QRCODE'), price: dec, refund: dec, given: dec, taxrate: dec, orderno: row(text), series: text,
            invceno: text, comments: text, payment: text, payid: text, refunds: text, account: ref('PAYACCOUNT'), invceac: ref('ACCOUNTINVOICE'),
            paypal: row(ref('PAYMENT')), elapsed: row(int), tmcommit: row(time), flags: named(TicketFlags), client: row(text),
            sentto: row(flags(2)),
        },
        {
            products: list('TICKETPRODUCT', 'ticket'), offers: list('TICKETOFFER', 'ticket'),
            extras: list('TICKETEXTRA', 'ticket'), changes: list('TICKETCHANGE', 'ticket'),
            invoice: list('TICKETINVOICE', 'ticket'),
        },
        { revives: true },
    ),
    TICKETPRODUCT: table(
        {
            status: text, product: ref('PRODUCT'), offer: ref('TICKETOFFER'), ticket: ref('TICKET'), price: dec, charge: dec,
            fixed: flag, market: dec, weight: dec, flags: named(UnitEvents), comments: text,
        },
        { options: list('TICKETOPTION', 'product') },
    ),
    TICKETOPTION: table({ product: ref('TICKETPRODUCT'), prodopt: ref('PRODUCTOPT') }),
    TICKETOFFER: table({
        status: text, offer: ref('OFFER'), ticket: ref('TICKET'), charge: dec, refund: dec, fixed: flag, price: dec,
    }),
    TICKETEXTRA: table({ status: text, extra: ref('EXTRA'), ticket: ref('TICKET'), charge: dec, refund: dec }),
    TICKETINVOICE: table(
        { status: text, ticket: ref('TICKET'), client: ref('INVOICEBUSINESS') }, {}, { revives: true },
    ),
    TICKETCHANGE: table(
        {
            created: time, ticket: ref('TICKET'), prev: ref('TICKETCHANGE'), reason: text, series: text, invoice: text, total: dec, base: dec,
            rate: dec, taxes: dec, client: ref('INVOICEBUSINESS'), tbai: flag,
        },
        { ticketbai: list('TICKETBAI', 'tckchg'), ticketsii: list('TICKETSII', 'tckchg') },
    ),
    TICKETBAI: table({
        tckchg: ref('TICKETCHANGE'), id: text, qr: text, xml: text, sign: text, error: row(text), valid: row(text),
    }),
    TICKETSII: table(
        { tckchg: row(ref('TICKETCHANGE')), region: row(text), sent: row(time), valid: row(text) }, {}, { serverOnly: true },
    ),

    // Money, till and accounts
    PAYMENT: table(
        {
            status: row(text), source: row(ref('PLACE')), ticket: row(ref('TICKET')), payer: row(text), reason: row(text),
            amount: row(dec), currency: row(text), txnid: row(text),
        },
        {},
        { serverOnly: true },
    ),
    CASHCHANGE: table({
        created: time, session: ref('SESSION'), place: ref('PLACE'), device: int, audit: ref('AUDIT'), concept: text, amount: dec,
    }),
    AUDIT: table(
        { created: time, place: ref('PLACE'), session: ref('SESSION'), cash: dec },
        { cashchange: list('CASHCHANGE', 'audit'), auditinfo: list('AUDITINFO', 'audit') },
    ),
    AUDITINFO: table({
        audit: ref('AUDIT'), cash: row(dec), card: row(dec), paypal: row(dec),
        tickets_completed_amount: row(int), tickets_cancelled_amount: row(int), items_completed_amount: row(int),
        items_cancelled_amount: row(int), items_onthehouse_amount: row(int), items_completed_income: row(dec),
        items_cancelled_income: row(dec), items_onthehouse_income: row(dec), ticketsii_ok: row(int),
        ticketsii_ko: row(int), ticketbai_ok: row(int), ticketbai_ko: row(int),
    }),
    INVOICEBUSINESS: table({
        place: ref('PLACE'), status: text, name: text, taxid: text, region: text, address: text, postal: text, last: time,
    }),
    PAYACCOUNT: table(
        { place: ref('PLACE'), status: text, name: text, isbusiness: flag, client: ref('INVOICEBUSINESS') },
        { invoice: list('ACCOUNTINVOICE', 'account') },
    ),
    ACCOUNTINVOICE: table({
        account: ref('PAYACCOUNT'), since: time, until: time, series: text, invoice: text, amount: dec,
    }),
};

/**
 * Narrows a value of unknown origin before it is used as a key of TABLES. The comparison is exact:
 * 'PLACE' passes, while 'place', an empty string, null and numbers do not.
 */
export function isTableName(name: unknown): name is TableName {
    // The type check comes first because `hasOwn` turns its key into a string, so the array
    // ['USER'] would otherwise pass. `hasOwn` rather than `in` keeps out inherited names such as
    // 'toString'.
    return typeof name === 'string' && Object.hasOwn(TABLES, name);
}
