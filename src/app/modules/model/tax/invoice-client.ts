import type { Business } from '../business';
import type { DataObject } from '../base/data-object';
import type { Place } from '../place';

/** What a form of a client shows and changes. */
const WRITTEN = ['name', 'taxid', 'address', 'postalcode', 'region'] as const;
export type WrittenClient = Pick<Business, (typeof WRITTEN)[number]>;

export const writtenOf = (client: WrittenClient) =>
    Object.fromEntries(WRITTEN.map(field => [field, client[field]])) as WrittenClient;

/** The whole address, as it stands on an invoice. */
export const addressOf = ({ address, postalcode, region }: Partial<WrittenClient>): string =>
    [address?.trim(), postalcode, region].filter(Boolean).join(', ');

/** The client to write to. What else changed has to be sent along, or to be undone when it was refused. */
export interface InvoiceClient {
    readonly client: Business;
    readonly changed: readonly DataObject[];
    undo(): void;
}

/**
 * The client of the venue whom the typed one means. Invoices keep what they were written with: where anything differs,
 * the typed client takes the place of the known one, also on its accounts.
 */
export function clientOf(place: Place, typed: Business): InvoiceClient {
    const known = place.clients.filter(({ IsValid, name, taxid }) => {
        return IsValid && name === typed.name && taxid === typed.taxid;
    });
    const same = known.find(client => WRITTEN.every(field => (client[field] ?? '') === (typed[field] ?? '')));
    if (same) return { client: same, changed: [], undo: () => undefined };
    Object.assign(typed, { place, status: 'AC' });
    const accounts = place.payaccounts.flatMap(account => {
        const { client } = account;
        return client && known.includes(client) ? { account, client } : [];
    });
    for (const { account } of accounts) account.client = typed;
    for (const client of known) client.status = 'DE';
    return {
        client: typed,
        changed: [...known, ...accounts.map(({ account }) => account)],
        undo: () => {
            for (const { account, client } of accounts) account.client = client;
            for (const client of known) client.status = 'AC';
        },
    };
}
