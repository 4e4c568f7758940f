import type { TableName } from '@wire/tables';
import { BaseObject } from './base-object';
import { ChildList } from './child-list';
import type { DataObject } from './data-object';

/**
 * Where an object is held: in the single reference or the list `field` of `from`. A chain takes half the memory of arrays,
 * and a large venue has several hundred thousand holdings.
 */
interface Holding {
    readonly from: DataObject;
    readonly field: string;
    next: Holding | null;
}

function* chain(first: Holding | null): Iterable<Holding> {
    for (let holding = first; holding; holding = holding.next) yield holding;
}

/**
 * The graph of the model: single references and child lists, recorded on both sides, so that one instance stands for
 * each record and can take another's place everywhere at once.
 */
export abstract class RelatedObject extends BaseObject {
    protected readonly _references: Record<string, DataObject | null> = {};
    protected readonly _lists: Record<string, ChildList> = {};
    private _holdings: Holding | null = null;

    protected abstract get _self(): DataObject;

    GetChild(target: string): DataObject | null {
        return this._references[target] ?? null;
    }

    GetChildren(target: string): readonly DataObject[] {
        return this._lists[target]?.members ?? [];
    }

    /** Sets the single reference `target`; answers whether it changed. */
    SetChild(target: string, child: DataObject | null | undefined): boolean {
        const held = this._references[target] ?? null;
        const next = child ? this._Canonical(child) : null;
        this._references[target] = next;
        if (held === next) return false;
        if (next) this._Hold(next, target);
        if (held) this._Release(held, target);
        this.DoRefresh(next ? next.table : this.table);
        return true;
    }

    AddChild(target: string, child: DataObject | null | undefined): void {
        const list = (this._lists[target] ??= new ChildList());
        if (!child) return;
        const member = this._Canonical(child);
        if (!list.Insert(member)) return;
        this._Hold(member, target);
        this.DoRefresh(member.table);
    }

    /** Clears the single reference `target`, or removes a member of the list `target`. */
    DelChild(target: string, child?: DataObject | null): void {
        const held = this._references[target];
        if (held) {
            if (!child || child === held) this.SetChild(target, null);
            return;
        }
        if (!child || !this._lists[target]?.Delete(child)) return;
        this._Release(child, target);
        this.DoRefresh(child.table);
    }

    /** Adds a member for each id of a row's list. Members that the row does not name stay. */
    SetChildren(objids: readonly string[], target: string, table: TableName): void {
        for (const objid of objids) this.AddChild(target, this._Placeholder(table, objid));
    }

    /** The object with this id: the registered one, or a new one that its own row fills later. */
    protected _Placeholder(table: TableName, objid: string): DataObject {
        return (
            this.data.storage.GetByRef(table, objid) ??
            this._options.storage?.GetByRef(table, objid) ??
            this._Canonical(this.data.NewObject(table, objid, this._options))
        );
    }

    /** The instance that stands for the child's record. */
    protected _Canonical(child: DataObject): DataObject {
        const { storage } = this.data;
        const registered = storage.GetObject(child);
        if (registered) return registered;
        const shelf = this._options.storage ?? child._options.storage ?? storage;
        return shelf.AddObject(child) ? child : (shelf.GetObject(child) ?? child);
    }

    /** This object takes the place of `source`: its identity, and every field and list that holds it. */
    Replace(source: DataObject): void {
        this.data.storage.DelObject(source);
        this.data.storage.DelObject(this._self);
        const listed = this._LeaveLists();
        this._uuid = source._uuid;
        if (source.objid) {
            this.objid = source.objid;
            this._isLoaded = true;
            if (this._toInsert) {
                this._toInsert = false;
                this._toUpdate = true;
            }
        }
        this.data.storage.AddObject(this._self);
        source.GiveWay(this._self);
        this._ReturnTo(listed);
    }

    /** Whoever holds this object holds `successor` from now on. */
    GiveWay(successor: DataObject): void {
        for (const { from, field } of this._TakeHoldings()) {
            from._DropMember(field, this._self);
            from._PutMember(field, successor);
        }
        this._CheckAlone();
    }

    /** The server has given the object its id. */
    OnResolve(objid: string | null): void {
        const listed = this._LeaveLists();
        this.data.storage.Resolve(this._self, objid);
        this._ReturnTo(listed);
    }

    /** Lists know an object by its identity: it leaves them before that changes, and comes back after. */
    private _LeaveLists(): readonly Holding[] {
        return [...chain(this._holdings)].filter(({ from, field }) => from._lists[field]?.Delete(this._self));
    }

    private _ReturnTo(listed: readonly Holding[]): void {
        for (const { from, field } of listed) {
            if (!from._lists[field].Insert(this._self)) this._Forget(from, field);
        }
    }

    /** The server reports as an insert of this device the object that this instance stands for. */
    OnReplace(uuid: string | null | undefined): void {
        this.data.storage.Replace(this._self, uuid);
    }

    /** A volatile object becomes an ordinary one: it will be sent, and those that it holds know of it. */
    protected _JoinModel(): void {
        if (!this._isVolatile) return;
        this._isVolatile = false;
        this._options = {};
        for (const [field, held] of Object.entries(this._references)) if (held) this._Hold(held, field);
        for (const [field, list] of Object.entries(this._lists)) {
            for (const member of list.members) this._Hold(member, field);
        }
    }

    private _Hold(child: DataObject, field: string): void {
        if (!this._isVolatile) child._holdings = { from: this._self, field, next: child._holdings };
    }

    private _Release(child: DataObject, field: string): void {
        child._Forget(this._self, field);
        child._CheckAlone();
        this._CheckAlone();
    }

    private _Forget(from: DataObject, field: string): void {
        let before: Holding | null = null;
        for (const holding of chain(this._holdings)) {
            if (holding.from === from && holding.field === field) {
                if (before) before.next = holding.next;
                else this._holdings = holding.next;
                return;
            }
            before = holding;
        }
    }

    private _TakeHoldings(): Iterable<Holding> {
        const holdings = this._holdings;
        this._holdings = null;
        return chain(holdings);
    }

    private _DropMember(field: string, child: DataObject): void {
        if (this._references[field] === child) this._references[field] = null;
        else this._lists[field]?.Delete(child);
    }

    private _PutMember(field: string, child: DataObject): void {
        const list = this._lists[field];
        if (list ? !list.Insert(child) : this._references[field] === child) return;
        if (!list) this._references[field] = child;
        this._Hold(child, field);
        this.DoRefresh(child.table);
    }

    private _CheckAlone(): void {
        if (this._holdings || Object.values(this._references).some(Boolean)) return;
        if (Object.values(this._lists).every(list => list.size === 0)) this.OnDestroy();
    }
}
