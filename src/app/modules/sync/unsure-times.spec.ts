/*
 * Checks that times recorded by a wrong device clock are put right once the server's time is
 * known. A test commits changes to a `Changeset` while the clock runs a week behind, calls
 * `compareClocks`, then reads what would be sent from `_resolve_syncchanges`. The order matters:
 * `noteTimes` marks times only while the error is unknown, so a change made after the comparison
 * must not be moved.
 */
import type { ChangeRecord } from '@wire/records';
import { toServerTime } from '@wire/time';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

const HOUR = 3600_000;
const WEEK = 7 * 24 * HOUR;
const NOW = Date.UTC(2027, 5, 15, 21);

const disk = { GetChanges: async () => null, SetChanges: async () => true, AdoptChanges: async () => undefined };

/** A page that has just begun, and has not heard of the server. */
async function begin() {
    // Without the reset, a comparison made in one test would still be known in the next, and
    // `noteTimes` would mark nothing there.
    vi.resetModules();
    const [clock, { Changeset }, { StoredChanges }, { noteTimes }] = await Promise.all([
        import('../model/values/shared-clock'),
        import('./changeset'),
        import('./stored-changes'),
        import('./unsure-times'),
    ]);
    const change = (values: Record<string, unknown>, changed?: string[]): ChangeRecord => {
        const relation = { table: 'TICKET', _uuid: 'one' } as const;
        const made = Math.round(clock.sharedTime() / 1000);
        const record = {
            relation,
            entrynfo: { ...relation, _actn: 'do_insert', ...values },
            requires: {},
            changed,
            made,
        };
        noteTimes(record as ChangeRecord);
        return record as ChangeRecord;
    };
    const minute = (count: number) => toServerTime(clock.sharedTime() + count * 60_000);
    return { ...clock, changes: new Changeset(new StoredChanges(disk)), change, minute };
}

beforeEach(() => void vi.useFakeTimers({ now: NOW - WEEK }));
afterEach(() => void vi.useRealTimers());

it('a sale that waited on a device whose clock was a week behind is sent as one of tonight', async () => {
    const { changes, change, minute, compareClocks } = await begin();
    changes.Commit([change({ created: minute(0), status: 'AC' })]);
    changes.Commit([change({ created: minute(0), status: 'PD', paidon: minute(5) }, ['status', 'paidon'])]);
    compareClocks(NOW, Date.now());
    // What is changed from now on has the right time already.
    changes.Commit([change({ created: minute(0), tmcommit: minute(1) }, ['tmcommit'])]);

    const [sent] = changes._resolve_syncchanges(0);
    expect(sent.entrynfo).toMatchObject({
        status: 'PD',
        created: toServerTime(NOW),
        paidon: toServerTime(NOW + 5 * 60_000),
        tmcommit: toServerTime(NOW + 60_000),
    });
    expect(sent.made).toBe(NOW / 1000);
    // `correctTimes` deletes `unsure` when it moves the times, so resolving again must not add the
    // week twice.
    changes._append_waitchanges();
    expect(changes._resolve_syncchanges(0)[0].entrynfo['created']).toBe(toServerTime(NOW));
});

it.each([
    ['still wrong when the network is back: at its own time', false, NOW],
    ['put right before that: not before what the device had heard of', true, NOW - HOUR],
])('a sale by a clock that was a week behind, %s', async (_, isPutRight, sold) => {
    const { changes, change, minute, compareClocks, hasPassed } = await begin();
    hasPassed(NOW - HOUR);
    changes.Commit([change({ created: minute(0), status: 'AC' })]);
    if (isPutRight) vi.setSystemTime(NOW);
    changes.Commit([change({ status: 'PD', paidon: minute(0) }, ['status', 'paidon'])]);
    compareClocks(NOW, Date.now());

    const [sent] = changes._resolve_syncchanges(0);
    // In the first case the error is a week and `moved` a week less an hour, so the remaining hour
    // takes `created` from NOW - HOUR to NOW. In the second the error is 0, the difference would
    // be negative, and `Math.max` leaves `created` at NOW - HOUR.
    expect(sent.entrynfo).toMatchObject({ created: toServerTime(sold), paidon: toServerTime(NOW) });
    expect(sent.made).toBe(sold / 1000);
    // Looks at the keys because `noteTimes` writes `moved` even when its value is undefined.
    expect(Object.keys(sent)).not.toContain('moved');
});
