import type { ChangeRecord } from '@wire/records';
import { toServerTime } from '@wire/time';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { compareClocks, sharedTime } from '../model/values/shared-clock';
import { Changeset } from './changeset';
import { StoredChanges } from './stored-changes';
import { noteTimes } from './unsure-times';

const WEEK = 7 * 24 * 3600_000;
const NOW = Date.UTC(2027, 5, 15, 21);

beforeEach(() => void vi.useFakeTimers({ now: NOW - WEEK }));
afterEach(() => void vi.useRealTimers());

const disk = { GetChanges: async () => null, SetChanges: async () => true, AdoptChanges: async () => undefined };

function change(values: Record<string, unknown>, changed?: string[]): ChangeRecord {
    const relation = { table: 'TICKET', _uuid: 'one' } as const;
    const made = Math.round(sharedTime() / 1000);
    const record = { relation, entrynfo: { ...relation, _actn: 'do_insert', ...values }, requires: {}, changed, made };
    noteTimes(record as ChangeRecord);
    return record as ChangeRecord;
}

it('a sale that waited on a device whose clock was a week behind is sent as one of tonight', () => {
    const changes = new Changeset(new StoredChanges(disk));
    const minute = (count: number) => toServerTime(sharedTime() + count * 60_000);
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
    changes._append_waitchanges();
    expect(changes._resolve_syncchanges(0)[0].entrynfo['created']).toBe(toServerTime(NOW));
});
