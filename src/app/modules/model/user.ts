import { DataObject, describe } from './data-object';
import type { Place } from './place';
import type { Session } from './session';
import type { UserAddress } from './user-address';
import type { Waiter } from './waiter';
import type { Photo } from './schema';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface UserData {
    status: string | null;
    email: string | null;
    firstname: string | null;
    lastname: string | null;
    photo: Photo;
    phone: string | null;
    lang: string | null;
    license: boolean;
    readonly places: readonly Place[];
    readonly waiters: readonly Waiter[];
    readonly address: readonly UserAddress[];
    readonly session: readonly Session[];
}

export class UserData extends DataObject {
    static {
        describe(this, 'USER', { names: { waiter: 'waiters' } });
    }
}

export class User extends UserData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('USER', objid, data, options);
    }

    get fullname(): string {
        return [this.firstname, this.lastname].filter(Boolean).join(' ');
    }
}
