/*
 * Models an account with its venues, jobs, sessions and delivery addresses. UserData holds the
 * fields and the methods that change its lists; User derives names and states from them. A
 * delivery address hangs on a UserAddress entry, which AddDelivery creates and DelDelivery marks
 * as deleted, and delivery reads only the valid entries.
 */
import type { UserStatus } from '@wire/statuses';
import type { Address } from './address';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { Session } from './session';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import { UserAddress } from './user-address';
import type { Waiter } from './waiter';

export interface UserData {
    status: UserStatus | null;
    email: string | null;
    firstname: string | null;
    lastname: string | null;
    photo: string | null;
    base64: string | null;
    phone: string | null;
    lang: string | null;
    license: boolean;
    readonly places: readonly Place[];
    readonly waiters: readonly Waiter[];
    readonly address: readonly UserAddress[];
    readonly sessions: readonly Session[];
}

export class UserData extends DataObject {
    static {
        // The names on the left stand for the fields on the right, so photo64 belongs to base64. A
        // new user starts with license true.
        describe(this, 'USER', {
            names: { photo64: 'base64', waiter: 'waiters', session: 'sessions' },
            initial: { license: true },
            owns: ['places', 'waiters'],
        });
    }

    AddPlace(place: Place): void {
        this.AddChild('places', place);
    }

    DelPlace(place: Place): void {
        this.DelChild('places', place);
    }

    AddWaiter(waiter: Waiter): void {
        this.AddChild('waiters', waiter);
    }

    AddSession(session: Session): void {
        this.AddChild('sessions', session);
    }

    AddAddress(address: UserAddress): void {
        this.AddChild('address', address);
    }

    DelAddress(address: UserAddress): void {
        this.DelChild('address', address);
    }
}

/** An account: the owner of venues, somebody who works in them, or a delivery customer. */
export class User extends UserData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('USER', objid, data, options);
    }

    get fullname(): string | null {
        // Without a first name there is no full name, even if a last name is known.
        if (!this.firstname) return null;
        return this.lastname ? `${this.firstname} ${this.lastname}` : this.firstname;
    }

    get IsActive(): boolean {
        return this.status === 'AC';
    }

    get IsPending(): boolean {
        return this.status === 'PA';
    }

    get delivery(): readonly Address[] {
        // An entry that isn't valid or has no address yields an empty array, which flatMap drops.
        return this.address.flatMap(entry => (entry.IsValid && entry.address) || []);
    }

    async AddDelivery(address: Address): Promise<boolean> {
        const entry = new UserAddress(null, this.data);
        entry.user = this;
        entry.address = address;
        entry.status = 'AC';
        // Listed before the commit is awaited, so the address shows up without waiting for the
        // server.
        this.AddAddress(entry);
        // A customer without an account is known on this device alone.
        return this.IsVolatile || entry.DoCommit();
    }

    async DelDelivery(address: Address): Promise<boolean> {
        // Compares objects, not their contents: an equal address held in another object isn't
        // found. The result is a copy, so the list may change while the statuses are set.
        const entries = this.address.filter(entry => entry.address === address);
        for (const entry of entries) entry.status = 'DE';
        // An entry that is no longer listed after its status changed isn't sent.
        const sent = this.IsVolatile ? [] : entries.filter(entry => this.address.includes(entry));
        // With nothing to send this is true, as every is for an empty array; otherwise one failed
        // commit makes it false.
        return (await Promise.all(sent.map(entry => entry.DoCommit()))).every(Boolean);
    }
}
