import { DataObject, describe } from './data-object';
import type { Address } from './address';
import type { User } from './user';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface UserAddressData {
    status: string | null;
    user: User | null;
    address: Address | null;
}

export class UserAddressData extends DataObject {
    static {
        describe(this, 'USERADDRESS');
    }
}

export class UserAddress extends UserAddressData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('USERADDRESS', objid, data, options);
    }
}
