import { DataObject, describe } from './data-object';
import type { QrCode } from './qr-code';
import type { User } from './user';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface SessionData {
    status: string | null;
    id: string | null;
    deviceid: string | null;
    user: User | null;
    qrcode: QrCode | null;
}

export class SessionData extends DataObject {
    static {
        describe(this, 'SESSION');
    }
}

export class Session extends SessionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('SESSION', objid, data, options);
    }
}
