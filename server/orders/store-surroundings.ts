import type { InvoiceLetter } from '@wire/invoice-numbers';
import type { ChangeRecord } from '@wire/records';
import type { TableName } from '@wire/tables';
import { NEVER } from 'rxjs';
import type { DataObject } from '../../src/app/modules/model/base/data-object';
import { DocumentChain } from '../../src/app/modules/model/tax/document-chain';
import { MODEL_CLASSES } from '../../src/app/modules/model/model-classes';
import type { Place } from '../../src/app/modules/model/place';
import { Storage } from '../../src/app/modules/model/base/storage';
import type { TicketChange } from '../../src/app/modules/model/ticket-change';
import type {
    LastInvoice,
    ModelOptions,
    ModelSurroundings,
    PendingChange,
} from '../../src/app/modules/model/base/surroundings';
import type { Services } from '../http/answer';
import { storedName } from '../files';
import { lastRecord } from './last-record';
import { GUEST_SERIES } from '../store/numbers';
import type { Row, Store } from '../store/store';
import { zoneOf } from '../zone';

/** What the orders of a venue need of it. Other lists of it grow for years. */
const PLACE_LISTS = { offers: 'OFFER', extras: 'EXTRA', options: 'PLACEOPT', links: 'PLACELINK' } as const;

/** Finds in the server's store what nobody has asked for yet. */
class StoredObjects extends Storage {
    constructor(
        private readonly _data: StoreSurroundings,
        private readonly _store: Store,
    ) {
        super();
    }

    override GetByRef(table: TableName, objid: string | null | undefined, uuid?: string | null): DataObject | null {
        return super.GetByRef(table, objid, uuid) ?? (objid ? this._load(table, objid) : null);
    }

    private _load(table: TableName, objid: string): DataObject | null {
        const row = this._store.get(table, objid);
        if (!row) return null;
        const object = this._data.NewObject(table, objid);
        this.AddObject(object);
        object.OnUpdate((table === 'PLACE' ? this._withLists(row) : row) as never);
        return object;
    }

    /** Of the venue's tickets only the one that is worked on is listed. */
    private _withLists(place: Row): object {
        const lists = Object.entries(PLACE_LISTS).map(([name, table]) => {
            const rows = this._store.find(table, { place: place.objid });
            return [name, rows.filter(({ status }) => status !== 'DE').map(({ objid }) => objid)];
        });
        return { ...place, ...Object.fromEntries(lists), tickets: [this._data.ticket] };
    }
}

/** Signing takes its time, and an order has to be priced before anything else happens: `Repair` signs it afterwards. */
class LaterDocuments extends DocumentChain {
    override async Issue(): Promise<void> {}

    /** The records that it signs. */
    ToSign: ReadonlySet<string> = new Set();

    protected override _IsOwn({ objid }: TicketChange): boolean {
        return this.ToSign.has(objid!);
    }
}

/** Lets the application's own objects work on a venue's rows in the store. */
export class StoreSurroundings implements ModelSurroundings {
    readonly storage: Storage;
    readonly OnRefreshCompleted = NEVER;
    readonly Clock = { Enable: true, OnRefreshTick: NEVER };
    readonly baseURL: string;
    readonly device = 'server';
    readonly serial = GUEST_SERIES.slice(1);
    readonly IsStaff = true;
    readonly timezone: string;
    readonly documents: LaterDocuments = new LaterDocuments(this);
    readonly session = null;
    readonly qrcode = null;
    readonly preferences = null;
    /** False once something that was worked out could not be stored. */
    IsStored = true;
    private _pending: PendingChange[] = [];

    constructor(
        private readonly _services: Services,
        private readonly _venue: string,
        readonly ticket: string,
        private readonly _apply: (records: readonly ChangeRecord[]) => void,
    ) {
        this.storage = new StoredObjects(this, _services.store);
        this.baseURL = _services.site.root;
        this.timezone = zoneOf(_services.store, _venue);
    }

    get place(): Place {
        return this.storage.GetByRef('PLACE', this._venue) as Place;
    }

    NewObject(table: TableName, objid: string | null, options?: ModelOptions): DataObject {
        return new MODEL_CLASSES[table](objid, this, options);
    }

    PushChange(changes: PendingChange[]): void {
        this._pending.push(...changes);
    }

    async CommitChanges(): Promise<boolean> {
        const pending = this._pending;
        this._pending = [];
        const records: ChangeRecord[] = [];
        for (const { record } of pending) {
            const change = await record;
            if (change) records.push(change);
        }
        // The units name the offers that they belong to, and both their ticket.
        const rank = ({ relation }: ChangeRecord) => ['TICKETOFFER', 'TICKET'].indexOf(relation.table);
        records.sort((one, other) => rank(other) - rank(one));
        if (records.length) {
            this.IsStored = false;
            this._apply(records);
            this.IsStored = true;
        }
        return true;
    }

    /** Stores what was changed on stored objects at once, within the transaction that is open. */
    Keep(objects: readonly DataObject[]): void {
        const records = objects
            .filter(({ IsChanged }) => IsChanged)
            .map(object => {
                const { table, objid, Relation: relation, Change } = object;
                return {
                    relation,
                    entrynfo: { ...Change, table, _actn: 'do_update' as const, objid: objid! },
                    requires: {},
                };
            });
        this._apply(records);
    }

    async NextInvoice(letter: InvoiceLetter): Promise<string | null> {
        return this._services.numbers.take(this._venue, GUEST_SERIES, letter);
    }

    async GetLastInvoice(): Promise<LastInvoice | null> {
        return lastRecord({ ...this._services, place: this._venue }, GUEST_SERIES);
    }

    async FetchFile(url: string): Promise<Uint8Array | null> {
        return this._services.site.folder.read('keys', storedName(url) ?? '');
    }

    Warn(text: string): void {
        console.warn(`[ORDERS] venue ${this._venue}: ${text}`);
    }

    // What a device does and a server doesn't.

    async WhenApplied(): Promise<void> {}

    async CreateTicket(): Promise<null> {
        return null;
    }

    /** The store notes it with the document. */
    SetLastInvoice(): void {}

    async LogTicketAction(): Promise<void> {}

    async FetchByObjid(): Promise<{ errorcode: number }> {
        return { errorcode: 3 };
    }

    async DoRequest(): Promise<{ errorcode: number }> {
        return { errorcode: 4 };
    }

    async ReadPicture(): Promise<string | null> {
        return null;
    }
}
