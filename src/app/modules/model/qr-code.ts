import { DataObject, describe } from './data-object';
import type { AskWaiter } from './ask-waiter';
import type { DrawItem } from './draw-item';
import type { ExtraQrCode } from './extra-qr-code';
import type { Place } from './place';
import type { PlaceArea } from './place-area';
import type { Session } from './session';
import type { Ticket } from './ticket';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface QrCodeData {
    status: string | null;
    place: Place | null;
    prefix: string | null;
    number: string | null;
    area: PlaceArea | null;
    draw: DrawItem | null;
    authorization: string | null;
    readonly sessions: readonly Session[];
    readonly requests: readonly AskWaiter[];
    readonly tickets: readonly Ticket[];
    readonly extras: readonly ExtraQrCode[];
}

export class QrCodeData extends DataObject {
    static {
        describe(this, 'QRCODE');
    }
}

export class QrCode extends QrCodeData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('QRCODE', objid, data, options);
    }
}
