/*
 * Brings a database to the shape that the server needs, in one transaction. The server's own
 * tables grow by numbered steps, of which only those not yet run are executed. The shared tables
 * have no version: each run compares them with their description and adds the columns and indexes
 * that they lack, but drops or retypes nothing. Notes about unsigned tickets are filled in last,
 * because they read the shared tables and write to one of the server's own.
 */
import { TABLES, TABLE_NAMES, type TableName } from '@wire/tables';
import type { Database } from 'better-sqlite3';
import { StartFault } from '../start-fault';
import { LISTED_BY } from './family';

/** What has not ended yet. A search finds its index by these very words. */
export const IS_OPEN = `status NOT IN ('PD', 'CC', 'DE')`;
/** A unit whose money waits to be given back. */
export const IS_OWED = `status = 'UN'`;

/**
 * The server's own tables, one step a version. A step that has been released is never edited.
 * The 48 shared tables are no part of this: `alignTables` makes them follow their description.
 */
const MIGRATIONS = [
    `CREATE TABLE meta (name TEXT PRIMARY KEY, value) WITHOUT ROWID;
     CREATE TABLE account (
         user INTEGER PRIMARY KEY, email TEXT NOT NULL COLLATE NOCASE UNIQUE, salt BLOB, hash BLOB, mailed INTEGER NOT NULL
     );
     CREATE TABLE session_key (
         hash BLOB PRIMARY KEY, session INTEGER NOT NULL, device TEXT NOT NULL, user INTEGER, qrcode INTEGER,
         access TEXT, used INTEGER NOT NULL, ended TEXT
     ) WITHOUT ROWID;
     CREATE INDEX session_key_session ON session_key (session);
     CREATE INDEX session_key_user ON session_key (user);
     CREATE TABLE letter (hash BLOB PRIMARY KEY, kind TEXT NOT NULL, user INTEGER NOT NULL, email TEXT, until INTEGER NOT NULL)
         WITHOUT ROWID;
     CREATE TABLE device (calc TEXT PRIMARY KEY, uuid TEXT NOT NULL) WITHOUT ROWID;
     CREATE TABLE number (venue INTEGER, series TEXT, letter TEXT, last INTEGER NOT NULL, PRIMARY KEY (venue, series, letter))
         WITHOUT ROWID;
     CREATE TABLE last_change (venue INTEGER, series TEXT, change INTEGER NOT NULL, PRIMARY KEY (venue, series)) WITHOUT ROWID;
     CREATE TABLE alias (tbl TEXT, uuid TEXT, objid INTEGER NOT NULL, PRIMARY KEY (tbl, uuid)) WITHOUT ROWID;
     CREATE TABLE guest_order (ticket INTEGER PRIMARY KEY);
     CREATE TABLE order_number (venue INTEGER, day TEXT, last INTEGER NOT NULL, PRIMARY KEY (venue, day)) WITHOUT ROWID;`,
    `CREATE TABLE activity (
         id INTEGER PRIMARY KEY, venue INTEGER NOT NULL, date TEXT NOT NULL, number TEXT, entry TEXT NOT NULL, hash BLOB NOT NULL
     );
     CREATE INDEX activity_venue ON activity (venue);
     CREATE INDEX activity_date ON activity (venue, date);
     CREATE INDEX activity_number ON activity (venue, number);
     CREATE TABLE checkout (id TEXT PRIMARY KEY, until INTEGER NOT NULL, json TEXT NOT NULL) WITHOUT ROWID;`,
    `ALTER TABLE guest_order ADD COLUMN priced INTEGER NOT NULL DEFAULT 0;`,
    `CREATE TABLE new_unit (unit INTEGER PRIMARY KEY, accepted INTEGER NOT NULL);`,
    `ALTER TABLE new_unit ADD COLUMN ordered INTEGER NOT NULL DEFAULT 0;`,
    `CREATE TABLE slip (id INTEGER PRIMARY KEY, json TEXT NOT NULL);`,
    `DROP INDEX IF EXISTS TICKET_paidon;`,
    `CREATE TABLE refused_order (
         id TEXT PRIMARY KEY, venue INTEGER NOT NULL, session INTEGER NOT NULL, at INTEGER NOT NULL, records TEXT NOT NULL
     ) WITHOUT ROWID;
     CREATE INDEX refused_order_venue ON refused_order (venue);`,
    `ALTER TABLE guest_order ADD COLUMN due INTEGER NOT NULL DEFAULT 0;`,
    `CREATE TABLE late_payment (
         id INTEGER PRIMARY KEY AUTOINCREMENT, venue INTEGER NOT NULL, ticket INTEGER NOT NULL, closing INTEGER NOT NULL
     );
     CREATE INDEX late_payment_venue ON late_payment (venue);`,
    `ALTER TABLE late_payment ADD COLUMN back REAL NOT NULL DEFAULT 0;`,
    `ALTER TABLE late_payment ADD COLUMN cash REAL NOT NULL DEFAULT 0;`,
    `CREATE TABLE left_order (
         qrcode INTEGER NOT NULL, ticket INTEGER NOT NULL, stamp INTEGER NOT NULL, PRIMARY KEY (qrcode, ticket)
     ) WITHOUT ROWID;`,
];
/** The version from which on each ticket that waits for a signed document is noted. */
const NOTES_UNSIGNED = 9;
/**
 * The values fill `ticket`, `priced` and `due` by position. A later step that adds a column to
 * `guest_order` would make this insert fail when a database from before version 9 is upgraded, as
 * SQLite wants a value for each column. Tickets that are noted already keep their row.
 */
const NOTE_UNSIGNED = `INSERT OR IGNORE INTO guest_order SELECT DISTINCT TICKETCHANGE.root, 1, 0
    FROM PLACEOPT JOIN TICKETCHANGE ON TICKETCHANGE.venue = PLACEOPT.venue AND TICKETCHANGE.created >= PLACEOPT.updated
    WHERE PLACEOPT.json ->> '$.opkey' = 'optionBaiEnabled' AND PLACEOPT.json ->> '$.value' = '1'
        AND NOT EXISTS (SELECT 1 FROM TICKETBAI WHERE tckchg = TICKETCHANGE.objid)
        AND TICKETCHANGE.json ->> '$.reason' <> 'T'`;

export function migrate(db: Database): void {
    // SQLite starts a new database at 0, so that it runs through all steps. One at version 8 goes
    // on with the ninth, at index 8.
    const version = db.pragma('user_version', { simple: true }) as number;
    // Without this check no step would run for a newer database, yet its version would be set
    // back, and the newer server would later repeat steps that it has already done.
    if (version > MIGRATIONS.length) {
        throw new StartFault(
            'A newer version of Zentabo has written the data folder. Start that version again, or a later one.',
        );
    }
    // The version number is rolled back along with the tables. If a step fails, the next start
    // finds the old state and tries again from there.
    db.transaction(() => {
        for (const step of MIGRATIONS.slice(version)) db.exec(step);
        db.pragma(`user_version = ${MIGRATIONS.length}`);
        for (const table of TABLE_NAMES) alignTable(db, table);
        // Has to follow the alignment, which creates the tables and columns that the statement
        // searches. It also needs the `due` column from the ninth step.
        if (version < NOTES_UNSIGNED) db.exec(NOTE_UNSIGNED);
    })();
}

/** The fields with a column of their own, for searching. Everything else stands only in the row's JSON text. */
export const columnsOf = (table: TableName): readonly string[] => COLUMNS.get(table)!;

const COLUMNS = new Map(
    TABLE_NAMES.map(table => {
        const fields = Object.entries(TABLES[table].fields);
        // References, times and the status get columns; a name, for example, has to be read from
        // the JSON text. The set below keeps `created` and `updated` from appearing twice where
        // the fields list them as well.
        const searched = fields.filter(([name, { type }]) => type === 'ref' || type === 'time' || name === 'status');
        return [table, [...new Set(['created', 'updated', ...searched.map(([name]) => name)])]];
    }),
);

/** Searches beyond those for children by their parent. */
const SEARCHED: Partial<Record<TableName, readonly string[]>> = {
    ASKWAITER: ['ticket'],
    PLACE: ['address', 'fiscal'],
    TICKET: ['session', 'qrcode, created', 'venue, created', 'venue, updated', 'venue, paidon'],
};

/** What is still to be done is little, however many years a venue has sold: open tickets, and money to give back. */
const STILL_TO_DO: Partial<Record<TableName, string>> = {
    TICKET: `CREATE INDEX IF NOT EXISTS TICKET_open ON TICKET (venue) WHERE ${IS_OPEN}`,
    TICKETPRODUCT: `CREATE INDEX IF NOT EXISTS TICKETPRODUCT_owed ON TICKETPRODUCT (venue) WHERE ${IS_OWED}`,
};

function alignTable(db: Database, table: TableName): void {
    // Holds only what all shared tables have in common. The columns of a single table are added
    // below, for a new table as well as for an old one.
    db.exec(`CREATE TABLE IF NOT EXISTS "${table}" (
        objid INTEGER PRIMARY KEY, uuid TEXT, venue INTEGER, root INTEGER, maker INTEGER, stamp INTEGER NOT NULL,
        created TEXT NOT NULL, updated TEXT NOT NULL, json TEXT NOT NULL
    )`);
    const present = new Set((db.pragma(`table_info("${table}")`) as { name: string }[]).map(({ name }) => name));
    for (const name of columnsOf(table)) {
        // `created` and `updated` always stop here, since the statement above has made them. The
        // type lookup below therefore works even for a table whose fields do not list them.
        if (present.has(name)) continue;
        const type = TABLES[table].fields[name].type === 'ref' ? 'INTEGER' : 'TEXT';
        db.exec(`ALTER TABLE "${table}" ADD COLUMN "${name}" ${type}`);
        // A new column is null in the rows that are there already, so it is filled from their JSON
        // text. An id written as "42" becomes the number 42, and a missing value stays null.
        db.exec(`UPDATE "${table}" SET "${name}" = CAST(json ->> '$.${name}' AS ${type})`);
    }
    db.exec(`CREATE UNIQUE INDEX IF NOT EXISTS "${table}_uuid" ON "${table}" (uuid) WHERE uuid IS NOT NULL`);
    db.exec(`CREATE INDEX IF NOT EXISTS "${table}_venue" ON "${table}" (venue, stamp)`);
    db.exec(`CREATE INDEX IF NOT EXISTS "${table}_root" ON "${table}" (root) WHERE root IS NOT NULL`);
    // The columns must exist by now. An entry such as 'venue, paidon' gives the name
    // `TICKET_venue_paidon`, which queries demand with `INDEXED BY`: they fail if it is renamed or
    // removed. Only the first comma is replaced, so an entry can have two columns at most.
    for (const columns of [...LISTED_BY.get(table)!.map(({ by }) => by), ...(SEARCHED[table] ?? [])]) {
        const name = `${table}_${columns.replace(', ', '_')}`;
        db.exec(`CREATE INDEX IF NOT EXISTS "${name}" ON "${table}" (${columns})`);
    }
    // An index that exists is left as it is. After a change to `IS_OPEN` or `IS_OWED`, old
    // databases would keep the index with the former condition until a step drops it.
    if (STILL_TO_DO[table]) db.exec(STILL_TO_DO[table]);
}
