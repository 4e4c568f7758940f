import type { ChangeRecord, Relation, Requirement } from '@wire/records';

type Requiring = Pick<ChangeRecord, 'requires'>;

/** Why a commit was refused; `message` is the key of the text for the user. */
export interface ChangeRefusal {
    readonly missing: ChangeRecord;
    readonly require: Relation;
    readonly changes: readonly ChangeRecord[];
    readonly message: '@commit_error_relation_not_found' | '@commit_error_relation_bad_order';
}

/** Names an object that the server may not know yet; none for one that can't hold anything up. */
function clientKey({ table, _uuid }: Relation): string | null {
    return _uuid ? `${table}@${_uuid}` : null;
}

export function* requirements({ requires }: Requiring): Generator<Requirement> {
    for (const requirement of Object.values(requires ?? {})) {
        yield requirement;
        yield* requirements(requirement);
    }
}

/** Whether `a` requires the record `b`, directly or through what its requirements stand on. */
export function CheckDepends(a: Requiring, b: ChangeRecord): boolean {
    const key = clientKey(b.relation);
    if (!key) return false;
    for (const { relation } of requirements(a)) if (clientKey(relation) === key) return true;
    return false;
}

/**
 * Orders the list in place so that each record comes after those it requires; the others keep their order. The records
 * of a cycle stay in the order in which they are met.
 */
export function SortChanges(list: ChangeRecord[]): void {
    const byKey = new Map<string, ChangeRecord>();
    for (const record of list) {
        const key = clientKey(record.relation);
        if (key && !byKey.has(key)) byKey.set(key, record);
    }
    if (!byKey.size) return;
    const placed = new Set<ChangeRecord>();
    const sorted: ChangeRecord[] = [];
    const place = (record: ChangeRecord) => {
        if (placed.has(record)) return;
        placed.add(record);
        for (const { relation } of requirements(record)) {
            const required = byKey.get(clientKey(relation) ?? '');
            if (required) place(required);
        }
        sorted.push(record);
    };
    list.forEach(place);
    list.splice(0, list.length, ...sorted);
}

/**
 * Looks for a requirement of the given records that the ordered list cannot meet. `isKnown` tells of objects that need
 * no record in the list, because the server has them or is being sent them.
 */
export function FindRefusal(
    given: readonly ChangeRecord[],
    list: readonly ChangeRecord[],
    isKnown: (relation: Relation) => boolean,
): ChangeRefusal | null {
    const positions = new Map<string, number>();
    list.forEach((record, at) => {
        const key = clientKey(record.relation);
        if (key && !positions.has(key)) positions.set(key, at);
    });
    const own = new Map(list.map((record, at) => [record, at]));
    for (const record of given) {
        for (const { relation } of Object.values(record.requires ?? {})) {
            if (relation.objid) continue;
            const position = positions.get(clientKey(relation) ?? '');
            const refuse = (message: ChangeRefusal['message']) => ({
                missing: record,
                require: relation,
                changes: list,
                message,
            });
            if (position === undefined) {
                if (!isKnown(relation)) return refuse('@commit_error_relation_not_found');
            } else if (position > own.get(record)!) return refuse('@commit_error_relation_bad_order');
        }
    }
    return null;
}
