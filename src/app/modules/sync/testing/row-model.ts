/*
 * Mirrors rows in memory and turns them back into change records for the synchronisation. Events
 * of the sync service feed `_take`, which merges each row into the one object that shares its
 * `objid` or `_uuid`. Tests make or alter objects and hand them to `Commit`, where `record`
 * describes each together with the rows it needs. An object goes out as an insert until its
 * `objid` is known, and as an update from then on.
 */
import type { ChangeRecord, Requirement, UpdateRow } from '@wire/records';
import { TABLES, TableName } from '@wire/tables';
import { GenericUtils } from '../../common/generic-utils';
import type { syncService } from '../../sync-service';

export interface ModelRow {
    readonly table: TableName;
    readonly _uuid: string;
    objid?: string;
    fields: Record<string, unknown>;
    /** Fields that name another row. */
    readonly needs: Record<string, ModelRow>;
}

/** The least of an object model: it holds what the rows and the pending changes say. */
export class RowModel {
    readonly objects = new Set<ModelRow>();

    constructor(private readonly _sync: syncService) {
        _sync.OnChange.subscribe(row => this._take(row));
        _sync.OnIdentity.subscribe(({ table, objid, _uuid }) => {
            const object = this._find(table, objid, _uuid);
            if (object) object.objid = objid;
        });
        // A pending change may name rows that the model has not met. `_take` then makes them from
        // their bare identity, so that `needs` can point at them; a link that is already there
        // stays.
        _sync.OnReload.subscribe(({ entrynfo, requires }) => {
            const object = this._take(entrynfo as UpdateRow);
            for (const [field, { relation }] of Object.entries(requires))
                object.needs[field] ??= this._take({ ...relation } as UpdateRow);
        });
    }

    Get(table: string, objid: string): ModelRow | undefined {
        return this._find(table, objid);
    }

    Make(table: TableName, fields: Record<string, unknown>, needs: Record<string, ModelRow> = {}): ModelRow {
        const object = { table, _uuid: GenericUtils.uuidv4(), fields, needs };
        this.objects.add(object);
        return object;
    }

    /** With `force` it ends once the server has answered. */
    async Commit(objects: readonly ModelRow[], force = false): Promise<boolean> {
        const isAccepted = await this._sync.CommitChanges(objects.map(record));
        if (force) await this._sync.ForceRefresh();
        return isAccepted;
    }

    /**
     * The action and both times are taken out here, or they would be merged into `fields` as if
     * they were content.
     */
    private _take({ table, objid, _uuid, _actn: _, created: _c, updated: _u, ...fields }: UpdateRow): ModelRow {
        let object = this._find(table, objid, _uuid);
        if (!object) {
            object = { table, objid, _uuid: _uuid ?? GenericUtils.uuidv4(), fields, needs: {} };
            this.objects.add(object);
        }
        object.objid ??= objid;
        // New values win, and fields that the incoming row lacks keep their old value: `{a: 1, b:
        // 2}` with `{b: 3}` gives `{a: 1, b: 3}`.
        object.fields = { ...object.fields, ...fields };
        return object;
    }

    private _find(table: string, objid?: string, uuid?: string): ModelRow | undefined {
        for (const object of this.objects) {
            if (object.table !== table) continue;
            // Either identifier is enough. The checks for a value matter: two unsent rows both
            // have an undefined `objid` and would otherwise count as the same.
            if ((objid && object.objid === objid) || (uuid && object._uuid === uuid)) return object;
        }
        return undefined;
    }
}

function identity({ objid, _uuid }: ModelRow) {
    return objid ? { objid } : { _uuid };
}

/**
 * Follows `needs` to its end, so the links between objects must not form a circle.
 */
function requires({ needs }: ModelRow): Record<string, Requirement> {
    return Object.fromEntries(
        Object.entries(needs).map(([field, other]) => [
            field,
            {
                intofrom: { to: null, by: field },
                relation: { table: other.table, ...identity(other) },
                requires: requires(other),
            },
        ]),
    );
}

export function record(object: ModelRow): ChangeRecord {
    const { table, objid } = object;
    // Leaves out fields that the table does not define and those whose origin is 'row'.
    const isSent = ([name]: [string, unknown]) =>
        TABLES[table].fields[name] && TABLES[table].fields[name].origin !== 'row';
    const fields = Object.fromEntries(Object.entries(object.fields).filter(isSent));
    const _actn = objid ? 'do_update' : 'do_insert';
    return {
        relation: { table, ...identity(object) },
        entrynfo: { ...fields, table, _actn, ...identity(object) },
        requires: requires(object),
    };
}
