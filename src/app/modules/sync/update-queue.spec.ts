/*
 * Drives an `UpdateQueue` and checks what reaches `DoRefresh`: in which order, merged or split
 * how, and at which load stage. `applied` collects the rows, and `apply` is the hook through which
 * a test reads the queue's state or throws in the middle of a slice. The queue works in later
 * turns, so rows given to `Concat` still wait when the call returns; tests wait for an empty
 * queue, a stage or the promise of a forced refresh, while a reset acts at once.
 */
import type { UpdateRow } from '@wire/records';
import { toServerTime } from '@wire/time';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ClientSession } from './client-session';
import { MainClock } from './main-clock';
import { LoadProgress, UpdateQueue } from './update-queue';

const HOUR = 3_600_000;
const ago = (ms: number) => toServerTime(Date.now() - ms);
/**
 * An update of an hour ago makes a ticket recent by default, so a test has to ask for an old one.
 */
const row = (table: string, objid: string, fields: Partial<UpdateRow> = {}) =>
    ({ table, objid, _actn: 'do_update', created: ago(HOUR), updated: ago(HOUR), ...fields }) as UpdateRow;
const names = (rows: readonly UpdateRow[]) => rows.map(({ table, objid }) => `${table}@${objid}`);

let session: ClientSession;
let clock: MainClock;
let applied: UpdateRow[];
let apply: (row: UpdateRow) => void;
let queue: UpdateQueue;

beforeEach(() => {
    session = new ClientSession('device');
    session.session = 'own';
    clock = new MainClock();
    applied = [];
    apply = () => undefined;
    const DoRefresh = (update: UpdateRow) => {
        // Recorded before `apply` runs, so that a row whose `apply` throws is listed too.
        applied.push(update);
        apply(update);
    };
    queue = new UpdateQueue({ Session: session, Clock: clock, DoRefresh });
});

afterEach(() => {
    // The queue goes first, because its `OnDestroy` may still have to enable the clock it holds.
    queue.OnDestroy();
    clock.OnDestroy();
});

const drained = () => vi.waitFor(() => expect(queue.Length).toBe(0), { interval: 1 });

describe('the order', () => {
    it('puts what a venue needs first, children before parents, and old tickets last', async () => {
        // With a venue chosen, the PLACE row has priority 64; without one it would have 14 and
        // come right after USER.
        session.place = { objid: '1', objref: '1', user: null };
        const old = { updated: ago(8 * HOUR + 1000) };
        const rows = [
            row('TICKET', 'old', { ...old, session: 's2' }),
            row('TICKETPRODUCT', 'p2', { ticket: 'old' }),
            row('PLACE', '1'),
            row('ASKWAITER', 'open', { status: 'AC' }),
            row('TICKET', 'new', { session: 's1' }),
            row('SESSION', 's1'),
            row('SESSION', 's2'),
            row('TICKETBAI', 'b1', { tckchg: 'c1' }),
            row('TICKETOPTION', 'o1', { product: 'p1' }),
            row('TICKETPRODUCT', 'p1', { ticket: 'new' }),
            row('TICKETCHANGE', 'c1', { ticket: 'new' }),
            row('QRCODE', 'gone', { status: 'DE' }),
            row('QRCODE', 'table', { status: 'AC' }),
            row('PRODUCT', '1'),
            row('PRODUCTOPT', '1'),
            row('ADDRESS', '1'),
            row('USER', '1'),
            row('SESSION', 'mine', { id: 'own' }),
            row('PAYMENT', 'made', { _actn: 'do_insert' }),
        ];
        void queue.Concat(rows);
        await drained();
        // The inserted payment gets 63 - 100 = -37 and leads. Rows of the recent ticket lie from
        // 53 to 57, and those of the old one come 30 later, its product at 84 and the ticket
        // itself at 87. `p1` and `b1` share 54, but `b1` is placed in a later pass, since it needs
        // the recent changes first.
        expect(names(applied)).toEqual([
            'PAYMENT@made',
            'SESSION@mine',
            'USER@1',
            'ADDRESS@1',
            'QRCODE@table',
            'PRODUCTOPT@1',
            'PRODUCT@1',
            'TICKETOPTION@o1',
            'TICKETPRODUCT@p1',
            'TICKETBAI@b1',
            'TICKETCHANGE@c1',
            'SESSION@s1',
            'TICKET@new',
            'ASKWAITER@open',
            'QRCODE@gone',
            'PLACE@1',
            'TICKETPRODUCT@p2',
            'SESSION@s2',
            'TICKET@old',
        ]);
        // Here no row counts as recent: both tickets get 57 + 30 = 87 and keep the order they had
        // in `rows`.
        expect(names(queue.SortUpdates(rows)).slice(-2)).toEqual(['TICKET@old', 'TICKET@new']);
    });

    it('lets the rows of a forced refresh overtake the load, whose stage they do not move', async () => {
        let stage = -1;
        apply = ({ objid }) => void (objid === 'now' && (stage = queue.Stage));
        void queue.Concat(Array.from({ length: 5000 }, (_, at) => row('PRODUCT', `${at}`)));
        await queue.Concat([row('TICKET', 'now')], true);
        expect(names(applied)).toContain('TICKET@now');
        // Products have priority 38 and raise the stage to 3 at most. The ticket has 57, so it
        // would have raised it to 5 had it gone through the load's own lanes.
        expect(stage).toBeLessThan(5);
        await drained();
    });
});

describe('rows of an object that still waits', () => {
    it.each([
        ['the later one wins', { updated: '2026-01-01 00:00:02' }, 'second'],
        ['the second of two within one second wins', {}, 'second'],
        ['one without a time wins', { updated: undefined as unknown as string }, 'second'],
        ['an older one fills only the gaps', { updated: '2025-01-01 00:00:00' }, 'first'],
    ])('are applied as one: %s', async (_, time, name) => {
        const updated = '2026-01-01 00:00:01';
        // Both calls are made before the queue's first turn, and no waiting row is applied while
        // an arrival remains to be taken in, so the second row finds the first still queued.
        void queue.Concat([row('OFFER', '1', { updated, name: 'first', ids: ['1', '2'], price: '1' })]);
        void queue.Concat([row('OFFER', '1', { updated, name: 'second', ids: ['2', '3'], photo: 'x', ...time })]);
        await drained();
        expect(applied).toHaveLength(1);
        expect(applied[0]).toMatchObject({ name, ids: ['1', '2', '3'], price: '1', photo: 'x' });
    });
});

describe('the load', () => {
    // Neither case raises the stage by itself: an empty list never enters the queue, and an
    // inserted ticket has 57 - 100 = -43, which gives stage -4. Only `LoadAnswered` can end such a
    // load.
    it.each([
        ['no rows', []],
        ['inserted rows only', [row('TICKET', '1', { _actn: 'do_insert' })]],
    ])('ends at stage 9 also when the answer holds %s', async (_, rows) => {
        void queue.Concat(rows);
        queue.LoadAnswered();
        await vi.waitFor(() => expect(queue.Stage).toBe(9));
        expect(applied).toHaveLength(rows.length);
    });

    it('takes the thousands of tickets that a venue names in parts, and its other lists whole', async () => {
        const tickets = Array.from({ length: 2500 }, (_, at) => `${at}`);
        void queue.Concat([row('PLACE', '1', { tickets, paypal: ['7'] })]);
        await drained();
        // The longest list sets the number of parts, 2500 / 1000 rounded up to 3. A list of no
        // more than 1000 ids is repeated in each part.
        expect(applied.map(({ tickets }) => tickets?.length)).toEqual([1000, 1000, 500]);
        expect(applied.flatMap(({ tickets }) => tickets)).toEqual(tickets);
        expect(applied.map(({ paypal }) => paypal)).toEqual([['7'], ['7'], ['7']]);
    });

    it('goes on after a row that cannot be applied, and lets the clock go', async () => {
        vi.spyOn(console, 'error').mockImplementation(() => undefined);
        apply = ({ objid }) => {
            if (objid === 'bad') throw new Error('no such thing');
        };
        // USER has priority 12, so the stage reaches 1 even though the first row throws, and the
        // empty queue then completes the load without `LoadAnswered`.
        void queue.Concat([row('USER', 'bad'), row('USER', 'good')]);
        await vi.waitFor(() => expect(queue.Stage).toBe(9));
        expect(names(applied)).toEqual(['USER@bad', 'USER@good']);
        expect(clock.Enable).toBe(true);
    });

    it('never holds the page, tells its progress, and holds the refresh tick back meanwhile', async () => {
        queue.DoNotify = true;
        const progress: LoadProgress[] = [];
        queue.OnRefreshPercent.subscribe(value => progress.push(value));
        // A clock on which each row takes a millisecond; a turn ends when its microtasks run.
        let time = 0;
        vi.spyOn(performance, 'now').mockImplementation(() => time);
        let enabled = 0;
        let begin: number | null = null;
        let longest = 0;
        apply = () => {
            // The queue may let the clock tick between slices, but must hold it again before the
            // next row until the stage passes 6.
            if (clock.Enable && !queue.StageReady) enabled++;
            if (begin === null) {
                begin = time;
                // The microtask runs only when the queue gives up control, so `time - begin` is
                // the length of one unbroken run of rows, about 12 by the slice limit.
                queueMicrotask(() => {
                    longest = Math.max(longest, time - begin!);
                    begin = null;
                });
            }
            time++;
        };
        void queue.Concat(Array.from({ length: 4000 }, (_, at) => row(at % 2 ? 'TICKET' : 'PRODUCT', `${at}`)));
        await new Promise<void>(resolve => queue.OnRefreshStage.subscribe(stage => stage === 9 && resolve()));
        vi.mocked(performance.now).mockRestore();
        // No past rows were queued, yet `pst` ends at 1, because at stage 9 all three fractions
        // are 1.
        await vi.waitFor(() => expect(progress.at(-1)).toEqual({ tot: 1, act: 1, pst: 1 }));
        expect(progress.length).toBeGreaterThan(3);
        expect(enabled).toBe(0);
        expect(longest).toBeLessThanOrEqual(50);
    });

    it('gives new objects their identity before a change of venue empties the queue', () => {
        void queue.Concat([row('TICKET', '5', { _uuid: 'u', _actn: 'do_insert' }), row('TICKET', '6')]);
        // Setting 0 resets the queue within the same turn, before the rows have been given a
        // priority. The row with a `_uuid` is applied all the same, as it never comes again; the
        // other is dropped.
        queue.Stage = 0;
        expect(names(applied)).toEqual(['TICKET@5']);
        expect(queue.Length).toBe(0);
    });
});
