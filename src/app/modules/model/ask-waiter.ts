import { DataObject, describe } from './data-object';
import type { QrCode } from './qr-code';
import type { Session } from './session';
import type { Ticket } from './ticket';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface AskWaiterData {
    status: string | null;
    session: Session | null;
    qrcode: QrCode | null;
    reason: string | null;
    amount: number | null;
    ticket: Ticket | null;
}

export class AskWaiterData extends DataObject {
    static {
        describe(this, 'ASKWAITER');
    }
}

export class AskWaiter extends AskWaiterData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('ASKWAITER', objid, data, options);
    }
}
