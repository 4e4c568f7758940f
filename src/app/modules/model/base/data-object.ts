import type { ChangeRecord } from '@wire/records';
import { fromServerTime, toServerTime } from '@wire/time';
import { TABLES, type TableName } from '@wire/tables';
import { Observable, Subject, Subscription, firstValueFrom, take } from 'rxjs';
import type { BaseObject, Dependency } from './base-object';
import { RelatedObject } from './related-object';
import { Photo, PlainField, Schema, listHolding } from './schema';
import { sharedTime } from '../values/shared-clock';
import type { ModelOptions, ModelSurroundings, Row } from './surroundings';

/** What has come, and was not deleted since. */
export const isLive = (status: string | null): boolean => Boolean(status) && status !== 'DE';

export type ModelClass<T extends DataObject = DataObject> = new (
    objid: string | null,
    data: ModelSurroundings,
    options?: ModelOptions | null,
) => T;

/** The copies of one copy operation, by what they copy, so that each source is copied once. */
export type CopyStore = Map<DataObject, DataObject>;

type Values = Record<string, unknown>;

const NONE: ReadonlySet<string> = new Set();

/**
 * A live object of the model: it applies server rows unless it holds changes not yet sent, is edited by copy, and tells
 * once a clock tick that it changed.
 */
export abstract class DataObject extends RelatedObject {
    declare protected readonly _schema: Schema;

    private _created: Date | null | undefined;

    /** The last server row applied. Its fields are read from it when somebody first asks for one. */
    private _row: Row | null = null;
    private _record: Values | null = null;
    /** Fields changed here since the last change record; they win over a row that is applied meanwhile. */
    private _changed: Set<string> | null = null;
    /** The fields in change records that have not been handed on yet; they win as well. */
    private _taken: Map<ChangeRecord, ReadonlySet<string>> | null = null;
    /** A row that came while local changes were pending; applied when they are dropped. */
    private _refused: Row | null = null;
    /** A record with all fields has been handed on: later ones name those that they change. */
    private _isWritten = false;
    private _copyof: DataObject | null = null;
    private _streams: Record<string, Subject<unknown>> | null = null;
    private _refresh: Subject<void> | null = null;
    private _tick_subscription: Subscription | null = null;

    constructor(table: TableName, objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super(table, objid, data, options);
        if (objid === null) this._created = new Date(sharedTime());
    }

    get created(): Date | null {
        return (this._created ??= fromServerTime(this._row?.created));
    }

    set created(value: Date | null) {
        this._created = value;
    }

    get updated(): Date | null {
        return fromServerTime(this._row?.updated);
    }

    protected get _self(): DataObject {
        return this;
    }

    /** The plain fields with their typed values. */
    get Record(): Values {
        return (this._record ??= this._ReadRecord());
    }

    /** The typed record: plain fields, and the server ids of the referenced objects. */
    get Info(): Values {
        const info: Values = { ...this.Record, objid: this.objid, created: this.created, updated: this.updated };
        for (const { name } of this._schema.references) info[name] = this.GetChild(name)?.objid ?? null;
        return info;
    }

    /** Fills the object from a typed record, without marking it to be updated. */
    set Info(info: Values) {
        this._PatchRecord(info);
        for (const { name, table } of this._schema.references) {
            if (!(name in info)) continue;
            const objid = info[name];
            this.SetChild(name, objid ? this._Placeholder(table, String(objid)) : null);
        }
    }

    /** Patches the plain fields, and marks the object to be updated when one changed. */
    set Data(data: Values) {
        for (const name of this._PatchRecord(data)) this.FieldChanged(name);
    }

    /**
     * The common rule of a status: "DE" is final, and the parent hears of each change. What is a `part` of its parent is
     * saved anew with it, so that a deleted copy is left out like anything that was never sent. False when nothing may
     * change any more.
     */
    WriteStatus(value: string | null, parent: DataObject | null, list: string, part = false): boolean {
        if (this.Record.status === 'DE' && !TABLES[this.table].revives) return false;
        if (this.patchValue(this.Record, 'status', value)) this.FieldChanged('status');
        const neverSent = this.ToInsert && (part || !this._copyof || this._copyof.ToInsert);
        if (value === 'DE' && neverSent) parent?.DelChild(list, this);
        else parent?.DoRefresh(this.table);
        return true;
    }

    /** Something that belongs to the object was changed: it has to be sent, though its own fields are the same. */
    Touch(): void {
        this.ToUpdate = true;
    }

    /** A field was changed here: it has to be sent, and wins over a row that is applied before it is. */
    FieldChanged(name: string): void {
        (this._changed ??= new Set()).add(name);
        this.ToUpdate = true;
    }

    get ToInsert(): boolean {
        return this._toInsert && !this._toCommit && !this._inCommit && !this._isCatalog;
    }

    get ToUpdate(): boolean {
        return this._toUpdate && !this._toInsert && !this._toCommit && !this._inCommit && !this._isCatalog;
    }

    set ToUpdate(value: boolean) {
        this._toUpdate = value && !this._isVolatile;
        if (this._toUpdate && !this.objid && !this._isSent) this._toInsert = true;
        if (value) this.DoRefresh(this.table);
        else this._DropChanges();
    }

    get ToCommit(): boolean {
        return this._toInsert || this._toCommit || this._inCommit;
    }

    /** Whether a server row may be applied now. */
    protected get _CanUpdate(): boolean {
        return !this._toUpdate;
    }

    // Change records

    get Change(): Values {
        const change: Values = {};
        // Where the time counts, it is that of the deed: a till closed offline was closed then.
        if ('created' in TABLES[this.table].fields) change.created = toServerTime(this.created ?? sharedTime());
        for (const { name, wire, sent, Write } of this._schema.plain)
            if (sent) change[wire] = Write(this.Record[name], this.data);
        for (const { name, wire, sent } of this._schema.references) {
            if (sent) change[wire] = this.GetChild(name)?.objid ?? null;
        }
        return change;
    }

    get Depend(): Record<string, Dependency> {
        const depend: Record<string, Dependency> = {};
        for (const reference of this._schema.references) {
            if (!reference.required) continue;
            const relation_info = { to: listHolding(reference), by: reference.name };
            depend[reference.wire] = { item: this.GetChild(reference.name), relation_info };
        }
        return depend;
    }

    get Children(): readonly BaseObject[] {
        return this._schema.owns.flatMap(name => this.GetChild(name) ?? this.GetChildren(name));
    }

    /** One that was built of data, with all that it owns, lives on as an ordinary object and sends what was changed. */
    protected _ComeAlive(): void {
        if (!this._isVolatile) return;
        this._JoinModel();
        this._Register();
        this._toUpdate = this._changed !== null;
        for (const child of this.Children) (child as DataObject)._ComeAlive();
    }

    /** Commits the object as updated though nothing changed. */
    async ForceCommit(): Promise<void> {
        this._ComeAlive();
        this._toUpdate = true;
        await this.DoCommit();
    }

    protected _Register(): void {
        this.data.storage.AddObject(this);
    }

    /** Somebody else may change other fields at the same time, or have done so before this device heard of it. */
    protected get _ChangedFields(): string[] | null {
        const { plain, references, whole } = this._schema;
        if (whole || (!this._row && !this._isWritten)) return null;
        return [...plain, ...references].filter(({ name }) => this._changed?.has(name)).map(({ wire }) => wire);
    }

    protected _ChangesTaken(record: ChangeRecord): void {
        // Records of earlier commits may still be waiting to be handed on.
        (this._taken ??= new Map()).set(record, this._changed ?? NONE);
        this._changed = this._refused = null;
        this._isWritten = true;
    }

    /** A change record has not been handed on yet. */
    get IsHandingOn(): boolean {
        return this._taken !== null;
    }

    override OnAccepted(record: ChangeRecord): void {
        this._HandedOn(record);
    }

    override OnRefused(record: ChangeRecord): void {
        super.OnRefused(record);
        if (!record.changed) this._isWritten = false;
        for (const name of this._HandedOn(record)) (this._changed ??= new Set()).add(name);
    }

    /** Answers the fields of the record. Those of later ones go on waiting. */
    private _HandedOn(record: ChangeRecord): Iterable<string> {
        const names = this._taken?.get(record) ?? [];
        this._taken?.delete(record);
        if (!this._taken?.size) this._taken = null;
        return names;
    }

    protected async _PrepareChange(): Promise<void> {
        const uploads = `${this.data.baseURL}upload/`;
        const read = new Set<Photo>();
        const isNew = (photo: Photo | null): photo is Photo & { url: string } =>
            Boolean(photo?.url && !photo.b64 && !read.has(photo)) &&
            !photo!.url!.startsWith(uploads) &&
            !this.isAvatarPhoto(photo!.url);
        const photos = this._schema.plain.filter(({ type }) => type === 'photo');
        const next = () => photos.map(({ name }) => this.Record[name] as Photo | null).find(isNew);
        // Another picture may be chosen while one is being read.
        for (let photo = next(); photo; photo = next()) {
            read.add(photo);
            photo.b64 = await this.data.ReadPicture(photo.url);
        }
    }

    // Server rows

    /** Applies a server row; answers whether the object changed. */
    OnUpdate(row: Row): boolean {
        this._inCommit = false;
        if (!this._CanUpdate) {
            this._refused = row;
            // What was made here is whole without its row.
            this._isLoaded ||= this._isSent;
            // Lists only grow, and the next row may name none of these again.
            this.TakeLists(row);
            this.TakeIdentity(row);
            return false;
        }
        if (this._row && !('updated' in row) && this._equal(this._row, row)) return false;
        this._refused = null;
        this._OnUpdate(row);
        this._isLoaded = true;
        this._toInsert = false;
        this.TakeIdentity(row);
        this.UpRefresh();
        return true;
    }

    /** Takes a row's fields, references and lists. */
    protected _OnUpdate(row: Row): void {
        const kept = this._record;
        this._row = row;
        this._record = null;
        if (kept && (this._changed || this._taken))
            for (const name in kept) if (this._IsLocal(name)) this.Record[name] = kept[name];
        if (row.created) this._created = undefined;
        for (const { name, wire, table } of this._schema.references) {
            if (this._IsLocal(name)) continue;
            const objid = row[wire] as string | null | undefined;
            const held = this._references[name];
            if (held ? held.objid === objid : !objid) continue;
            this.SetChild(name, objid ? this._Placeholder(table, objid) : null);
        }
        this.TakeLists(row);
    }

    /** What the row names in its lists joins them. */
    TakeLists(row: Row): void {
        for (const { name, wire, table, single } of this._schema.lists) {
            const objids = row[wire] as string[] | undefined;
            if (!objids) continue;
            if (single) {
                // A server that lists none may not have heard yet of the one that was made here.
                if (objids.length) this.SetChild(name, this._Placeholder(table, objids[0]));
                else if (this._references[name]?.objid) this.SetChild(name, null);
            } else if (objids.length) this.SetChildren(objids, name, table);
        }
    }

    /** Shows a change that the server does not have yet: what its record holds, except where something newer stands. */
    Restore({ entrynfo, requires, changed }: ChangeRecord): void {
        const isSent = (wire: string) => wire in entrynfo && (!changed || changed.includes(wire));
        if ('created' in entrynfo) this._created = fromServerTime(entrynfo.created as string);
        for (const { name, wire, type, Read } of this._schema.plain) {
            if (!isSent(wire) || this._IsLocal(name)) continue;
            const value = entrynfo[wire];
            this.patchValue(
                this.Record,
                name,
                type === 'photo' ? this._RestorePhoto(value, Read) : Read(value, this.data),
            );
        }
        for (const { name, wire, table } of this._schema.references) {
            if (!isSent(wire) || this._IsLocal(name)) continue;
            const requirement = requires?.[wire];
            const { objid, _uuid } = requirement?.relation ?? { objid: entrynfo[wire] as string | null };
            const known = this.data.storage.GetByRef(table, objid, _uuid);
            this.SetChild(name, known ?? (objid ? this._Placeholder(table, objid) : null));
            if (known && requirement?.intofrom?.to) known._TakeIn(requirement.intofrom.to, this);
        }
        this._isLoaded = this._inCommit = this._isWritten = true;
        if (!this.objid) this._isSent = true;
        if (this._isSent) this._toInsert = false;
        this.DoRefresh(this.table);
        this.UpRefresh();
        this._EmitUpdated();
    }

    /** Holds a restored object where the venue's own row would name it. */
    private _TakeIn(list: string, child: DataObject): void {
        if (this._schema.lists.some(({ name, single }) => single && name === list)) this.SetChild(list, child);
        else this.AddChild(list, child);
    }

    /** A new picture travels with its content, which the server has not stored yet. */
    private _RestorePhoto(value: unknown, Read: PlainField['Read']): Photo {
        const { url = null, b64 = null } = (value ?? {}) as Partial<Photo>;
        return b64 ? { url: `data:image/png;base64,${b64}`, b64 } : (Read(url, this.data) as Photo);
    }

    /** The field holds a value of this device that no server row may replace. */
    private _IsLocal(name: string): boolean {
        if (this._changed?.has(name)) return true;
        return this._taken !== null && [...this._taken.values()].some(names => names.has(name));
    }

    /** Fills a volatile object from a row. */
    FromData(data: Row): void {
        if (!this._isVolatile) {
            console.error('ERROR: Only volatile instances can be built from data');
            return;
        }
        this._FromData(data);
    }

    protected _FromData(data: Row): void {
        this._OnUpdate(data);
        this._isLoaded = true;
    }

    /** Reloads the object's row from the server; false when that failed. */
    async ForceRefresh(): Promise<boolean> {
        await firstValueFrom(this.data.OnRefreshCompleted, { defaultValue: undefined });
        if (!this.objid) return false;
        try {
            const { errorcode, info } = await this.data.FetchByObjid(this.table, this.objid);
            if (errorcode !== 0 || !info) return false;
            this._OnUpdate(info);
            return true;
        } catch {
            return false;
        }
    }

    /** Takes no more of a row than the server's id. */
    TakeIdentity(row: Row): void {
        if (!this.objid && row.objid) {
            this.OnResolve(row.objid);
            this.DoRefresh(this.table);
        } else if (row._actn === 'do_insert') this.OnReplace(row._uuid);
    }

    private _DropChanges(): void {
        this._changed = null;
        const refused = this._refused;
        this._refused = null;
        if (refused) this.OnChange(refused);
    }

    private _ReadRecord(): Values {
        const row = this._row ?? {};
        const record: Values = {};
        for (const { name, wire, Read } of this._schema.plain) record[name] = Read(row[wire], this.data);
        return this._row ? record : { ...record, ...this._schema.initial };
    }

    protected _equal(one: Row, other: Row): boolean {
        const keys = (row: Row) => Object.keys(row).filter(key => !key.startsWith('__'));
        const names = keys(one);
        if (names.length !== keys(other).length) return false;
        return names.every(name => name !== 'updated' && one[name] === other[name]);
    }

    // Fields

    /** Patches the plain fields that are given; answers the names of those that changed. */
    protected _PatchRecord(values: Values): string[] {
        const names = this._schema.plain.map(({ name }) => name);
        return names.filter(name => name in values && this.patchValue(this.Record, name, values[name]));
    }

    /** Sets a field of a record; answers whether it changed. A new date or record object is a change. */
    patchValue(dst: Values, property: string, value: unknown): boolean {
        const next = value ?? null;
        if (dst[property] === next) return false;
        dst[property] = next;
        return true;
    }

    // Copies

    get CopyOf(): DataObject | null {
        return this._copyof;
    }

    /** None adopts the copy, and with it all that it owns: it becomes an object of its own. */
    set CopyOf(source: DataObject | null) {
        if (source === this._copyof) return;
        this._copyof = source;
        if (source) return;
        this._created = new Date(sharedTime());
        this.data.storage.AddObject(this);
        for (const held of Object.values(this._references)) if (held) held.CopyOf = null;
        for (const list of Object.values(this._lists)) for (const member of list.members) member.CopyOf = null;
    }

    IsCopyOf(object: DataObject): boolean {
        return (
            object === this ||
            this._copyof === object ||
            object._copyof === this ||
            (this._copyof !== null && this._copyof === object._copyof)
        );
    }

    /** A deep copy: lists are copied, single references are shared, or point to the copy when it was copied too. */
    Copy(store: CopyStore = new Map()): this {
        const made = new Set<DataObject>();
        const copy = this._CopyTree(store, made);
        // Only now does every object of the tree have its copy, whichever of them is named first.
        for (const source of made) source._CopyReferences(store);
        return copy as this;
    }

    private _CopyTree(store: CopyStore, made: Set<DataObject>): DataObject {
        const known = store.get(this);
        if (known) return known;
        const copy = new (this.constructor as ModelClass)(null, this.data);
        store.set(this, copy);
        made.add(this);
        copy._copyof = this;
        copy._record = structuredClone(this.Record);
        copy._created = this.created;
        copy._toUpdate = true;
        copy._isCatalog = this._isCatalog;
        copy._isLoaded = this._isLoaded;
        for (const [name, list] of Object.entries(this._lists)) {
            for (const member of list.members) copy.AddChild(name, member._CopyTree(store, made));
        }
        return copy;
    }

    private _CopyReferences(store: CopyStore): void {
        const copy = store.get(this)!;
        for (const [name, held] of Object.entries(this._references)) {
            copy.SetChild(name, held && (store.get(held) ?? held));
        }
    }

    // Events

    /** An event stream of the object, made when somebody first asks for it: most objects are never followed. */
    protected _Stream<T>(name: string): Subject<T> {
        return ((this._streams ??= {})[name] ??= new Subject<unknown>()) as Subject<T>;
    }

    /** Fires when the object, or something it shows, changed: at most once a clock tick. */
    get OnRefresh(): Observable<void> {
        return (this._refresh ??= new Subject<void>());
    }

    /** Whether anybody would notice a refresh. */
    protected get _IsFollowed(): boolean {
        return this._refresh !== null;
    }

    protected _EmitRefresh(): void {
        this._refresh?.next();
    }

    DoRefresh(_table: TableName, now = false): void {
        if (!this._IsFollowed) return;
        if (now && this.data.Clock.Enable) {
            this._EmitRefresh();
            return;
        }
        this._tick_subscription ??= this._RefreshAtTick();
    }

    /** Apart, since a function that holds another one takes memory at each call: a load asks for most refreshes in vain. */
    private _RefreshAtTick(): Subscription {
        return this.data.Clock.OnRefreshTick.pipe(take(1)).subscribe(() => {
            this._tick_subscription = null;
            this._EmitRefresh();
        });
    }

    /** Tells the objects that this one refers to that something they show has changed. */
    UpRefresh(): void {
        for (const name in this._references) this._references[name]?.DoRefresh(this.table);
    }

    // Pictures

    avatarPhoto(name: string | null, bg = 'd3c79b', fg = '000000'): string | null {
        if (!name) return null;
        const colours = `size=128&background=${bg}&color=${fg}`;
        return `${this.data.baseURL}avatar/avatar.php?${colours}&name=${encodeURIComponent(name)}`;
    }

    isAvatarPhoto(photo: string | null): boolean {
        return photo?.startsWith(`${this.data.baseURL}avatar/avatar.php?`) ?? false;
    }
}
