import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { PlacePrint } from './place-print';
import type { PrintProduct } from './print-product';
import type { Product } from './product';
import { takesIn } from './catalogue/product-links';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

/** BAR prints receipts, KIT the orders of the kitchen, SPC the products that are routed to it. */
export type PrinterType = 'BAR' | 'KIT' | 'SPC';

export interface PrintDeviceData {
    rasppi: PlacePrint | null;
    status: RowStatus | null;
    name: string | null;
    type: PrinterType | null;
    /** The printer's name at the print service. */
    device: string | null;
    /** Paper width in millimetres. */
    width: number;
    /** Font size in pixels. */
    font: number;
    /** Margins in millimetres. */
    top: number;
    right: number;
    bottom: number;
    left: number;
    updates: boolean;
    oncash: boolean;
    oncard: boolean;
    copies: number;
    bold: boolean;
    readonly style: string | null;
    readonly products: readonly PrintProduct[];
}

const MEASURES = { width: 58, font: 12, top: 0, right: 0, bottom: 0, left: 0, copies: 1 };

export class PrintDeviceData extends DataObject {
    static {
        describe(this, 'PRINTER', {
            names: { mt: 'top', mr: 'right', mb: 'bottom', ml: 'left' },
            missing: MEASURES,
            parent: 'rasppi',
        });
    }

    AddProduct(product: PrintProduct): void {
        this.AddChild('products', product);
    }

    DelProduct(product: PrintProduct): void {
        this.DelChild('products', product);
    }
}

/** A printer of the venue. */
export class PrintDevice extends PrintDeviceData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRINTER', objid, data, options);
    }

    override get products(): readonly PrintProduct[] {
        return (this.GetChildren('products') as readonly PrintProduct[]).filter(link => link.IsValid);
    }

    /** Removed links too, so that the server hears that they are. */
    override get Children(): readonly DataObject[] {
        return this.GetChildren('products');
    }

    override get updates(): boolean {
        return this._flag('updates');
    }

    override set updates(value: boolean) {
        this._setFlag('updates', value);
    }

    override get oncash(): boolean {
        return this._flag('oncash');
    }

    override set oncash(value: boolean) {
        this._setFlag('oncash', value);
    }

    override get oncard(): boolean {
        return this._flag('oncard');
    }

    override set oncard(value: boolean) {
        this._setFlag('oncard', value);
    }

    override get Change(): Record<string, unknown> {
        const [updates, oncash, oncard] = [this.updates, this.oncash, this.oncard].map(flag => (flag ? '1' : '0'));
        return { ...super.Change, updates, oncash, oncard };
    }

    get IsValid(): boolean {
        return isLive(this.status);
    }

    get IsDeleted(): boolean {
        return this.status === 'DE';
    }

    /**
     * Whether orders of the product come here. Open orders name the record that a product had before it was saved anew or
     * removed: its link may have ended, or stay with the record that the printer had then.
     */
    Routes(product: Product): boolean {
        const listed = this.products.map(link => link.product);
        if (takesIn(listed, product)) return true;
        const earlier = this.rasppi?.printers.filter(({ device }) => device === this.device) ?? [];
        return !product.IsValid && earlier.some(printer => printer._HasNamed(product));
    }

    private _HasNamed(product: Product): boolean {
        return (this.GetChildren('products') as readonly PrintProduct[]).some(link => link.product === product);
    }

    /** A printer gets a new record whenever one of its products is saved anew: the device stays. */
    get Latest(): PrintDevice {
        const isNext = ({ IsValid, device, type }: PrintDevice) =>
            IsValid && device === this.device && type === this.type;
        return (this.IsDeleted && this.rasppi?.printers.find(isNext)) || this;
    }

    /**
     * Lets the printer follow a product that was saved as a new record. Answers the printer that takes this one's place,
     * or null where the links could be changed in place. A link to a product that is gone ends.
     */
    SetProduct(oldproduct: Product, newproduct: Product): PrintDevice | null {
        const links = this.IsValid ? this.products.filter(({ product }) => product === oldproduct) : [];
        if (!links.length) return null;
        if (oldproduct.isgroup || newproduct.status === 'DE') {
            for (const link of links) {
                if (newproduct.status === 'DE') link.status = 'DE';
                else link.product = newproduct;
            }
            return null;
        }
        const copy = this.Copy();
        for (const link of copy.products) if (link.product === oldproduct) link.product = newproduct;
        copy.CopyOf = null;
        return copy;
    }

    /** Only a bar printer can be told to leave these prints to others. */
    private _flag(name: string): boolean {
        return this.type !== 'BAR' || (this.Record[name] as boolean);
    }

    private _setFlag(name: string, value: boolean): void {
        if (this.patchValue(this.Record, name, value)) this.FieldChanged(name);
    }
}
