/*
 * Builds the rows of two demo venues in memory, with their people, menus, floors and trade.
 * `demoVenue` writes from the ground up, because later rows refer to the ids of earlier ones. Past
 * and open orders become plans, which `writeTrade` turns into tickets, invoices and till records.
 * One `DemoRows` and one `Random` pass through all of it, so another row or another draw early on
 * can shift the ids and the chance of what follows.
 */
import type { TableName } from '@wire/tables';
import { writeCatalogue } from './catalogue';
import { writeExtras } from './extras';
import { ESQUINA_AREAS, IZARRA_AREAS, writeFloor } from './floor';
import { DAY, HOUR, onDayOf } from './local-time';
import { ESQUINA } from './menu-esquina';
import { IZARRA } from './menu-izarra';
import { Orders } from './orders';
import { pastOrders } from './past';
import { IZARRA_OWNER, OWNER, TEAM, WAITER, writeClients, writeDevice, writeUser } from './people';
import { openOrders } from './present';
import { Random } from './random';
import { DemoRows, type DemoTables } from './rows';
import { ESQUINA_OPTIONS, IZARRA_OPTIONS, writeLinks, writeOptions, writePrinters } from './settings';
import { companyTaxId } from './tax-id';
import { Numbers, writeTickets, type Plan } from './tickets';
import { writeAccountInvoices, writeTill } from './till';
import type { Venue } from './venue';

export { updateRows, type DemoRow, type DemoTables } from './rows';

export interface DemoOptions {
    /** The same seed and time give the same data, but for the access codes of the tables. */
    readonly seed?: number;
    /** How many times as many products and orders as the usual venue has: see `BIG_VENUE`. */
    readonly size?: number;
    /** Over how many days, today included, the orders are spread. */
    readonly days?: number;
    /** The moment that the data leads up to, in milliseconds. */
    readonly now?: number;
}

export interface Demo {
    /** All rows. `objid` counts from 1 in each table, and references name them. */
    readonly tables: DemoTables;
    /** The id of "Bar La Esquina" among the PLACE rows. */
    readonly place: number;
    /** The USER rows of the two accounts that people sign in with: `owner@zentabo.example` and `waiter@zentabo.example`. */
    readonly owner: number;
    readonly waiter: number;
}

/** 3,000 products and 15,000 tickets, about 100,000 rows, all of them recent enough to be loaded. */
export const BIG_VENUE: DemoOptions = { size: 40, days: 6 };

/**
 * Past orders over the whole calendar, not per day, before `size` multiplies them: 40 makes
 * 15,000.
 */
const ORDERS = 375;

/** The demo venue "Bar La Esquina" up to this moment, and a second one where its owner helps out. */
export function demoVenue({ seed = 1, size = 1, days = 22, now = Date.now() }: DemoOptions = {}): Demo {
    const rows = new DemoRows();
    const random = new Random(seed);
    // Counting back from noon keeps to the right day when the clocks change: 24 hours earlier is
    // then 11:00 or 13:00, whereas from midnight it could be 23:00, one day too far back.
    const noon = onDayOf(now, 12 * HOUR);
    // Starts of the days, oldest first: with 22 days, index 0 lies 21 days back and index 21 is
    // today.
    const calendar = Array.from({ length: days }, (_, index) => onDayOf(noon - (days - 1 - index) * DAY, 0));
    const [since] = calendar;
    // The time given to the set-up of both venues, 40 days before the first day with orders.
    const opened = since - 40 * DAY;
    const owner = writeUser(rows, opened, OWNER);
    const team = TEAM.map(person => writeUser(rows, opened, person));
    // `team` has the order of `TEAM`, so the index fits both; `WAITER` must be the very object in
    // that list, as `indexOf` compares by identity.
    const waiter = team[TEAM.indexOf(WAITER)];
    writeHome(rows, owner, opened);

    // Writes the first PLACE row, so its id is 1, which the test of the big venue relies on.
    const place = writeEsquina(rows, random, owner, opened);
    team.forEach((user, index) => {
        const { email, photo } = TEAM[index];
        rows.add('STAFF', opened, { place, status: 'AC', user, email, photo: photo && `${photo}.webp` });
    });
    // Products come in whole menus, at least one, while orders follow `size` more finely: 0.4
    // gives one menu and 150 past orders.
    const catalogue = writeCatalogue(rows, place, ESQUINA, opened, Math.max(1, Math.round(size)));
    const tables = writeFloor(rows, place, ESQUINA_AREAS, opened);
    writeOptions(rows, place, opened, ESQUINA_OPTIONS);
    writeLinks(rows, place, opened, {
        homepage: 'https://laesquina.example/',
        instagram: 'https://fotos.example/laesquina',
    });
    writePrinters(rows, place, opened, catalogue);
    const account = { place, status: 'AC', firstname: OWNER.firstname, lastname: OWNER.lastname };
    rows.add('PAYPAL', opened, { ...account, email: 'cobros@laesquina.example' });
    const clients = writeClients(rows, random, place, opened);
    // Making this object also writes rows, for extras, devices and accounts. It needs the
    // catalogue, the tables and the clients first, since the first account belongs to the first
    // client.
    const venue: Venue = {
        place,
        catalogue,
        tables,
        clients,
        takesPayPal: true,
        reportsTo: [],
        taxid: '',
        extras: writeExtras(rows, place, ESQUINA, catalogue, tables, opened),
        devices: [
            writeDevice(rows, opened, owner, place, 'till-bar'),
            writeDevice(rows, opened, waiter, place, 'handheld-1'),
            writeDevice(rows, opened, team[1], place, 'handheld-2'),
        ],
        accounts: [
            {
                id: rows.add('PAYACCOUNT', opened, {
                    place,
                    status: 'AC',
                    name: 'Gestoría Ríos Altos',
                    isbusiness: true,
                    client: clients[0].id,
                }),
                client: clients[0],
            },
            {
                id: rows.add('PAYACCOUNT', opened, { place, status: 'AC', name: 'Peña El Tranvía', isbusiness: false }),
                client: null,
            },
        ],
    };
    const orders = new Orders(random, catalogue);
    const past = pastOrders(rows, random, venue, orders, calendar, Math.round(size * ORDERS), now);
    writeTrade(rows, random, venue, [...past, ...openOrders(rows, venue, orders, now)], calendar, now);

    writeIzarra(rows, random, owner, opened, calendar, now);
    return { tables: rows.tables, place, owner, waiter };
}

/**
 * Tickets and account invoices take their bill numbers from one `Numbers`, so neither repeats what
 * the other has used; each venue starts with a new one. Invoices and till come after the tickets,
 * as both are drawn up from them.
 */
function writeTrade(
    rows: DemoRows,
    random: Random,
    venue: Venue,
    plans: readonly Plan[],
    calendar: readonly number[],
    now: number,
): void {
    const numbers = new Numbers();
    const tickets = writeTickets(rows, random, venue, plans, numbers);
    writeAccountInvoices(rows, tickets, numbers);
    writeTill(rows, random, venue, tickets, calendar, now);
    // A later ticket overwrites an earlier one, so `last` ends as the time of the client's final
    // ticket in the list.
    for (const { plan } of tickets) if (plan.client) rows.row('INVOICEBUSINESS', plan.client.id).last = stamp(plan.at);
}

/**
 * UTC down to the second, cut off and not rounded: 1999 becomes `1970-01-01 00:00:01`.
 */
const stamp = (at: number): string => new Date(at).toISOString().slice(0, 19).replace('T', ' ');

type Address = readonly [formatted: string, door: string | null, latitude: string, longitude: string];

function writeAddress(rows: DemoRows, at: number, [formatted, door, latitude, longitude]: Address): number {
    return rows.add('ADDRESS', at, { formatted, door, latitude, longitude, accuracy: 20, timezone: 'Europe/Madrid' });
}

function writeHome(rows: DemoRows, user: number, at: number): void {
    const address = writeAddress(rows, at, [
        'Calle del Laurel, 19, 47003 Valladolid, España',
        '2.º A',
        '41.6489',
        '-4.7316',
    ]);
    rows.add('USERADDRESS', at, { status: 'AC', user, address });
}

/**
 * The venue's address and its fiscal one say the same but are two rows, so one can change without
 * the other.
 */
function writeEsquina(rows: DemoRows, random: Random, user: number, at: number): number {
    const formatted = 'Calle del Olmo, 12, 47001 Valladolid, España';
    return rows.add('PLACE', at, {
        status: 'AC',
        user,
        name: 'Bar La Esquina',
        description: 'Raciones, vermut de grifo y terraza al sol.',
        photo: 'venue-corner.webp',
        logo: 'venue-logo.png',
        phone: '+34 555 010 100',
        business: 'Olmedo y Compañía Hostelería, S.L.',
        company: true,
        activity: '167320',
        taxid: companyTaxId(random),
        address: writeAddress(rows, at, [formatted, null, '41.6523', '-4.7245']),
        fiscal: writeAddress(rows, at, [formatted, null, '41.6523', '-4.7245']),
    });
}

/** A small tavern that belongs to somebody else. All its bills have gone to both tax services. */
function writeIzarra(
    rows: DemoRows,
    random: Random,
    helper: number,
    opened: number,
    calendar: readonly number[],
    now: number,
): void {
    const user = writeUser(rows, opened, IZARRA_OWNER);
    // Drawn once and kept, because the row and the `Venue` need the same number and another call
    // would draw again.
    const taxid = companyTaxId(random);
    const formatted = 'Calle de la Ribera, 7, 48005 Bilbao, Bizkaia, España';
    const place = rows.add('PLACE', opened, {
        status: 'AC',
        user,
        name: 'Taberna Izarra',
        description: 'Pintxos y txakoli.',
        photo: 'venue-tavern.webp',
        phone: '+34 555 020 200',
        business: 'Izarra Taberna, S.L.',
        company: true,
        activity: '167320',
        taxid,
        address: writeAddress(rows, opened, [formatted, null, '43.2567', '-2.9237']),
        fiscal: writeAddress(rows, opened, [formatted, null, '43.2567', '-2.9237']),
    });
    // `helper` is the owner of the first venue, so that one account belongs to two venues.
    rows.add('STAFF', opened, { place, status: 'AC', user: helper, email: OWNER.email });
    const catalogue = writeCatalogue(rows, place, IZARRA, opened, 1);
    writeOptions(rows, place, opened, IZARRA_OPTIONS);
    const venue: Venue = {
        place,
        catalogue,
        taxid,
        extras: [],
        clients: [],
        accounts: [],
        takesPayPal: false,
        reportsTo: ['SII', 'BAI'],
        tables: writeFloor(rows, place, IZARRA_AREAS, opened),
        devices: [writeDevice(rows, opened, user, place, 'till-izarra')],
    };
    // At most four days, fewer when the calendar is shorter; `size` has no part in the 24 orders.
    const recent = calendar.slice(-4);
    const plans = pastOrders(rows, random, venue, new Orders(random, catalogue), recent, 24, now);
    // No open orders are added, so what `pastOrders` gives is all the trade here.
    writeTrade(rows, random, venue, plans, recent, now);
}

/** How many rows a venue has, by table. */
export function countRows(tables: DemoTables): Readonly<Record<TableName, number>> {
    // `Object.fromEntries` forgets the table names in its type, which the cast restores; a table
    // without rows counts as 0.
    return Object.fromEntries(Object.entries(tables).map(([name, list]) => [name, list.length])) as Record<
        TableName,
        number
    >;
}
