import type { ChangeRecord } from '@wire/records';

/** Whose changes they are: nobody else's login may send them. */
export interface ChangeOwner {
    readonly access: string | null;
    readonly session: string | null;
    /** The account or the table behind the session, once it is known. */
    readonly who: string | null;
}

/** Whoever scans a table's code again after this time is there for another meal. */
const VISIT_S = 8 * 60 * 60;

type StoredChange = ChangeRecord & { owner?: ChangeOwner; taken?: string };

/** What somebody has left on this device, with the session in which they worked. */
export interface LeftWork {
    readonly session: string;
    readonly changes: readonly ChangeRecord[];
}

export interface ChangesStore {
    GetChanges(): Promise<ChangeRecord[] | null>;
    SetChanges(changes: readonly ChangeRecord[]): Promise<boolean>;
    AdoptChanges(keep: (changes: readonly ChangeRecord[]) => Promise<boolean>): Promise<void>;
}

/**
 * The private key of a venue may lie on no disk, where it outlasts its deletion. Should the device die before it is sent, the
 * owner chooses the file again.
 */
const holdsKey = ({ entrynfo }: ChangeRecord): boolean =>
    entrynfo.table === 'PLACELINK' && entrynfo['link'] === 'pemcert' && Boolean(entrynfo['b64']);

/** The device's copy of the changes that await the server, among them those of others who used this device. */
export class StoredChanges {
    private _owner: ChangeOwner = { access: null, session: null, who: null };
    private _others: StoredChange[] = [];
    private _loaded: Promise<void> | null = null;
    private _writing: Promise<boolean> = Promise.resolve(true);
    private _next: Promise<boolean> | null = null;

    constructor(private readonly _store: ChangesStore) {}

    /**
     * Hands the stored changes that this owner may send to `take`. When somebody else was at work before, `leave` gives
     * up their changes. All in one step: a write in between would find some of them nowhere.
     */
    async SetOwner(
        owner: ChangeOwner,
        leave: () => readonly ChangeRecord[],
        take: (own: readonly ChangeRecord[]) => void,
    ): Promise<void> {
        await this._load();
        if (owner.session !== this._owner.session) this._others.push(...this._signed(leave()));
        this._owner = owner;
        const own = this._others.filter(change => this._isOwn(change) && !isOverdue(change));
        this._others = this._others.filter(change => !this._isOwn(change));
        take(own.map(({ owner: _, ...change }) => change));
    }

    /** Takes in what pages have left behind that ended after this one began; their owner gets it at the next `SetOwner`. */
    async Adopt(changes: () => readonly ChangeRecord[]): Promise<void> {
        await this._load();
        await this._store.AdoptChanges(left => {
            this._others.push(...left);
            return this.Write(changes);
        });
    }

    /** What one of the staff has left here for a venue, except for what these sessions left; null when there is nothing. */
    LeftAt(place: string, except: ReadonlySet<string>): LeftWork | null {
        const isLeft = ({ owner, taken, place: at }: StoredChange) =>
            at === place && !taken && owner?.access === 'LOGIN' && owner.session && !except.has(owner.session);
        const session = this._others.find(isLeft)?.owner?.session;
        if (!session) return null;
        return { session, changes: this._others.filter(change => isLeft(change) && change.owner!.session === session) };
    }

    Forget({ changes }: LeftWork): void {
        this._others = this._others.filter(change => !changes.includes(change));
    }

    /** Writes the newest state. A write that waits for the one before it serves everybody who asks meanwhile. */
    Write(changes: () => readonly ChangeRecord[]): Promise<boolean> {
        this._next ??= this._writing.then(async () => {
            await this._load();
            this._next = null;
            const all = [...this._others, ...this._signed(changes())];
            this._writing = this._store.SetChanges(all.filter(change => !holdsKey(change))).catch(() => false);
            return this._writing;
        });
        return this._next;
    }

    /** Ends when all that was to be written is. */
    get Written(): Promise<boolean> {
        return this._next ?? this._writing;
    }

    private _load(): Promise<void> {
        return (this._loaded ??= this._store.GetChanges().then(changes => {
            if (!changes?.length) return;
            console.log(`[STORAGE] Found ${changes.length} changes from previous sessions`);
            this._others = changes;
        }));
    }

    private _signed(changes: readonly ChangeRecord[]): StoredChange[] {
        const owner = this._owner;
        return changes.map(change => ({ ...change, owner }));
    }

    private _isOwn({ owner }: StoredChange): boolean {
        const { access, session, who } = this._owner;
        if (!owner) return true;
        return owner.session === session || (who !== null && owner.who === who && owner.access === access);
    }
}

/** An order that a guest could not send on another day must not reach the kitchen today. */
function isOverdue({ owner, made }: StoredChange): boolean {
    return owner?.access === 'GUEST' && made !== undefined && made < Date.now() / 1000 - VISIT_S;
}
