/*
 * Ties a product or group to a printer, with links to single options below it. Validity is read
 * from the printer downwards, while a refresh climbs from the link up to its printer.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { PrintDevice } from './print-device';
import type { PrintProductOption } from './print-product-option';
import type { Product } from './product';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface PrintProductData {
    status: RowStatus | null;
    printer: PrintDevice | null;
    product: Product | null;
    readonly options: readonly PrintProductOption[];
}

export class PrintProductData extends DataObject {
    static {
        describe(this, 'PRINTERPRODUCT', { owns: ['options'], parent: 'printer', touchesParent: true });
    }

    AddOption(option: PrintProductOption): void {
        this.AddChild('options', option);
    }

    DelOption(option: PrintProductOption): void {
        this.DelChild('options', option);
    }
}

/** A product or group whose orders a printer prints. */
export class PrintProduct extends PrintProductData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRINTERPRODUCT', objid, data, options);
    }

    /** Who shows a printer shows what it prints. */
    override UpRefresh(): void {
        super.UpRefresh();
        // A link that has no printer yet ends the climb here.
        this.printer?.UpRefresh();
    }

    /**
     * Once the printer is not live, its links are invalid whatever their own status, so its
     * `products` list comes out empty; `_HasNamed` in the printer reads the unfiltered children
     * and still finds them.
     */
    get IsValid(): boolean {
        return isLive(this.status) && (this.printer?.IsValid ?? false);
    }
}
