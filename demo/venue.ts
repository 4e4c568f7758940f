import type { Catalogue } from './catalogue';
import type { MenuExtra } from './menu';

export interface Table {
    readonly id: number;
    readonly number: number;
    readonly area: string;
}

/** A till or handheld of the staff, with the session that works on it. Its series numbers what it bills. */
export interface Device {
    readonly session: number;
    readonly series: string;
}

export interface Extra {
    readonly id: number;
    readonly extra: MenuExtra;
    /** Ids of the products and groups it is limited to; none when it covers all. */
    readonly items: ReadonlySet<number>;
}

export interface Client {
    readonly id: number;
    readonly name: string;
}

/** What the tickets of a venue need to know of it. */
export interface Venue {
    readonly place: number;
    readonly catalogue: Catalogue;
    readonly tables: readonly Table[];
    readonly extras: readonly Extra[];
    readonly devices: readonly Device[];
    readonly clients: readonly Client[];
    /** Customers' accounts that tickets may be charged to, with their invoice client. */
    readonly accounts: readonly { readonly id: number; readonly client: Client | null }[];
    readonly takesPayPal: boolean;
    /** The tax services that have every record of this venue. */
    readonly reportsTo: readonly ('SII' | 'BAI')[];
    readonly taxid: string;
}
