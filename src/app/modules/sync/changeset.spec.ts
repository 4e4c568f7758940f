/*
 * Checks how pending records are ordered, merged, refused, sent and stored, by driving a
 * `Changeset` through short commit and send sequences and reading back its list. Records are
 * reduced to one-letter identifiers, so an expected order is a short string such as 'cab'. A send
 * begins with `_resolve_syncchanges` and ends in `_resolve_waitchanges` when the server took it,
 * or in `_append_waitchanges` when it did not; what is committed in between waits apart. The tests
 * share a simulated disk and a current `Changeset`, both renewed before each test, and opening
 * another one on the same disk plays a restart.
 */
import type { ChangeRecord } from '@wire/records';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { SortChanges } from './change-order';
import { Changeset } from './changeset';
import { StoredChanges } from './stored-changes';

/**
 * Keyed by the field that holds the reference. An entry with `_uuid` can be matched to a record in
 * the list, one with only `objid` cannot, and `requires` nests what the needed object needs in
 * turn.
 */
type Needs = Record<string, { _uuid?: string; objid?: string; requires?: ChangeRecord['requires'] }>;

/** A record of the ticket with the given identifier, and of what it needs. */
function change(_uuid: string, needs: Needs = {}, fields: object = {}): ChangeRecord {
    // `requires` is split off so that only the identifiers are spread into `relation`; it then
    // sits beside the relation, where the recursion of `requirements` looks for it.
    const requires = Object.fromEntries(
        Object.entries(needs).map(([field, { requires = {}, ...id }]) => [
            field,
            { intofrom: { to: null, by: field }, relation: { table: 'TICKET' as const, ...id }, requires },
        ]),
    );
    const relation = { table: 'TICKET' as const, _uuid };
    // `fields` comes first so that it can't replace the identity. There is no `changed` list here,
    // so such a record replaces an older one whole, without taking over its field values.
    return { relation, entrynfo: { ...fields, table: 'TICKET', _actn: 'do_insert', _uuid }, requires };
}

const ids = (list: readonly ChangeRecord[]) => list.map(({ entrynfo }) => entrynfo._uuid ?? entrynfo.objid).join('');
/**
 * The row by which the server answers for an object: the pair of `_uuid` and `objid` is what
 * `_resolve_waitchanges` remembers for later records.
 */
const accepted = (_uuid: string, objid: string) =>
    ({ table: 'TICKET', objid, _uuid, _actn: 'do_insert', created: '', updated: '' }) as const;

/**
 * Lives outside the `Changeset`, so it survives a second `open()` within a test; null stands for a
 * device that has stored nothing.
 */
let disk: readonly ChangeRecord[] | null;
let changes: Changeset;

function open(): Changeset {
    const store = {
        // The round trip through JSON hands out copies, as a real store would. Without it, ids
        // filled in later on the live records would show up on the disk without a write.
        GetChanges: async () => disk && (JSON.parse(JSON.stringify(disk)) as ChangeRecord[]),
        SetChanges: async (list: readonly ChangeRecord[]) => {
            disk = JSON.parse(JSON.stringify(list)) as ChangeRecord[];
            return true;
        },
        AdoptChanges: async () => undefined,
    };
    return new Changeset(new StoredChanges(store));
}

beforeEach(() => {
    vi.spyOn(console, 'log').mockImplementation(() => undefined);
    disk = null;
    changes = open();
});

describe('the order of the changes', () => {
    // In the second case the object with id '1' has no key of its own, yet the walk goes on
    // through it to 'c'. In the cycle, 'a' is marked before 'b' is visited, so 'b' finds it marked
    // and is added first, which gives 'ba'.
    it.each([
        ['what is needed directly', [change('a', { x: { _uuid: 'b' } }), change('b')], 'ba'],
        [
            'what is needed by what is needed',
            [change('a', { x: { objid: '1', requires: change('', { y: { _uuid: 'c' } }).requires } }), change('c')],
            'ca',
        ],
        ['nothing by an id', [change('a', { x: { objid: '5' } }), change('b')], 'ab'],
        ['a cycle to its end', [change('a', { x: { _uuid: 'b' } }), change('b', { x: { _uuid: 'a' } })], 'ba'],
    ])('follows %s', (_, list, order) => {
        SortChanges(list);
        expect(ids(list)).toBe(order);
    });

    it('moves a changed object behind what it needs now, and before what needs it', () => {
        changes.Commit([change('a'), change('b', { x: { _uuid: 'a' } })]);
        // The new 'a' leaves its old place and joins the end, giving b, c, a. Sorting starts at
        // 'b', which pulls in 'a', which pulls in 'c': the result is 'cab'.
        expect(changes.Commit([change('c'), change('a', { x: { _uuid: 'c' } })])).toBeNull();
        expect(ids(changes.Changes)).toBe('cab');
    });
});

describe('a commit', () => {
    it('stores what an earlier one of the same object was to store, also when that one did not arrive', () => {
        const fields = (...changed: string[]) => ({ ...change('a'), changed });
        changes.Commit([fields('status', 'payment')]);
        // From here the first record is being sent and must not change, so the next two merge only
        // with each other.
        changes._resolve_syncchanges(1);
        changes.Commit([fields('comments')]);
        changes.Commit([fields('price')]);
        expect(changes.Changes.map(({ changed }) => changed)).toEqual([
            ['status', 'payment'],
            ['comments', 'price'],
        ]);
        changes._append_waitchanges();
        expect(changes.Changes.map(({ changed }) => changed)).toEqual([['status', 'payment', 'comments', 'price']]);
        // A record without `changed` stores the whole object. The partial one after it must not
        // narrow that to 'status', so `changed` stays absent and the field is noted in `again`.
        changes.Commit([change('a')]);
        changes.Commit([fields('status')]);
        expect(changes.Changes.map(({ changed }) => changed)).toEqual([undefined]);
        expect(changes.Changes.map(({ again }) => again)).toEqual([['status']]);
    });

    it('keeps a payment that an old row has undone on the screen before a note was written', () => {
        changes.Commit([{ ...change('a', {}, { status: 'PD', comments: '' }), changed: ['status'] }]);
        // This record carries the outdated 'AC' but claims only `comments`. The older one claims
        // `status`, so its 'PD' is copied over, while its empty `comments` is not.
        changes.Commit([{ ...change('a', {}, { status: 'AC', comments: 'thanks' }), changed: ['comments'] }]);
        expect(changes.Changes.map(({ entrynfo }) => entrynfo)).toMatchObject([{ status: 'PD', comments: 'thanks' }]);
    });

    // Nothing in the list or known to the server answers to 'nobody'. In the second case sorting
    // yields b, a, z: 'a' finds 'b' before it, but 'b' needs 'a', which stands at 1 while 'b' is
    // at 0.
    it.each([
        ['@commit_error_relation_not_found', [change('a', { x: { _uuid: 'nobody' } }, { price: '2' })]],
        [
            '@commit_error_relation_bad_order',
            [change('a', { x: { _uuid: 'b' } }, { price: '2' }), change('b', { x: { _uuid: 'a' } })],
        ],
    ])('that is refused with %s leaves the list as it was', (message, given) => {
        changes.Commit([change('a', {}, { price: '1' }), change('z', { x: { _uuid: 'a' } })]);
        const before = JSON.stringify(changes.Changes);
        // The commit works on a copy of the list and puts it in place only once nothing is
        // refused, so price '1' and the order must survive.
        expect(changes.Commit(given)).toMatchObject({ message });
        expect(JSON.stringify(changes.Changes)).toBe(before);
        expect(changes.Commit([change('b')])).toBeNull();
    });

    it('may need an object that is being sent, and one that has been', () => {
        changes.Commit([change('a')]);
        changes._resolve_syncchanges(1);
        // 'a' is not in the waiting list that is checked here; it counts as known because it is
        // among the records being sent.
        expect(changes.Commit([change('b', { x: { _uuid: 'a' } })])).toBeNull();
        changes._resolve_waitchanges([accepted('a', '7')]);
        expect(changes.Changes[0].requires['x'].relation).toMatchObject({ objid: '7' });
        // 'a' has left the list by now. Its id '7' is filled into the requirement before the
        // check, which skips relations that have an `objid`.
        expect(changes.Commit([change('c', { x: { _uuid: 'a' } })])).toBeNull();
        expect(ids(changes.Changes)).toBe('bc');
    });

    it('of an object that the server does not know yet stays an insert, and becomes an update once it does', () => {
        changes.Commit([change('a')]);
        const again = change('a', {}, { price: '2' });
        // Without an `objid` the action is set back to an insert, since this record replaces the
        // one that would have created the object.
        again.entrynfo._actn = 'do_update';
        changes.Commit([again]);
        expect(changes.Changes).toMatchObject([{ entrynfo: { _actn: 'do_insert', price: '2' } }]);
        changes._resolve_syncchanges(1);
        changes.Commit([change('a', {}, { price: '3' })]);
        // The row of 'a' is held back because 'a' was changed again during the request, and
        // applying it would undo price '3'. Nothing is pending for 'b', so its row is passed on.
        const rows = changes._resolve_waitchanges([accepted('a', '7'), accepted('b', '8')]);
        expect(rows).toEqual([accepted('b', '8')]);
        expect(changes.Changes).toMatchObject([{ entrynfo: { _actn: 'do_update', price: '3', objid: '7' } }]);
    });

    it('waits with the others when the request has failed', () => {
        changes.Commit([change('a', {}, { price: '1' }), change('b', { x: { _uuid: 'a' } })]);
        changes._resolve_syncchanges(1);
        changes.Commit([change('a', {}, { price: '2' }), change('c', { x: { _uuid: 'b' } })]);
        // The newer 'a' replaces the sent one and lands behind 'b', which needs it; sorting the
        // joined list brings it back to the front.
        changes._append_waitchanges();
        expect(ids(changes.Changes)).toBe('abc');
        expect(changes.Changes[0].entrynfo['price']).toBe('2');
    });
});

it('sends in portions what no server would take at once', () => {
    // Two such photos exceed the 8,000,000 characters allowed for one request, while one fits. The
    // cut falls at the first record that goes over, so the small 'c' waits behind 'b' instead of
    // overtaking it.
    const photo = { photo: { url: null, b64: 'x'.repeat(5_000_000) } };
    changes.Commit([change('a', {}, photo), change('b', { x: { _uuid: 'a' } }, photo), change('c')]);
    expect(ids(changes._resolve_syncchanges(1))).toBe('a');
    expect([changes.HasMore, ids(changes.Changes)]).toEqual([true, 'abc']);
    changes._append_waitchanges();
    expect(ids(changes._resolve_syncchanges(1))).toBe('a');
    changes._resolve_waitchanges([accepted('a', '7')]);
    expect(ids(changes._resolve_syncchanges(1))).toBe('bc');
    expect(changes.HasMore).toBe(false);
});

it('keeps an order for which the server has not made room yet, while others go out', () => {
    // The promise never settles, so 'a' stays reserved for the whole test and is moved to the
    // waiting list when the request is put together.
    changes.Reserve('a', new Promise(() => undefined));
    changes.Commit([change('a'), change('b')]);
    expect(ids(changes._resolve_syncchanges(1))).toBe('b');
    changes._resolve_waitchanges([accepted('b', '7')]);
    expect(ids(changes.Changes)).toBe('a');
});

describe('on the device', () => {
    const owner = (session: string, who: string | null) => ({ access: 'LOGIN', session, who });

    it('both what is being sent and what waits is kept, for its owner alone', async () => {
        await changes.SetOwner(owner('s1', 'USER@1'));
        changes.Commit([change('a')]);
        changes._resolve_syncchanges(1);
        changes.Commit([change('b')]);
        // Written in the middle of a request: the stored list joins what is being sent with what
        // waits, so neither depends on the answer arriving.
        await changes._WriteSyncChanges();

        changes = open();
        await changes.SetOwner(owner('s2', null));
        // Committed before the session has a name; it must stay with that session once 'USER@2' is
        // known, and not be mixed with what 'USER@1' left.
        changes.Commit([change('c')]);
        await changes.SetOwner(owner('s2', 'USER@2'));
        await changes._WriteSyncChanges();
        expect(ids(changes.Changes)).toBe('c');

        changes = open();
        await changes.SetOwner(owner('s3', 'USER@1'));
        expect(ids(changes.Changes)).toBe('ab');
        await changes._WriteSyncChanges();
        // The disk still holds the 'c' of the other owner, although the list in memory shows only
        // 'ab'.
        expect(ids(disk!)).toBe('cab');
    });

    it('the id that the server has given to an order is known after a restart', async () => {
        await changes.SetOwner(owner('s1', 'USER@1'));
        const order = change('a');
        changes.Commit([order]);
        changes._resolve_syncchanges(0);
        changes._resolve_waitchanges([accepted('a', '7')]);
        // `Keep` has to follow `_resolve_waitchanges`, which makes the id known that it fills into
        // the order. The kept record carries the pair to the disk, and loading it restores the
        // mapping.
        changes.Keep([order], '2027-01-01 12:00:00');
        await changes._WriteSyncChanges();
        changes = open();
        await changes.SetOwner(owner('s1', 'USER@1'));
        expect(changes._resolvedobjid('a')).toBe('7');
    });

    it('nothing goes out in the name of who logs in next, and it is there when its owner is back', async () => {
        await changes.SetOwner(owner('s1', 'USER@1'));
        changes.Commit([change('a')]);
        // The same `Changeset` goes on here without a restart, so its lists in memory have to be
        // emptied at the change of owner.
        await changes.SetOwner(owner('s2', 'USER@2'));
        expect(ids(changes.Changes)).toBe('');
        await changes.SetOwner(owner('s3', 'USER@1'));
        expect(ids(changes.Changes)).toBe('a');
    });

    it('a list without owners belongs to whoever comes', async () => {
        disk = [change('a')];
        await changes.SetOwner(owner('s1', null));
        expect(ids(changes.Changes)).toBe('a');
    });
});
