import type { Row, Store } from '../store/store';

/** What somebody is to a venue. A customer is an account that orders for delivery. */
export type Role = 'owner' | 'waiter' | 'guest' | 'customer' | 'stranger';

/** Whoever a session belongs to: an account, or a guest at a table. */
export class Caller {
    /** The way in that the device named, which tells customers from staff; it never opens anything that is not public. */
    access: string | null = null;
    /** The server itself, which works out and signs what others have sold. */
    readonly isHouse: boolean = false;
    /** Whether what this person was to a venue still counts after they have left it. */
    private readonly _isFormer: boolean = false;

    constructor(
        /** The id of the SESSION row. */
        readonly session: string,
        /** The session's secret, known from the request alone. */
        readonly key: string,
        readonly device: string,
        readonly user: string | null,
        readonly qrcode: string | null,
        private readonly _store: Store,
    ) {}

    /** The same person with the rights that they had as long as they belonged to a staff. */
    former(): Caller {
        const former = Object.create(Object.getPrototypeOf(this) as object) as Caller;
        return Object.assign(former, this, { _isFormer: true });
    }

    /** In whose name the log has what follows from this. */
    get author(): string {
        return this.session;
    }

    /** Whether a session is this one, or another one of the same account. */
    isOwn(session: string | null | undefined): boolean {
        if (!session || session === this.session) return session === this.session;
        return this.user !== null && this._store.get('SESSION', session)?.user === this.user;
    }

    /** Whether this is somebody without a venue of their own or a place in a staff. */
    get isOutsider(): boolean {
        const { user, _store: store } = this;
        return !user || (store.find('PLACE', { user }).length === 0 && store.find('STAFF', { user }).length === 0);
    }

    roleAt(place: string): Role {
        if (this.qrcode) {
            const table = this._store.get('QRCODE', this.qrcode);
            const isOpen = table?.status !== 'DE' && this._store.get('PLACE', place)?.status === 'AC';
            return table?.place === place && isOpen ? 'guest' : 'stranger';
        }
        if (!this.user) return 'stranger';
        const venue = this._store.get('PLACE', place);
        if (!venue) return 'stranger';
        if (venue.user === this.user) return 'owner';
        const member = this._store.find('STAFF', { place, user: this.user });
        const counts = ({ status }: Row): boolean => status === 'AC' || (status === 'DE' && this._isFormer);
        const account = this._store.get('USER', this.user);
        if (member.some(row => row.status === 'PA' || counts(row)) && account && counts(account)) return 'waiter';
        // Tickets that somebody wrote as a waiter would count as the customer's own.
        return this.access === 'DEVRY' && member.length === 0 ? 'customer' : 'stranger';
    }
}

export const isStaff = (role: Role): boolean => role === 'owner' || role === 'waiter';
