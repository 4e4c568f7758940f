import { TABLES } from '@wire/tables';
import { LONG_LISTS } from '../store/family';
import type { Store } from '../store/store';
import { SAVED_ANEW } from '../merging/overtaken';
import { idOf, readChange, uuidOf, type Change } from './records';

/** Others are served between two portions. */
const USUAL = 200;
/** Storing a picture takes as long as so many rows, or longer. */
const PICTURE = 20;
/** Nothing that belongs together is as large, unless somebody made it so. */
const LARGEST = 2000;

/**
 * Parts the changes of one request, which may have gathered for days, so that nobody waits for all of them. What belongs to
 * one order or one product stays together: each portion is as good as a request of its own.
 */
export function portions(records: readonly unknown[], store: Store): readonly (readonly unknown[])[] {
    if (records.length <= USUAL / PICTURE) return records.length ? [records] : [];
    const changes = records.map(record => readChange(record));
    const known = new Set(changes.flatMap(change => (change ? subjects(change) : [])));
    const names = changes.map(change => {
        const found = change ? references(change, store) : [];
        // All that is done to an order counts together, also where the order itself is not sent.
        return [
            ...(change ? subjects(change) : []),
            ...found.filter(name => known.has(name) || /^TICKET\d/.test(name)),
        ];
    });
    const last = new Map(names.flatMap((list, at) => list.map(name => [name, at] as const)));
    const found: unknown[][] = [];
    let [start, end, size] = [0, 0, 0];
    for (const [at, list] of names.entries()) {
        for (const name of list) end = Math.max(end, last.get(name)!);
        size += hasPicture(changes[at]) ? PICTURE : 1;
        const isWhole = (end <= at && size >= USUAL) || size >= LARGEST || at === records.length - 1;
        if (!isWhole) continue;
        found.push(records.slice(start, at + 1));
        [start, size] = [at + 1, 0];
    }
    return found;
}

const hasPicture = (change: Change | null): boolean => Boolean((change?.entry.photo as { b64?: unknown } | null)?.b64);

/** The names by which other changes may mean the row. Nearly everything belongs to a venue, a table or a person. */
function subjects({ table, objid, uuid, entry }: Change): string[] {
    if (LONG_LISTS.has(table)) return [];
    const ids = [objid, uuid].flatMap(id => (id ? [table + id] : []));
    // The edited copy takes the place of the old record.
    return SAVED_ANEW.includes(table) && typeof entry.name === 'string' ? [...ids, `${table} ${entry.name}`] : ids;
}

function references({ table, objid, entry, requires }: Change, store: Store): string[] {
    const links = Object.entries(TABLES[table].fields).filter(([, { type }]) => type === 'ref');
    const named = links.flatMap(([name, { to }]) => {
        const relation = Object.hasOwn(requires, name) ? requires[name]?.relation : null;
        const ids = [idOf(entry[name]), idOf(relation?.objid), uuidOf(relation?._uuid)];
        return ids.flatMap(id => (id ? [to! + id] : []));
    });
    // A unit that leaves its order names only the other one.
    const ticket = objid && store.ticketOf(table, objid);
    return ticket ? [...named, `TICKET${ticket}`] : named;
}
