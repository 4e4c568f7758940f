/*
 * Speaks to a server as a device would, but with bare change records instead of the application's
 * model. `insert` and `update` build the records, and a `Follower` sends them with `sync` and
 * merges the answer into its `rows`, from which `all` and `idOf` read. `follow` and `sitDown`
 * return a follower that has its session and has synchronized once, for an account and for a guest
 * at a table. `openVenue` puts these together into a venue, whose parts are created in the order
 * in which they need each other's ids.
 */
import { TicketFlags, UnitEvents, type UnitEvent } from '@wire/flags';
import type { ChangeRecord, Relation, UpdateRow } from '@wire/records';
import type { TableName } from '@wire/tables';
import { randomUUID } from 'node:crypto';
import type { Answer, Device, TestServer } from './serve';

/** The `flags` of a unit to which just this has happened. */
export const events = (...codes: readonly UnitEvent[]): string => UnitEvents.of(...codes);

/** The `flags` of a ticket with just these marks. */
export const ticketFlags = (...names: readonly (typeof TicketFlags.names)[number][]): string =>
    TicketFlags.of(...names);

/** A new object as a device sends it. References to objects that have no id yet go into `needs`. */
export function insert(
    table: TableName,
    values: Record<string, unknown>,
    needs: Record<string, Relation> = {},
    uuid: string = randomUUID(),
): ChangeRecord {
    // The uuid stands both in the relation and in the entry. Other changes can point at the object
    // through `relation` before it has an id, and `idOf` later finds the row that came back by the
    // same uuid.
    const relation = { table, _uuid: uuid };
    return { relation, entrynfo: { ...values, table, _actn: 'do_insert', _uuid: uuid }, requires: requires(needs) };
}

export function update(table: TableName, objid: string, values: Record<string, unknown>): ChangeRecord {
    return { relation: { table, objid }, entrynfo: { ...values, table, _actn: 'do_update', objid }, requires: {} };
}

/**
 * Turns each named relation into the nested form of a change record. `{ area: relation }` becomes
 * `{ area: { intofrom: { to: null, by: 'area' }, relation, requires: {} } }`, and without needs
 * the result is an empty object.
 */
function requires(needs: Record<string, Relation>): ChangeRecord['requires'] {
    const entries = Object.entries(needs);
    return Object.fromEntries(
        entries.map(([field, relation]) => [field, { intofrom: { to: null, by: field }, relation, requires: {} }]),
    );
}

/** A device that follows a venue, a table or its own account, and keeps what it was sent, as the application does. */
export class Follower {
    /**
     * The key is table and id joined without a separator, such as `QRCODE12`. `openVenue` looks
     * rows up by that key, so a change here has to be made there as well.
     */
    readonly rows = new Map<string, UpdateRow>();
    timestamp = '0';
    last: Answer = { errorcode: 0 };

    constructor(
        readonly device: Device,
        public target: { place?: string; table?: string } = {},
        private readonly _access = 'LOGIN',
    ) {}

    async connect(): Promise<this> {
        await this.device.ask('model/conn/create.php', {}, { SESSION: this.device.session });
        return this;
    }

    async sync(...changes: ChangeRecord[]): Promise<UpdateRow[]> {
        const query = { access: this._access, timestamp: this.timestamp, ...this.target };
        this.last = await this.device.ask('model/synchronize.php', query, changes);
        // After an error, timestamp and rows stay as they were, so the next call asks from the
        // same point. The caller gets an empty list and finds the code in `last`.
        if (this.last.errorcode !== 0) return [];
        this.timestamp = this.last.timestamp;
        const updates = this.last.updates as UpdateRow[];
        for (const row of updates) {
            const key = row.table + row.objid;
            const known = this.rows.get(key) ?? ({} as UpdateRow);
            for (const [name, value] of Object.entries(row)) {
                const list = known[name];
                // Lists grow by union: `['1', '2']` and a sent `['2', '3']` give `['1', '2',
                // '3']`, so an entry that is missing from a later answer stays here. Other values
                // are replaced, and fields that the new row lacks keep what they had.
                known[name] = Array.isArray(value) && Array.isArray(list) ? [...new Set([...list, ...value])] : value;
            }
            this.rows.set(key, known);
        }
        return updates;
    }

    /** Takes what is new, without waiting when there is nothing. */
    async catchUp(): Promise<UpdateRow[]> {
        await this.device.ask('model/conn/cancel.php');
        return this.sync();
    }

    all(table: TableName): UpdateRow[] {
        return [...this.rows.values()].filter(row => row.table === table);
    }

    /** The id that the server gave to an object of this device. */
    idOf(change: ChangeRecord): string {
        const found = [...this.rows.values()].find(row => row._uuid === change.relation._uuid);
        if (!found) throw new Error(`no row came back for ${change.relation.table}`);
        return found.objid;
    }
}

/**
 * The random device name keeps two followers of one account apart. Without a password the default
 * of `login` applies. A failed login throws here, before `connect` would send a session that does
 * not exist.
 */
export async function follow(
    server: Pick<TestServer, 'device'>,
    email: string,
    target = {},
    password?: string,
): Promise<Follower> {
    const device = server.device(`BROWSER-${randomUUID()}`);
    const { errorcode } = await device.login(email, password);
    if (errorcode !== 0) throw new Error(`${email} cannot log in: ${errorcode}`);
    const follower = await new Follower(device, target).connect();
    await follower.sync();
    return follower;
}

/**
 * A guest has no account: the session comes from the table's id and authorization, so the row must
 * be one that the server has sent. It has to be set before `connect`, which passes it on.
 */
export async function sitDown(server: TestServer, { objid, authorization }: UpdateRow): Promise<Follower> {
    const device = server.device(`BROWSER-${randomUUID()}`);
    const { session } = await device.ask('guest/access.php', {}, { auth: authorization, table: objid });
    device.session = session;
    const guest = await new Follower(device, { table: objid }, 'GUEST').connect();
    await guest.sync();
    return guest;
}

/** A small venue with a product, two tables and a waiter. */
export async function openVenue(server: TestServer) {
    const owner = await follow(server, 'owner@zentabo.example');
    const venue = insert('PLACE', { name: 'Bar', status: 'AC' });
    await owner.sync(venue);
    // The place goes alone in the first `sync`, because all that follows names it by its id as a
    // plain value.
    const place = owner.idOf(venue);
    owner.target = { place };
    await owner.sync();
    const open = ['optionQrOrders', 'barIsOpen', 'kitIsOpen'];
    await owner.sync(...open.map(opkey => insert('PLACEOPT', { place, opkey, value: '1' })));
    const product = insert('PRODUCT', { place, name: 'Caña', price: '2.50', status: 'AC', type: 'BAR' });
    const area = insert('PLACEAREA', { place, name: 'Sala', status: 'AC' });
    // The area is sent together with its tables and has no id yet, so they refer to it through
    // `needs`. The staff entry below refers to the invited user in the same way.
    const tables = ['1', '2'].map(number =>
        insert('QRCODE', { place, status: 'PA', number, authorization: null }, { area: area.relation }),
    );
    const invited = insert('USER', { email: 'waiter@zentabo.example' });
    const member = { place, status: 'AC', email: 'waiter@zentabo.example', user: null };
    await owner.sync(product, area, ...tables, invited, insert('STAFF', member, { user: invited.relation }));
    // The waiter can follow the place only after the `sync` above has made the user and the staff
    // entry.
    const waiter = await follow(server, 'waiter@zentabo.example', { place });
    const rows = tables.map(table => owner.rows.get(`QRCODE${owner.idOf(table)}`)!);
    return { owner, waiter, place, product: owner.idOf(product), tables: rows };
}
