import { TABLES } from '@wire/tables';
import { LONG_LISTS } from '../store/family';
import type { Store } from '../store/store';
import { idOf, readChange, uuidOf, type Change } from './records';

/** Others are served between two portions. */
const USUAL = 200;
/** Nothing that belongs together is as large, unless somebody made it so. */
const LARGEST = 2000;

/**
 * Parts the changes of one request, which may have gathered for days, so that nobody waits for all of them. What belongs to
 * one order or one product stays together: each portion is as good as a request of its own.
 */
export function portions(records: readonly unknown[], store: Store): readonly (readonly unknown[])[] {
    if (records.length <= USUAL) return records.length ? [records] : [];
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
    let [start, end] = [0, 0];
    for (const [at, list] of names.entries()) {
        for (const name of list) end = Math.max(end, last.get(name)!);
        const length = at + 1 - start;
        const isWhole = (end <= at && length >= USUAL) || length === LARGEST || at === records.length - 1;
        if (!isWhole) continue;
        found.push(records.slice(start, at + 1));
        start = at + 1;
    }
    return found;
}

/** The names by which other changes may mean the row. Nearly everything belongs to a venue, a table or a person. */
function subjects({ table, objid, uuid }: Change): string[] {
    if (LONG_LISTS.has(table)) return [];
    return [objid, uuid].flatMap(id => (id ? [table + id] : []));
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
