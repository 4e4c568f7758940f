import type { TableName } from '@wire/tables';
import type { dataService } from '../../data-service';
import type { DataObject } from '../../model/base/data-object';
import { all } from './person';

/** What all devices of the staff have to know in the same way, with the lists that they show. */
const LISTS: Partial<Record<TableName, readonly string[]>> = {
    PLACE: ['products', 'tables', 'tickets', 'offers', 'audits', 'cashchanges', 'payaccounts'],
    QRCODE: ['tickets', 'requests'],
    TICKET: ['products', 'offers', 'extras', 'changes', 'invoices'],
    TICKETPRODUCT: ['options'],
    TICKETOFFER: [],
    TICKETEXTRA: [],
    TICKETCHANGE: [],
    TICKETINVOICE: [],
    PRODUCT: ['categories'],
    OFFER: ['products'],
    ASKWAITER: [],
    AUDIT: ['cashchanges'],
    AUDITINFO: [],
    CASHCHANGE: [],
    ACCOUNTINVOICE: [],
};

/** As the screens read it: what was moved elsewhere stays in the list behind it on devices that saw it there. */
const membersOf = (object: DataObject, list: string) =>
    (object as unknown as Record<string, readonly DataObject[]>)[list];

/** All that a device holds of the venue, one text for each object. */
export function holdings(data: dataService): Map<string, string> {
    const found = new Map<string, string>();
    for (const [table, lists] of Object.entries(LISTS) as [TableName, readonly string[]][]) {
        for (const object of all(data, table)) {
            // What was given up before it was ever sent.
            if (!object.objid) continue;
            const members = lists.map(name => [name, membersOf(object, name).map(({ objref }) => objref)]);
            found.set(
                `${table}@${object.objref}`,
                JSON.stringify({ ...object.Change, ...Object.fromEntries(members) }),
            );
        }
    }
    return found;
}

export function difference(one: Map<string, string>, other: Map<string, string>): string | null {
    for (const key of new Set([...one.keys(), ...other.keys()])) {
        if (one.get(key) !== other.get(key)) return `${key}:\n  ${one.get(key)}\n  ${other.get(key)}`;
    }
    return null;
}
