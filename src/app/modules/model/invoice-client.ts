import type { Business } from './business';
import type { DataObject } from './data-object';
import type { Place } from './place';

const WRITTEN = ['address', 'postalcode', 'region'] as const;

/**
 * The client of the venue whom the typed one means. Invoices keep the address that they were written to: with another
 * one the typed client takes the place of the known one, also on its accounts. What else changed has to be sent along.
 */
export function clientOf(place: Place, typed: Business): { client: Business; changed: readonly DataObject[] } {
    const known = place.clients.filter(({ IsValid, name, taxid }) => {
        return IsValid && name === typed.name && taxid === typed.taxid;
    });
    const same = known.find(client => WRITTEN.every(field => (client[field] ?? '') === (typed[field] ?? '')));
    if (same) return { client: same, changed: [] };
    Object.assign(typed, { place, status: 'AC' });
    const accounts = place.payaccounts.filter(({ client }) => client && known.includes(client));
    for (const account of accounts) account.client = typed;
    for (const client of known) client.status = 'DE';
    return { client: typed, changed: [...known, ...accounts] };
}
