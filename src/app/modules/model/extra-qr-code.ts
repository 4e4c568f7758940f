/*
 * Links a supplement to a table. The supplement finds the tables it applies at through these
 * links, and counts only those that are valid.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { Extra } from './extra';
import type { QrCode } from './qr-code';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface ExtraQrCodeData {
    status: RowStatus | null;
    extra: Extra | null;
    qrcode: QrCode | null;
}

export class ExtraQrCodeData extends DataObject {
    static {
        describe(this, 'EXTRATABLE', { parent: 'extra', touchesParent: true });
    }
}

/** A table at which a supplement applies. */
export class ExtraQrCode extends ExtraQrCodeData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('EXTRATABLE', objid, data, options);
    }

    /**
     * Needs a live row and a valid table; a link without a table is not valid.
     */
    get IsValid(): boolean {
        return isLive(this.status) && (this.qrcode?.IsValid ?? false);
    }
}
