/*
 * Gives a venue its typed fields and the methods that change its lists. The interface and the
 * class share one name, so TypeScript merges them: the interface declares the fields, and the
 * static block hands describe the table name, the renamed columns and the parent field. The lists
 * are readonly to callers; an Add or Del method passes the list's field name and the child on to
 * AddChild or DelChild of DataObject.
 */
import type { RowStatus } from '@wire/statuses';
import type { Address } from './address';
import type { Audit } from './audit';
import type { Business } from './business';
import type { CashChange } from './cash-change';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Extra } from './extra';
import type { Offer } from './offer';
import type { PayAccount } from './pay-account';
import type { Payment } from './payment';
import type { PaypalInfo } from './paypal-info';
import type { PlaceArea } from './place-area';
import type { PlaceLink } from './place-link';
import type { PlaceOption } from './place-option';
import type { PlacePrint } from './place-print';
import type { Product } from './product';
import type { QrCode } from './qr-code';
import type { Ticket } from './ticket';
import type { User } from './user';
import type { Waiter } from './waiter';

export interface PlaceData {
    status: RowStatus | null;
    /** The owner. */
    user: User | null;
    name: string | null;
    description: string | null;
    photo: string | null;
    photo64: string | null;
    logo: string | null;
    logo64: string | null;
    address: Address | null;
    business: string | null;
    company: boolean;
    activity: string | null;
    taxid: string | null;
    fiscal: Address | null;
    phone: string | null;
    /**
     * A row brings this as a list, but the field holds one object or null: once the server knows
     * the account, a row with paypal: [] leaves null here.
     */
    paypal: PaypalInfo | null;
    printsvc: PlacePrint | null;
    readonly products: readonly Product[];
    readonly options: readonly PlaceOption[];
    readonly links: readonly PlaceLink[];
    readonly tables: readonly QrCode[];
    readonly offers: readonly Offer[];
    readonly extras: readonly Extra[];
    readonly waiters: readonly Waiter[];
    readonly tickets: readonly Ticket[];
    readonly cashchanges: readonly CashChange[];
    readonly audits: readonly Audit[];
    readonly payaccounts: readonly PayAccount[];
    readonly transaction: readonly Payment[];
    readonly clients: readonly Business[];
}

/** The record of a venue, and the lists of all that belongs to it. */
export class PlaceData extends DataObject {
    static {
        // The names lead from a row's column to the field: printer: ['6'] in a PLACE row fills
        // printsvc. A column that is already called like its field, such as products, needs no
        // entry.
        describe(this, 'PLACE', {
            names: { cashchange: 'cashchanges', accounts: 'payaccounts', printer: 'printsvc' },
            parent: 'user',
        });
    }

    /** The floor areas in which the venue's tables stand. */
    get areas(): readonly PlaceArea[] {
        // A table without an area gives an empty array, which flatMap flattens away, and the Set
        // keeps an area once, at the place of its first table. Tables in patio, none, bar, patio
        // give patio and bar; an area without tables does not appear.
        return [...new Set(this.tables.flatMap(({ area }) => area ?? []))];
    }

    AddProduct(product: Product): void {
        this.AddChild('products', product);
    }

    DelProduct(product: Product): void {
        this.DelChild('products', product);
    }

    /**
     * There is no DelOption to go with this: a setting is turned off by writing another value to
     * its record, which stays in the list.
     */
    AddOption(option: PlaceOption): void {
        this.AddChild('options', option);
    }

    AddLink(link: PlaceLink): void {
        this.AddChild('links', link);
    }

    AddTable(table: QrCode): void {
        this.AddChild('tables', table);
    }

    DelTable(table: QrCode): void {
        this.DelChild('tables', table);
    }

    AddOffer(offer: Offer): void {
        this.AddChild('offers', offer);
    }

    DelOffer(offer: Offer): void {
        this.DelChild('offers', offer);
    }

    AddExtra(extra: Extra): void {
        this.AddChild('extras', extra);
    }

    DelExtra(extra: Extra): void {
        this.DelChild('extras', extra);
    }

    AddWaiter(waiter: Waiter): void {
        this.AddChild('waiters', waiter);
    }

    DelWaiter(waiter: Waiter): void {
        this.DelChild('waiters', waiter);
    }

    AddTicket(ticket: Ticket): void {
        this.AddChild('tickets', ticket);
    }

    DelTicket(ticket: Ticket): void {
        this.DelChild('tickets', ticket);
    }

    /**
     * AddChild takes the name of the field, cashchanges, and not that of the column, cashchange.
     */
    AddCashChange(change: CashChange): void {
        this.AddChild('cashchanges', change);
    }

    AddAudit(audit: Audit): void {
        this.AddChild('audits', audit);
    }

    AddPayAccount(account: PayAccount): void {
        this.AddChild('payaccounts', account);
    }

    DelPayAccount(account: PayAccount): void {
        this.DelChild('payaccounts', account);
    }
}
