/*
 * Decides whether a supplement applies to a ticket: first by its table, then by what was ordered.
 * Links to tables and products carry both answers, and for a guest the table links come partly
 * from the guest's own table. When a product is replaced, the links are made to follow the new
 * record.
 */
import type { RowStatus } from '@wire/statuses';
import type { BaseObject } from './base/base-object';
import { describe } from './base/describe';
import type { ExtraPeriod } from './extra-period';
import type { ExtraProduct } from './extra-product';
import type { ExtraQrCode } from './extra-qr-code';
import type { Place } from './place';
import type { Product } from './product';
import { takesIn } from './catalogue/product-links';
import type { QrCode } from './qr-code';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';
import { TimedObject } from './base/timed-object';

/** A fixed amount for a ticket or for each unit, or a percentage of what the units cost. */
export type ExtraType = 'TICKET' | 'ITEMFIXED' | 'ITEMPCNT';

export interface ExtraData {
    status: RowStatus | null;
    place: Place | null;
    name: string | null;
    price: number | null;
    photo: string | null;
    base64: string | null;
    description: string | null;
    type: ExtraType | null;
    allday: boolean;
    allprd: boolean;
    readonly periods: readonly ExtraPeriod[];
    readonly tables: readonly ExtraQrCode[];
    readonly products: readonly ExtraProduct[];
}

export class ExtraData extends TimedObject {
    static {
        const initial = { allday: true, allprd: true };
        describe(this, 'EXTRA', { names: { photo64: 'base64' }, initial, parent: 'place' });
    }

    AddTable(table: ExtraQrCode): void {
        this.AddChild('tables', table);
    }

    DelTable(table: ExtraQrCode): void {
        this.DelChild('tables', table);
    }
}

/** A supplement: what a venue adds to what is ordered at chosen tables. */
export class Extra extends ExtraData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('EXTRA', objid, data, options);
    }

    override get products(): readonly ExtraProduct[] {
        return this._links as readonly ExtraProduct[];
    }

    /** Guests are told of their own table's links alone, which hang on the table. */
    override get tables(): readonly ExtraQrCode[] {
        const own = this.GetChildren('tables') as readonly ExtraQrCode[];
        const table = this.data.qrcode;
        if (!table) return own;
        // A link may be known both here and from the table, and the set keeps it once. The table
        // lists links of other supplements too, hence the comparison with this one.
        return [...new Set([...own, ...table.extras.filter(link => link.IsValid && link.extra === this)])];
    }

    /**
     * Goes through the getters, so links found only by way of the guest's table are among the
     * children as well.
     */
    override get Children(): readonly BaseObject[] {
        return [...this.periods, ...this.tables, ...this.products];
    }

    /**
     * With allprd set the product links are not looked at, and even a missing product passes.
     */
    _CheckApplies(product: Product | null): boolean {
        return (
            this.allprd ||
            takesIn(
                this.products.map(link => link.product),
                product,
            )
        );
    }

    /**
     * One active item that passes is enough: with two items ordered and only one of them covered,
     * the answer is true. Items of another status don't count, so a ticket left without active
     * ones gets false, as does a cancelled ticket.
     */
    ApplyToTicket(ticket: Ticket): boolean {
        const items = ticket.products.filter(item => item.status === 'AC');
        if (!items.length || ticket.IsCancelled || !this.ApplyToTable(ticket.qrcode)) return false;
        return items.some(item => this._CheckApplies(item.product));
    }

    /**
     * A supplement without valid table links applies nowhere; there is no setting for all tables,
     * unlike allprd for products. Tables are compared by identity, so both sides must hold the
     * same object.
     */
    ApplyToTable(table: QrCode | null): boolean {
        return table !== null && this.tables.some(link => link.IsValid && link.qrcode === table);
    }

    /** As `SetProduct` of an offer. */
    SetProduct(oldproduct: Product, newproduct: Product): Extra | null {
        // The base class picks the links and calls back for each that has to move; the cast holds
        // because the links of a supplement are its products.
        return this._Follow(oldproduct, newproduct, link => (link as ExtraProduct).Follow(newproduct));
    }
}
