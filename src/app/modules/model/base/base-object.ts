import type { ChangeAction, ChangeRecord, Relation, Requirement } from '@wire/records';
import type { TableName } from '@wire/tables';
import { uuidv4 } from '@wire/uuid';
import { Observable, Subject } from 'rxjs';
import { isServerId } from './storage';
import type { ModelOptions, ModelSurroundings, PendingChange, Row } from './surroundings';

/** What a reference field of an object stands on; entries without `item` are left out of the change record. */
export interface Dependency {
    readonly item: BaseObject | null;
    readonly relation_info: { to: string | null; by: string };
}

const NO_OPTIONS: ModelOptions = {};

/**
 * The root of the object model: the identity by which server and device know an object, and the way of its local
 * changes into change records.
 */
export abstract class BaseObject {
    /** A record of this object is being completed. */
    protected _toCommit = false;
    /** A record has been handed on, and no server row for the object has come since. */
    protected _inCommit = false;
    protected _toInsert: boolean;
    protected _toUpdate = false;
    /** The object's insert has been handed on: what it owns may follow, and itself too, under its own identifier. */
    protected _isSent = false;
    protected _isLoaded = false;
    protected _isCatalog = false;
    protected _isVolatile: boolean;
    protected _options: ModelOptions;
    private _identifier: string | null = null;
    private _updated: Subject<void> | null = null;

    constructor(
        readonly table: TableName,
        public objid: string | null,
        readonly data: ModelSurroundings,
        options?: ModelOptions | null,
    ) {
        this._options = options ?? NO_OPTIONS;
        this._isVolatile = this._options.volatile === true;
        this._toInsert = !this._isVolatile && objid === null;
    }

    /** The fields to send, read when the record is completed. */
    abstract get Change(): Record<string, unknown>;
    abstract get Depend(): Record<string, Dependency>;
    /** The objects owned by this one and committed together with it. */
    abstract get Children(): readonly BaseObject[];
    abstract OnUpdate(row: Row): boolean;
    abstract DoRefresh(table: TableName, now?: boolean): void;

    /** The identifier that the object has before the server gives it one, made when it is first read. */
    get _uuid(): string {
        return (this._identifier ??= uuidv4());
    }

    set _uuid(value: string | null) {
        this._identifier = value;
    }

    /** Whether that identifier exists already; asking for it would make one. */
    get HasUuid(): boolean {
        return this._identifier !== null;
    }

    /** The key under which registries and lists hold the object. */
    get objref(): string {
        return isServerId(this.objid) ? this.objid : this._uuid;
    }

    get ctgref(): string | null {
        return null;
    }

    get IsCatalog(): boolean {
        return this._isCatalog;
    }

    set IsCatalog(value: boolean) {
        this._isCatalog = value;
    }

    get IsLoaded(): boolean {
        return this._isLoaded;
    }

    set IsLoaded(value: boolean) {
        this._isLoaded = value;
    }

    /** The object holds changes that are in no change record yet. */
    get IsChanged(): boolean {
        return this._toInsert || this._toUpdate;
    }

    get InCommit(): boolean {
        return this._inCommit;
    }

    get IsVolatile(): boolean {
        return this._isVolatile;
    }

    /** Fires when a server row has changed the object. */
    get OnUpdated(): Observable<void> {
        return (this._updated ??= new Subject<void>());
    }

    protected _EmitUpdated(): void {
        this._updated?.next();
    }

    /** Called when the object's last relation has gone. */
    OnDestroy(): void {}

    DoUpdate(): void {
        console.error('[ERROR] Can only force updates for session instances');
    }

    OnChange(row: Row): void {
        if (row.table !== this.table) return;
        if (!this.OnUpdate(row)) return;
        this.DoRefresh(this.table);
        this._EmitUpdated();
    }

    get Relation(): Relation {
        return this.objid ? { table: this.table, objid: this.objid } : { table: this.table, _uuid: this._uuid };
    }

    get Requires(): Record<string, Requirement> {
        const requires: Record<string, Requirement> = {};
        for (const [name, { item, relation_info }] of Object.entries(this.Depend)) {
            if (!item) continue;
            // What an object needs that the server has already can hold nothing up.
            const nested = item.objid ? {} : item.Requires;
            requires[name] = { intofrom: relation_info, relation: item.Relation, requires: nested };
        }
        return requires;
    }

    /** The change records of this object and of what it owns, its own first. */
    get Commit(): PendingChange[] {
        if (this._isCatalog) return [];
        const changes: PendingChange[] = [];
        this._CollectChanges(changes);
        return changes;
    }

    protected _CollectChanges(changes: PendingChange[]): void {
        if (this._isCatalog || !(this._toInsert || this._isLoaded || this._isSent)) return;
        if (!this._isLoaded && this._toInsert) this._Register();
        if (this._toInsert || this._toUpdate) {
            this._toCommit = this._inCommit = true;
            const record = this._CompleteRecord().catch(error => {
                this._toCommit = this._inCommit = false;
                throw error;
            });
            changes.push({ item: this, record });
        }
        for (const child of this.Children) child._CollectChanges(changes);
    }

    /** Commits the object and what it owns; false when the records were refused. */
    async DoCommit(force = false): Promise<boolean> {
        const changes = this.Commit;
        if (!changes.length) console.warn('[DATAOBJECT] Could not commit. Nothing to be commited.');
        this.data.PushChange(changes);
        return this.data.CommitChanges(force);
    }

    /** The record is on its way to the server, and to the disk, which may take longer. */
    OnAccepted(_record: ChangeRecord): void {}

    /** The record could not be handed on: the object holds its changes again, as before the commit. */
    OnRefused(record: ChangeRecord): void {
        this._toCommit = this._inCommit = false;
        if (record.entrynfo._actn === 'do_insert') {
            this._toInsert = true;
            this._isSent = false;
        } else this._toUpdate = true;
    }

    protected abstract _Register(): void;
    /** What has to be read before the fields can be sent, such as a new picture. */
    protected abstract _PrepareChange(): Promise<void>;
    /** The names of the fields to store, or null for all. */
    protected abstract get _ChangedFields(): string[] | null;
    /** The local changes are in a record now. */
    protected abstract _ChangesTaken(record: ChangeRecord): void;

    private async _CompleteRecord(): Promise<ChangeRecord | null> {
        await this._PrepareChange();
        // From here to the end nothing waits, so that no change can slip between the record and the cleared marks.
        if (!this._toInsert && !this._toUpdate) {
            this._toCommit = false;
            return null;
        }
        const action: ChangeAction = this._toInsert ? 'do_insert' : 'do_update';
        const relation = this.Relation;
        const identity = this.objid ? { objid: this.objid } : { _uuid: this._uuid };
        const entrynfo = { ...this.Change, table: this.table, _actn: action, ...identity };
        const record: ChangeRecord = { relation, entrynfo, requires: this.Requires };
        const changed = action === 'do_update' && this._ChangedFields;
        if (changed) record.changed = changed;
        if (this._toInsert) this._isSent = true;
        this._toInsert = this._toUpdate = this._toCommit = false;
        this._ChangesTaken(record);
        return record;
    }
}
