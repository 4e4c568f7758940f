import type { TableName } from '@wire/tables';
import type { DataObject } from './data-object';

type Shelf = Map<string, DataObject>;

/** A whole number as text is a server's id; everything else counts as none. */
export function isServerId(objid: unknown): objid is string {
    return typeof objid === 'string' && objid !== '' && !Number.isNaN(Number(objid));
}

/**
 * The registry: at most one object for each table and key. Objects that the server has confirmed stand in `resolved`
 * under their id, all others in `awaiting` under their own identifier. Copies made for editing are never stored.
 */
export class Storage {
    private readonly _resolved = new Map<TableName, Shelf>();
    private readonly _awaiting = new Map<TableName, Shelf>();

    GetByRef(table: TableName, objid: string | null | undefined, uuid?: string | null): DataObject | null {
        const awaiting = uuid ? this._awaiting.get(table)?.get(uuid) : undefined;
        return awaiting ?? (objid ? this._resolved.get(table)?.get(objid) : undefined) ?? null;
    }

    GetObject(object: DataObject): DataObject | null {
        const key = object.objref;
        return this._awaiting.get(object.table)?.get(key) ?? this._resolved.get(object.table)?.get(key) ?? null;
    }

    /** Answers false when another object stands under the key already. */
    AddObject(object: DataObject): boolean {
        if (object.CopyOf) return true;
        const shelf = this._shelf(object);
        const key = object.objref;
        if (shelf.has(key)) return false;
        shelf.set(key, object);
        return true;
    }

    DelObject(object: DataObject): void {
        this._shelf(object).delete(object.objref);
    }

    SetObject(object: DataObject | null | undefined): void {
        if (!object) return;
        this.DelObject(object);
        this.AddObject(object);
    }

    /** An object that this device made has received its server id, which its record holds. */
    Resolve(object: DataObject, objid: string | null): void {
        if (object.objid) return;
        this._awaiting.get(object.table)?.delete(object._uuid);
        object.objid = objid;
        const displaced = objid ? this._resolved.get(object.table)?.get(objid) : undefined;
        if (displaced) this.DelObject(displaced);
        this.AddObject(object);
        if (displaced && displaced !== object) displaced.GiveWay(object);
    }

    /** An object with a server id turns out to be the one that this device made under `uuid`. */
    Replace(object: DataObject, uuid: string | null | undefined): void {
        const made = uuid ? this._awaiting.get(object.table)?.get(uuid) : undefined;
        const known = object.objid ? this._resolved.get(object.table)?.get(object.objid) : undefined;
        if (made) this.DelObject(made);
        if (known) this.DelObject(known);
        this.AddObject(object);
        if (made && made !== object) made.GiveWay(object);
        if (known && known !== object) known.GiveWay(object);
    }

    /** All registered objects of a table. */
    *Objects(table: TableName): Iterable<DataObject> {
        yield* this._resolved.get(table)?.values() ?? [];
        yield* this._awaiting.get(table)?.values() ?? [];
    }

    Clear(): void {
        this._resolved.clear();
        this._awaiting.clear();
    }

    private _shelf(object: DataObject): Shelf {
        const shelves = isServerId(object.objid) ? this._resolved : this._awaiting;
        let shelf = shelves.get(object.table);
        if (!shelf) shelves.set(object.table, (shelf = new Map()));
        return shelf;
    }
}
