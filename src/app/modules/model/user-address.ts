/*
 * Ties one user to one address in a record with a status of its own. The interface merges with the
 * class of the same name and gives it typed fields, while describe names the table, the owned
 * address and the parent user.
 */
import type { RowStatus } from '@wire/statuses';
import type { Address } from './address';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { User } from './user';

export interface UserAddressData {
    status: RowStatus | null;
    user: User | null;
    address: Address | null;
}

export class UserAddressData extends DataObject {
    static {
        describe(this, 'USERADDRESS', { owns: ['address'], parent: 'user' });
    }
}

/** An address to which a user has orders delivered. */
export class UserAddress extends UserAddressData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('USERADDRESS', objid, data, options);
    }

    get IsValid(): boolean {
        return this.status === 'AC';
    }
}
