import type { ChangeRecord, Relation } from '@wire/records';

/** The changes that the server's answer names as refused. */
export function refusedAmong(changes: readonly ChangeRecord[], refused: readonly Relation[] = []): ChangeRecord[] {
    return changes.filter(({ relation: { table, objid, _uuid } }) =>
        refused.some(other => other.table === table && (other.objid ?? other._uuid) === (objid ?? _uuid)),
    );
}
