import { DataObject, describe } from './data-object';
import type { Place } from './place';
import type { User } from './user';
import type { Photo } from './schema';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface WaiterData {
    status: string | null;
    place: Place | null;
    user: User | null;
    photo: Photo;
    email: string | null;
}

export class WaiterData extends DataObject {
    static {
        describe(this, 'STAFF');
    }
}

export class Waiter extends WaiterData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('STAFF', objid, data, options);
    }
}
