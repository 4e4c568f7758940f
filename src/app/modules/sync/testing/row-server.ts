/*
 * Plays the server in memory, behind the same `Transport` function that a network would offer.
 * Each request is logged, then answered by a test's own handler or by `_answer`. Sent changes go
 * through `_apply` to `Put`, which stamps the row with a counting clock and wakes the calls that
 * wait. Synchronising compares those stamps with the client's last timestamp to find what is new
 * to it.
 */
import type { ChangeRecord, Relation, SynchronizeAnswer, UpdateRow } from '@wire/records';
import { toServerTime } from '@wire/time';
import type { Transport } from '../../common/transport';
import type { LeftWork } from '../stored-changes';

interface Call {
    readonly path: string;
    readonly query: URLSearchParams;
    readonly body: unknown;
}

/**
 * The least of a server that the synchronisation can work with: it keeps rows and knows nothing of rights or tables. A
 * test reads what arrived in `calls`, and answers in the server's place with `answers`.
 */
export class RowServer {
    readonly calls: Call[] = [];
    /** From a path to what is answered there next. */
    readonly answers = new Map<string, (call: Call) => object | Promise<object> | undefined>();
    /**
     * The key is table and identifier, such as `TICKET@101`; `_stamps` uses the same keys.
     */
    readonly rows = new Map<string, UpdateRow>();
    /** How often each object's own identifier was inserted. */
    readonly inserts = new Map<string, number>();
    private readonly _stamps = new Map<string, number>();
    private readonly _keys = new Map<string, string>();
    /**
     * From a client's `_uuid` to the `objid` given for it. This lets a request that arrives twice
     * find its row again.
     */
    private readonly _uuids = new Map<string, string>();
    private readonly _connections = new Set<string>();
    /**
     * For each client, the function that ends its waiting call.
     */
    private _held = new Map<string, () => void>();
    /**
     * Clients whose cancel came while no call of theirs was waiting; their next synchronisation
     * does not wait and uses the entry up.
     */
    private _cancelled = new Set<string>();
    /**
     * Seconds, but moved on by one with each `Put` and not by real time, so that no two writes
     * share a stamp.
     */
    private _clock = Math.floor(Date.now() / 1000);
    private _lastId = 100;

    CallsTo(path: string): Call[] {
        return this.calls.filter(call => call.path === path);
    }

    /** Changes a row as another device would. */
    Put(table: string, objid: string, fields: object): UpdateRow {
        const key = `${table}@${objid}`;
        const stamp = ++this._clock;
        const updated = toServerTime(stamp * 1000);
        const before = this.rows.get(key) ?? { created: updated };
        const row = { ...before, ...fields, table, objid, _actn: 'do_update', updated } as UpdateRow;
        this.rows.set(key, row);
        this._stamps.set(key, stamp);
        this._held.forEach(answer => answer());
        return row;
    }

    /** Forgets all connections, as after a restart of the server. */
    DropConnections(): void {
        this._connections.clear();
    }

    readonly Transport: Transport = async (input, init) => {
        const { pathname, searchParams } = new URL(String(input));
        const body = init?.body ? JSON.parse(String(init.body)) : undefined;
        const call = { path: pathname.split('/zbo-server/')[1] ?? pathname, query: searchParams, body };
        this.calls.push(call);
        // A handler that gives undefined, at once or later, leaves the request to `_answer`.
        const answer = (await this.answers.get(call.path)?.(call)) ?? (await this._answer(call, init?.signal ?? null));
        return new Response(JSON.stringify(answer), { headers: { 'content-type': 'application/json' } });
    };

    private async _answer(call: Call, signal: AbortSignal | null): Promise<object> {
        const client = `${call.query.get('device')} ${call.query.get('session')}`;
        switch (call.path) {
            case 'model/conn/create.php':
            case 'model/conn/update.php':
                this._connections.add(client);
                break;
            case 'model/conn/delete.php':
                this._connections.delete(client);
                break;
            case 'model/conn/cancel.php':
                if (this._held.has(client)) this._held.get(client)!();
                else this._cancelled.add(client);
                break;
            case 'device/changes.php': {
                const refused: Relation[] = [];
                for (const change of (call.body as LeftWork).changes) this._apply(change, new Map(), refused);
                return { errorcode: 0, refused };
            }
            case 'model/synchronize.php':
                return this._synchronize(call, client, signal);
        }
        return { errorcode: 0 };
    }

    private async _synchronize(call: Call, client: string, signal: AbortSignal | null): Promise<SynchronizeAnswer> {
        // The timestamp is read as UTC. A missing or unreadable one gives 0, and then every row
        // counts as new.
        const since = Number(Date.parse(`${call.query.get('timestamp')?.replace(' ', 'T')}Z`) / 1000 || 0);
        const answered = new Map<string, string | undefined>();
        const refused: Relation[] = [];
        for (const change of call.body as ChangeRecord[]) this._apply(change, answered, refused);
        const isNew = ([key]: [string, UpdateRow]) => answered.has(key) || this._stamps.get(key)! > since;
        const news = () => [...this.rows].filter(isNew);
        // Only a call that has a timestamp, brings no changes and would get no rows is held back.
        const isHeld = since && !(call.body as unknown[]).length && !news().length;
        if (isHeld && !this._cancelled.has(client)) await this._hold(client, signal);
        this._cancelled.delete(client);
        // `news` is worked out again after the wait, so the row that ended it is in the answer.
        const updates = news().map(([key, row]) => {
            // A row sent with a `_uuid` goes back with it as an insert, which lets the client tie
            // the new `objid` to its own object.
            const _uuid = answered.get(key);
            return { ...row, ...(_uuid && { _uuid, _actn: 'do_insert' as const }) };
        });
        // Looked up after the wait, so connections dropped meanwhile count as well.
        const expired = !this._connections.has(client);
        const timestamp = toServerTime(this._clock * 1000);
        return { errorcode: 0, updates, timestamp, reference: this._clock, expired, refused };
    }

    /**
     * Rows that a change requires must have been applied before it, or be named by `objid`.
     * Otherwise the change is refused before anything of it is stored.
     */
    private _apply(change: ChangeRecord, answered: Map<string, string | undefined>, refused: Relation[]): void {
        const { table, objid, _uuid, _actn: _, ...fields } = change.entrynfo;
        for (const [field, { relation }] of Object.entries(change.requires)) {
            const id = relation.objid ?? this._uuids.get(`${relation._uuid}`);
            if (!id) return void refused.push(change.relation);
            fields[field] = id;
        }
        // The first new `_uuid` gets 101. When the same insert comes again, `_uuids` yields 101,
        // the row is merely written once more, and its count in `inserts` stays at 1.
        let id = objid ?? this._uuids.get(`${_uuid}`);
        if (!id) {
            id = String(++this._lastId);
            this._uuids.set(`${_uuid}`, id);
            this._keys.set(`${_uuid}`, `${table}@${id}`);
            this.inserts.set(`${_uuid}`, (this.inserts.get(`${_uuid}`) ?? 0) + 1);
        }
        this.Put(table, id, fields);
        answered.set(`${table}@${id}`, _uuid);
    }

    /**
     * Ends at a `Put`, a cancel, an abort, a newer call of the same client, or after 20 seconds.
     */
    private _hold(client: string, signal: AbortSignal | null): Promise<void> {
        return new Promise(resolve => {
            const answer = () => {
                clearTimeout(limit);
                this._held.delete(client);
                resolve();
            };
            const limit = setTimeout(answer, 20_000);
            signal?.addEventListener('abort', answer);
            // The earlier call has to end before the new one is entered, because its `answer`
            // deletes the client's entry.
            this._held.get(client)?.();
            this._held.set(client, answer);
        });
    }
}
