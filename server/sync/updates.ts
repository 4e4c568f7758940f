import { TABLE_NAMES, type TableName } from '@wire/tables';
import type { Sessions } from '../accounts/sessions';
import type { Caller } from '../rights/caller';
import { isMasked, masked } from '../rights/reading';
import { leftSince } from '../store/left-orders';
import { STAFF_SCOPE } from '../store/scopes';
import type { Row, Store } from '../store/store';
import { Views, type Reader } from '../store/views';

/** The rows of an answer as JSON texts. Those of sessions stand apart, because each reader sees its own one whole. */
interface Rows {
    readonly texts: readonly string[];
    readonly sessions: readonly string[];
}

const SHARED_MOST = 16;

/** Reads what has changed for a reader. */
export class Updates {
    readonly views: Views;
    /** The last answers for staff: after each change, all devices of a venue ask for the same rows. */
    private readonly _shared = new Map<string, Rows>();

    constructor(
        private readonly _store: Store,
        private readonly _sessions: Sessions,
    ) {
        this.views = new Views(_store);
        _store.onChange(() => this._shared.clear());
    }

    since(reader: Reader, caller: Caller, since: number): string[] {
        const rows = this._rows(reader, since);
        const own = `{"table":"SESSION","objid":"${caller.session}",`;
        const others = rows.sessions.filter(json => !json.startsWith(own));
        const changed = since === 0 || others.length < rows.sessions.length;
        return [...(changed ? [JSON.stringify(this.ownSession(caller))] : []), ...others, ...rows.texts];
    }

    /** The caller's own session, the only one whose secret its row may carry. */
    ownSession(caller: Caller): Row {
        const row = this._store.get('SESSION', caller.session)!;
        const updated = this._sessions.lastUse(caller.session) ?? row.updated;
        return { ...row, updated, id: caller.key, deviceid: caller.device };
    }

    private _rows(reader: Reader, since: number): Rows {
        if (reader.scope !== STAFF_SCOPE || since === 0) return this._read(reader, since);
        const key = `${reader.place} ${since}`;
        const known = this._shared.get(key);
        if (known) return known;
        const rows = this._read(reader, since);
        if (this._shared.size >= SHARED_MOST) this._shared.clear();
        this._shared.set(key, rows);
        return rows;
    }

    private _read(reader: Reader, since: number): Rows {
        const texts: string[] = [];
        for (const table of TABLE_NAMES) {
            if (table === 'SESSION') continue;
            // One by one: a long list would exceed the number of arguments that a call can have.
            for (const json of this._readTable(reader, table, since)) texts.push(json);
        }
        if (since > 0 && reader.qrcode) texts.push(...this._left(reader, since));
        return { texts, sessions: this._readTable(reader, 'SESSION', since) };
    }

    /**
     * Orders that were moved to another table: the phones at the old one would go on asking for their money. Their dishes
     * may have been parted off an order that stays there.
     */
    private _left(reader: Reader, since: number): string[] {
        const ids = leftSince(this._store, reader.qrcode!, since).filter(id => !this.views.one(reader, 'TICKET', id));
        const tickets = ids.map(id => this._store.get('TICKET', id)).filter(row => row !== null);
        const units = ids.flatMap(ticket => this._store.find('TICKETPRODUCT', { ticket }));
        return [...tickets, ...units].map(row => JSON.stringify(masked(reader, row)));
    }

    private _readTable(reader: Reader, table: TableName, since: number): string[] {
        const rows = this.views.read(reader, table, since);
        if (!isMasked(reader, table)) return rows;
        return rows.map(json => JSON.stringify(masked(reader, JSON.parse(json) as Row)));
    }
}
