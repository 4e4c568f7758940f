import type { DataObject } from './data-object';

/** The members of one child list, by key, and as a sequence that is rebuilt when it is read after a change. */
export class ChildList {
    private readonly _byKey = new Map<string, DataObject>();
    private _sequence: readonly DataObject[] | null = null;

    /** Members with a server id in rising order, then the others in the order in which they were added. */
    get members(): readonly DataObject[] {
        return (this._sequence ??= this._order());
    }

    get size(): number {
        return this._byKey.size;
    }

    /** Whether a member passes the test, without putting the members in order. */
    Some(test: (child: DataObject) => boolean): boolean {
        for (const child of this._byKey.values()) if (test(child)) return true;
        return false;
    }

    Has(child: DataObject): boolean {
        return this._keyOf(child) !== null;
    }

    /** Answers false when the list holds the child already. */
    Insert(child: DataObject): boolean {
        if (this._keyOf(child) !== null) return false;
        this._byKey.set(child.objref, child);
        this._sequence = null;
        return true;
    }

    Delete(child: DataObject): boolean {
        const key = this._keyOf(child);
        if (key === null) return false;
        this._byKey.delete(key);
        this._sequence = null;
        return true;
    }

    private _keyOf(child: DataObject): string | null {
        if (child.objid && this._byKey.has(child.objid)) return child.objid;
        if (child.HasUuid && this._byKey.has(child._uuid)) return child._uuid;
        const reference = child.ctgref;
        return reference && this._byKey.has(reference) ? reference : null;
    }

    private _order(): readonly DataObject[] {
        if (this._isRising()) return [...this._byKey.values()];
        const numbered: [number, DataObject][] = [];
        const others: DataObject[] = [];
        for (const [key, child] of this._byKey) {
            const id = Number(key);
            if (Number.isNaN(id)) others.push(child);
            else numbered.push([id, child]);
        }
        numbered.sort((one, other) => one[0] - other[0]);
        return [...numbered.map(([, child]) => child), ...others];
    }

    /** The rows of a load come in order: its many lists need no sorting. */
    private _isRising(): boolean {
        let last = -1;
        for (const key of this._byKey.keys()) {
            const id = Number(key);
            if (!(id > last)) return false;
            last = id;
        }
        return true;
    }
}
