import { TABLE_NAMES, type TableName } from '@wire/tables';
import { HOME, TICKET_FAMILY } from './family';
import { IS_OPEN, IS_OWED } from './schema';

/**
 * Which rows each kind of reader gets, as conditions on the tables. All parameters are bound by name: `since` is the
 * stamp of the reader's last answer (0 for a first load), `week` and `evening` are times that bound how far back it goes.
 */
export type Scope = Partial<Record<TableName, string>>;

/** Tables whose rows a whole venue shares, and which need no condition but that. */
const OF_VENUE = TABLE_NAMES.filter(table => HOME[table] && !TICKET_FAMILY.includes(table));
const CHANGED = 'stamp > @since';

const TICKETS = `venue = @place AND ${CHANGED} AND status <> 'PA'`;
const CREW = `SELECT user FROM STAFF WHERE place = @place UNION SELECT user FROM PLACE WHERE objid = @place`;
const MARKS = `SELECT objid FROM SESSION WHERE venue = @place AND ${CHANGED} AND (@since > 0 OR status = 'AC')
    UNION SELECT objid FROM SESSION WHERE user IN (${CREW}) AND ${CHANGED} AND (@since > 0 OR status = 'AC')`;
const namedBy = (tickets: string): string =>
    [
        MARKS,
        `SELECT session FROM TICKET WHERE ${tickets}`,
        `SELECT paidby FROM TICKET WHERE ${tickets}`,
        ...['AUDIT', 'CASHCHANGE', 'ASKWAITER'].map(
            table => `SELECT session FROM ${table} WHERE venue = @place AND ${CHANGED}`,
        ),
    ].join(' UNION ');
const ADDRESSES = `SELECT address FROM PLACE WHERE objid = @place UNION SELECT fiscal FROM PLACE WHERE objid = @place`;
const VENUE_CHANGED = `EXISTS (SELECT 1 FROM PLACE WHERE objid = @place AND ${CHANGED})`;
const ADDRESS = `objid IN (${ADDRESSES}) AND (${CHANGED} OR ${VENUE_CHANGED})`;

/** Everything of a venue, for its owner and waiters. All of them get the same rows, and may share what a device stored. */
export const STAFF_SCOPE: Scope = {
    ...Object.fromEntries(OF_VENUE.map(table => [table, `venue = @place AND ${CHANGED}`])),
    PLACE: `objid = @place AND ${CHANGED}`,
    TICKET: TICKETS,
    ...Object.fromEntries(TICKET_FAMILY.map(table => [table, `venue = @place AND ${CHANGED}`])),
    ASKWAITER: `venue = @place AND ${CHANGED}`,
    PAYMENT: `venue = @place AND ${CHANGED}`,
    USER: `objid IN (${CREW}) AND (${CHANGED} OR ${VENUE_CHANGED}
        OR objid IN (SELECT user FROM STAFF WHERE place = @place AND ${CHANGED}))`,
    SESSION: `objid IN (${namedBy(TICKETS)})`,
    ADDRESS,
};

/**
 * The tickets of a first load: those of a week, what is still open, and what money has to go back for. They are looked up
 * once for each answer, which then names them as `recent`, by indexes that pass over all earlier years.
 */
export const RECENT = `SELECT objid FROM TICKET INDEXED BY TICKET_venue_updated
        WHERE venue = @place AND updated >= @week AND status <> 'PA'
    UNION SELECT objid FROM TICKET INDEXED BY TICKET_open WHERE venue = @place AND ${IS_OPEN} AND status <> 'PA'
    UNION SELECT root FROM TICKETPRODUCT INDEXED BY TICKETPRODUCT_owed WHERE venue = @place AND ${IS_OWED}`;
const RECENT_IDS = `SELECT value FROM json_each(@recent)`;

/** What staff get of a venue that their device doesn't know yet. */
export const FIRST_STAFF_SCOPE: Scope = {
    ...STAFF_SCOPE,
    TICKET: `objid IN (${RECENT_IDS})`,
    ...Object.fromEntries(TICKET_FAMILY.map(table => [table, `root IN (${RECENT_IDS})`])),
    ASKWAITER: `venue = @place AND (status = 'AC' OR updated >= @week)`,
    PAYMENT: `venue = @place AND updated >= @week`,
    SESSION: `objid IN (${namedBy(`objid IN (${RECENT_IDS})`)})`,
};

/** The sessions that tell a venue who is online, without searching its tickets for more. */
export const MARKS_SCOPE: Scope = { SESSION: `objid IN (${MARKS})` };

const WORKPLACES = `SELECT objid FROM PLACE WHERE user = @user
    UNION SELECT place FROM STAFF WHERE user = @user AND status IN ('PA', 'AC')`;
const HOMES = `SELECT address FROM PLACE WHERE objid IN (${WORKPLACES})
    UNION SELECT fiscal FROM PLACE WHERE objid IN (${WORKPLACES})
    UNION SELECT address FROM USERADDRESS WHERE user = @user`;

/** What an account sees before it has chosen a venue. */
export const ACCOUNT_SCOPE: Scope = {
    USER: `objid = @user AND ${CHANGED}`,
    SESSION: `user = @user AND ${CHANGED} AND (@since > 0 OR status = 'AC')`,
    STAFF: `user = @user AND ${CHANGED}`,
    PLACE: `objid IN (${WORKPLACES})
        AND (${CHANGED} OR objid IN (SELECT place FROM STAFF WHERE user = @user AND ${CHANGED}))`,
    USERADDRESS: `user = @user AND ${CHANGED}`,
    ADDRESS: `objid IN (${HOMES}) AND (${CHANGED}
        OR EXISTS (SELECT 1 FROM PLACE WHERE objid IN (${WORKPLACES}) AND ${CHANGED})
        OR EXISTS (SELECT 1 FROM STAFF WHERE user = @user AND ${CHANGED}))`,
};

const HERE = `venue = @place AND status <> 'PA'`;
const OWED = `SELECT ticket FROM ASKWAITER WHERE qrcode = @qrcode AND status = 'AC' AND json ->> '$.reason' = 'REFUND'`;
/** What was settled before the guest sat down is the business of earlier guests. */
const COMMON = `${HERE} AND qrcode = @qrcode AND (paidon IS NULL AND status NOT IN ('CC', 'DE')
    OR coalesce(paidon, tmcommit) >= @arrived OR objid IN (${OWED}))`;

/** The tickets of a visitor. They are looked up once for each answer, which then names them as `visited`. */
export const VISITED = `SELECT objid FROM TICKET WHERE created >= @evening AND ${COMMON}
    UNION SELECT objid FROM TICKET INDEXED BY TICKET_venue_paidon WHERE paidon >= @evening AND ${COMMON}
    UNION SELECT objid FROM TICKET INDEXED BY TICKET_session WHERE session = @session AND ${HERE}
    UNION SELECT objid FROM TICKET INDEXED BY TICKET_session WHERE session IN (SELECT objid FROM SESSION WHERE user = @user) AND ${HERE}`;
const VISITED_IDS = `SELECT value FROM json_each(@visited)`;
/** Those that the visitor has ordered or pays. Others at the table, now or earlier, keep their names to themselves. */
const OWN = `SELECT objid FROM TICKET WHERE objid IN (${VISITED_IDS}) AND (session = @session OR paidby = @session
    OR session IN (SELECT objid FROM SESSION WHERE user = @user))`;

/** Shown to everybody who orders. */
const PUBLIC: readonly TableName[] = [
    'PLACEOPT',
    'PLACEAREA',
    'DRAWITEM',
    'RASPPI',
    'PRINTER',
    'PRINTERPRODUCT',
    'PRINTERPRODUCTOPT',
    'PRODUCT',
    'CATEGORY',
    'PRODUCTOPT',
    'CATEGORYDEP',
    'PRESELECT',
    'PRESELECTOPT',
    'OFFER',
    'OFFERPRODUCT',
    'OFFERPRODUCTOPT',
    'OFFERPERIOD',
    'EXTRA',
    'EXTRAPRODUCT',
    'EXTRAPRODUCTOPT',
    'EXTRAPERIOD',
];

/** What a guest sees of the venue and the own table, and a customer of the venue and the own orders. */
export const VISITOR_SCOPE: Scope = {
    ...Object.fromEntries(PUBLIC.map(table => [table, `venue = @place AND ${CHANGED}`])),
    PLACE: `objid = @place AND ${CHANGED}`,
    // The certificate holds the key that signs the venue's invoices.
    PLACELINK: `venue = @place AND ${CHANGED} AND json ->> '$.link' <> 'pemcert'`,
    ADDRESS,
    QRCODE: `objid = @qrcode AND ${CHANGED}`,
    EXTRATABLE: `qrcode = @qrcode AND ${CHANGED}`,
    ASKWAITER: `qrcode = @qrcode AND ${CHANGED} AND updated >= @evening`,
    TICKET: `objid IN (${VISITED_IDS}) AND ${CHANGED}`,
    ...Object.fromEntries(TICKET_FAMILY.map(table => [table, `root IN (${VISITED_IDS}) AND ${CHANGED}`])),
    PAYMENT: `ticket IN (${OWN}) AND ${CHANGED}`,
    INVOICEBUSINESS: `venue = @place AND (maker = @session AND ${CHANGED} OR objid IN (
        SELECT client FROM TICKETINVOICE WHERE root IN (${OWN}) AND (${CHANGED} OR INVOICEBUSINESS.stamp > @since)
        UNION SELECT client FROM TICKETCHANGE WHERE root IN (${OWN}) AND (${CHANGED} OR INVOICEBUSINESS.stamp > @since)
    ))`,
    SESSION: `objid IN (SELECT session FROM TICKET WHERE objid IN (${VISITED_IDS}) AND ${CHANGED}
        UNION SELECT paidby FROM TICKET WHERE objid IN (${VISITED_IDS}) AND ${CHANGED}
        UNION SELECT session FROM ASKWAITER WHERE qrcode = @qrcode AND ${CHANGED} AND updated >= @evening)`,
};

/** What a guest needs to know its table, before it follows it. */
export const ARRIVAL_SCOPE: Scope = {
    QRCODE: VISITOR_SCOPE.QRCODE,
    PLACE: VISITOR_SCOPE.PLACE,
};
