import type { ChangeRecord, Relation, Requirement, UpdateRow } from '@wire/records';
import { ChangeRefusal, FindRefusal, SortChanges, requirements } from './change-order';
import { ChangeOwner, LeftWork, StoredChanges } from './stored-changes';
import { correctTimes } from './unsure-times';

const BODY_SIZE = 8_000_000;
const IDENTITY = ['table', 'objid', '_uuid', '_actn'];

/** With the server time of the answer that took it. */
type TakenChange = ChangeRecord & { taken?: string };

/** Position of the record of the same object, or -1. */
export function _IndexOfChange({ entrynfo }: ChangeRecord, list: readonly ChangeRecord[]): number {
    const { table, objid, _uuid } = entrynfo;
    return list.findIndex(
        ({ entrynfo: other }) =>
            other.table === table && ((!!objid && other.objid === objid) || (!!_uuid && other._uuid === _uuid)),
    );
}

/**
 * The local changes on their way to the server: one record for each object, each after the records it requires. What is
 * being sent stays as it is until its answer has come; records committed meanwhile wait in a list of their own.
 */
export class Changeset {
    private _syncchanges: ChangeRecord[] = [];
    private _waitchanges: ChangeRecord[] = [];
    /** What the server has taken, until the device has stored the rows that came of it. */
    private _taken: TakenChange[] = [];
    /** From objects' own identifiers to server ids. */
    private readonly _uuids_done = new Map<string, string>();
    private readonly _reserved = new Map<string, Promise<void>>();
    private _sending = false;
    private _hasMore = false;

    constructor(private readonly _stored: StoredChanges) {}

    get Changes(): readonly ChangeRecord[] {
        return this._waitchanges.length ? [...this._syncchanges, ...this._waitchanges] : this._syncchanges;
    }

    get Length(): number {
        return this._syncchanges.length + this._waitchanges.length;
    }

    _resolvedobjid(uuid: string | null | undefined): string | undefined {
        return uuid ? this._uuids_done.get(uuid) : undefined;
    }

    /**
     * The server makes room for an object, and answers with its id, or null when there is none to be had. Until then its
     * records are safe here and wait: sent before, they would make another object of it.
     */
    Reserve(uuid: string, answer: Promise<string | null>): void {
        const reserved = answer.then(async objid => {
            this._reserved.delete(uuid);
            if (!objid) return;
            this._uuids_done.set(uuid, objid);
            for (const record of this._sending ? this._waitchanges : this._syncchanges) this._resolve(record);
            if (this.Length) await this._WriteSyncChanges();
        });
        this._reserved.set(uuid, reserved);
    }

    /** Ends when nothing waits for the id of its object any more. */
    async Released(): Promise<void> {
        await Promise.all(this._reserved.values());
    }

    /** Takes the records in, or leaves everything as it was and answers why. */
    Commit(records: readonly ChangeRecord[]): ChangeRefusal | null {
        const trial = [...(this._sending ? this._waitchanges : this._syncchanges)];
        for (const record of records) {
            this._resolve(record);
            replace(trial, record);
        }
        SortChanges(trial);
        const given = records.filter(record => trial.includes(record));
        const refusal = FindRefusal(given, trial, relation => this._isKnown(relation));
        if (refusal) return refusal;
        if (this._sending) this._waitchanges = trial;
        else this._syncchanges = trial;
        return null;
    }

    /** What the server took later than the given time: rows of that time do not have it yet. */
    TakenSince(timestamp: string): readonly ChangeRecord[] {
        return this._taken.filter(({ taken }) => taken! > timestamp);
    }

    /** The server has taken these. Whoever starts again from the device's stored rows still needs them. */
    Keep(changes: readonly ChangeRecord[], taken: string): void {
        for (const change of changes) this._resolve(change);
        this._taken.push(...changes.map(change => ({ ...change, taken })));
    }

    /** The rows up to the given time are stored. */
    Forget(timestamp: string): void {
        const before = this._taken.length;
        this._taken = [...this.TakenSince(timestamp)];
        if (this._taken.length < before) void this._WriteSyncChanges();
    }

    /** The last request had no room for all that was pending. */
    get HasMore(): boolean {
        return this._hasMore;
    }

    /** The body of the next request, which nobody changes until `_resolve_waitchanges` or `_append_waitchanges`. */
    _resolve_syncchanges(reference: number): readonly ChangeRecord[] {
        const ready = this._syncchanges.filter(record => !this._isReserved(record));
        const reserved = this._syncchanges.filter(record => !ready.includes(record));
        // A day without a network, or some photos, would exceed what a server takes at once, and never arrive.
        const rest = ready.splice(fitting(ready));
        this._hasMore = rest.length > 0;
        this._syncchanges = ready;
        this._waitchanges = [...rest, ...reserved, ...this._waitchanges];
        for (const record of this._syncchanges) {
            record.reference = reference;
            correctTimes(record);
            this._resolve(record);
        }
        this._sending = true;
        return this._syncchanges;
    }

    /**
     * The server has taken what was sent: what waited meanwhile is next. Answers the rows to apply: objects that have changed
     * again keep their own values.
     */
    _resolve_waitchanges(updates: readonly UpdateRow[]): UpdateRow[] {
        for (const { _uuid, objid } of updates) if (_uuid) this._uuids_done.set(_uuid, objid);
        // Rows that came with a session answer no request: what is pending was not sent, and is put on top of them.
        if (!this._sending) return [...updates];
        this._syncchanges = this._waitchanges;
        this._waitchanges = [];
        this._sending = false;
        if (!this._syncchanges.length) return [...updates];

        const changed = new Set<string>();
        for (const record of this._syncchanges) {
            this._resolve(record);
            const { table, objid, _uuid } = record.entrynfo;
            if (objid) changed.add(`${table}@${objid}`);
            if (_uuid) changed.add(`${table}@${_uuid}`);
        }
        const isChanged = ({ table, objid, _uuid }: UpdateRow) =>
            changed.has(`${table}@${objid}`) || (!!_uuid && changed.has(`${table}@${_uuid}`));
        return updates.filter(row => !isChanged(row));
    }

    /** The server has not taken what was sent: it stays, joined by what waited meanwhile. */
    _append_waitchanges(): void {
        this._sending = false;
        if (!this._waitchanges.length) return;
        const all = [...this._syncchanges];
        for (const record of this._waitchanges) replace(all, record);
        SortChanges(all);
        this._syncchanges = all;
        this._waitchanges = [];
    }

    /** Says for whom the changes are made. What somebody else left on this device stays there until they are back. */
    async SetOwner(owner: ChangeOwner): Promise<void> {
        await this._stored.SetOwner(
            owner,
            () => this._leave(),
            own => this._return(own),
        );
        // They are safe under their old owner until then, and what people wait for comes next.
        if (this.Length) void this._WriteSyncChanges();
    }

    /** What one of the staff has left here for a venue, as far as one request takes it. */
    LeftAt(place: string, except: ReadonlySet<string>): LeftWork | null {
        const left = this._stored.LeftAt(place, except);
        left?.changes.forEach(correctTimes);
        return left && { ...left, changes: left.changes.slice(0, fitting(left.changes)) };
    }

    /** The server has taken it. */
    async ForgetLeft(left: LeftWork): Promise<void> {
        this._stored.Forget(left);
        await this._WriteSyncChanges();
    }

    /** Answers whether everything that awaits the server is safe on the device. */
    _WriteSyncChanges(): Promise<boolean> {
        return this._stored.Write(this._all);
    }

    get Written(): Promise<boolean> {
        return this._stored.Written;
    }

    /** Takes in what pages that have ended since have left behind. `SetOwner` then finds what this one may send. */
    Adopt(): Promise<void> {
        return this._stored.Adopt(this._all);
    }

    private readonly _all = (): readonly ChangeRecord[] => [...this._taken, ...this.Changes];

    private _leave(): readonly ChangeRecord[] {
        const left = [...this._taken, ...this.Changes];
        this._taken = [];
        this._syncchanges = [];
        this._waitchanges = [];
        return left;
    }

    private _return(stored: readonly TakenChange[]): void {
        this._taken.push(...stored.filter(({ taken }) => taken));
        // A slip may know its order only by the name that it had here.
        for (const { entrynfo } of this._taken) {
            if (entrynfo._uuid && entrynfo.objid) this._uuids_done.set(entrynfo._uuid, entrynfo.objid);
        }
        const own = stored.filter(({ taken }) => !taken);
        if (!own.length) return;
        const newer = this._sending ? this._waitchanges : this._syncchanges;
        const all: ChangeRecord[] = [];
        for (const record of [...own, ...newer]) replace(all, record);
        SortChanges(all);
        if (this._sending) this._waitchanges = all;
        else this._syncchanges = all;
    }

    private _isReserved(record: ChangeRecord): boolean {
        const needed = [record.relation, ...[...requirements(record)].map(({ relation }) => relation)];
        return this._reserved.size > 0 && needed.some(({ _uuid }) => _uuid && this._reserved.has(_uuid));
    }

    /** The server has the object already, or is being sent it. */
    private _isKnown({ table, _uuid }: Relation): boolean {
        if (!_uuid) return false;
        if (this._uuids_done.has(_uuid)) return true;
        return this._sending && this._syncchanges.some(({ relation: r }) => r.table === table && r._uuid === _uuid);
    }

    /** Fills in the server ids that have become known since the record was made. */
    _resolve(record: ChangeRecord): void {
        const { entrynfo } = record;
        const known = entrynfo.objid ? undefined : this._resolvedobjid(entrynfo._uuid);
        if (known) {
            entrynfo.objid = known;
            entrynfo._actn = 'do_update';
        }
        // An object changed again before the server knew it: this record takes the place of the one that inserts it.
        if (!entrynfo.objid) entrynfo._actn = 'do_insert';
        this._resolve_waitchange(record);
    }

    private _resolve_waitchange(entry: Pick<Requirement, 'relation' | 'requires'>): void {
        const known = entry.relation.objid ? undefined : this._resolvedobjid(entry.relation._uuid);
        if (known) entry.relation.objid = known;
        for (const requirement of Object.values(entry.requires ?? {})) this._resolve_waitchange(requirement);
    }
}

/** How many records go into one request: at least one, and in the order that keeps what they require before them. */
function fitting(list: readonly ChangeRecord[]): number {
    let size = 0;
    const over = list.findIndex((record, at) => (size += JSON.stringify(record).length) > BODY_SIZE && at > 0);
    return over < 0 ? list.length : over;
}

/** The newer record of an object takes the place of an older one, and stores what that one was to store as well. */
function replace(list: ChangeRecord[], record: ChangeRecord): void {
    const at = _IndexOfChange(record, list);
    if (at >= 0) takeOver(record, list.splice(at, 1)[0]);
    list.push(record);
}

/** A server row may have come between the two: what the newer record does not change itself is as the older one says. */
function takeOver(record: ChangeRecord, older: ChangeRecord): void {
    const { entrynfo, requires, changed, again = [], seen, made, unsure, moved } = older;
    if (made) record.made = Math.min(made, record.made ?? made);
    if (seen) record.seen = [...new Set([...seen, ...(record.seen ?? [])])];
    const own = record.changed;
    if (!own) return;
    const kept = unsure?.filter(name => !own.includes(name));
    if (kept) {
        record.unsure = [...kept, ...(record.unsure ?? [])];
        record.moved ??= moved;
    }
    for (const field of changed ?? Object.keys(entrynfo)) {
        if (own.includes(field) || IDENTITY.includes(field)) continue;
        record.entrynfo[field] = entrynfo[field];
        if (requires[field]) record.requires[field] = requires[field];
        else delete record.requires[field];
    }
    if (changed) record.changed = [...new Set([...changed, ...own])];
    else {
        delete record.changed;
        record.again = [...new Set([...again, ...own])];
    }
}
