/*
 * Models a person's job in a venue, which is the parent of the record. The job has a status, photo
 * and email of its own, apart from those of the user it points to; name and sessions come from
 * that user, who may be null.
 */
import type { UserStatus } from '@wire/statuses';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { User } from './user';

export interface WaiterData {
    status: UserStatus | null;
    place: Place | null;
    user: User | null;
    photo: string | null;
    base64: string | null;
    /** The address that the invitation went to. */
    email: string | null;
}

export class WaiterData extends DataObject {
    static {
        describe(this, 'STAFF', { names: { photo64: 'base64' }, parent: 'place' });
    }
}

/** Somebody who works in a venue. */
export class Waiter extends WaiterData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('STAFF', objid, data, options);
    }

    get avatar(): string | null {
        // The job's own photo wins; otherwise one is made from the user's name, or from null
        // without a user.
        return this.photo ?? this.avatarPhoto(this.user?.fullname ?? null);
    }

    get hasPhoto(): boolean {
        // The photo field may itself hold an avatar photo, which doesn't count.
        return Boolean(this.photo) && !this.isAvatarPhoto(this.photo);
    }

    get IsValid(): boolean {
        return this.status === 'PA' || this.status === 'AC';
    }

    get IsActive(): boolean {
        return this.status === 'AC';
    }

    get IsOnline(): boolean {
        // One active session is enough; without a user it is false.
        return this.user?.sessions.some(session => session.IsActive) ?? false;
    }
}
