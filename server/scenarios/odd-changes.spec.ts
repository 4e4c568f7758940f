/*
 * Sends random inserts and updates, many with values that do not fit their fields, from a guest, a
 * waiter and the owner of one demo bar. Afterwards the bar's own check must find nothing to log,
 * and nothing may have been written to console.error. The draws hang on a seed that the failure
 * messages name.
 */
import type { ChangeRecord } from '@wire/records';
import { TABLES, TABLE_NAMES, type TableName } from '@wire/tables';
import { expect, it, vi } from 'vitest';
import { Random } from '../../demo/random';
import { openDemo } from '../testing/demo';
import { insert, update } from '../testing/venue';

const ODD: readonly unknown[] = [
    null,
    '',
    0,
    -1,
    1.5,
    'x',
    '1',
    true,
    [],
    {},
    'DE',
    'AC',
    'PD',
    'PP',
    '00000',
    '1111111',
    '5.00',
    '2026-12-31 10:00:00',
    { url: 'x', b64: 'eA==' },
    { url: null, b64: null },
];
/** Without these nobody could go on to send anything. */
const SPARED: readonly TableName[] = ['PLACE', 'STAFF', 'USER'];

it('takes or refuses whatever devices send, and keeps every link and list whole', async () => {
    // Differs from run to run; to draw the same sequence again, put the number from a failure
    // message here.
    const seed = Date.now() % 1_000_000;
    const random = new Random(seed);
    const bar = await openDemo();
    const faults = vi.spyOn(console, 'error');
    const known = (table: TableName) => bar.owner.all(table).map(({ objid }) => objid);
    // Collected once, before anything is sent, so links and updates aim at rows that the bar
    // started with and not at those inserted below.
    const ids = new Map(TABLE_NAMES.map(table => [table, table === 'PLACE' ? [bar.place] : known(table)]));
    const change = (): ChangeRecord => {
        const table = random.pick(TABLE_NAMES.filter(name => !SPARED.includes(name)));
        const values: Record<string, unknown> = {};
        for (const [name, { to }] of Object.entries(TABLES[table].fields)) {
            // A link gets a real id in about 60 of 100 cases (0.7 × 0.85), an odd value in about
            // 10, and is left out in 30. Where the target table has no rows it can only get an odd
            // value.
            const named = to && ids.get(to)!.length > 0 && random.chance(0.85);
            if (random.chance(0.7)) values[name] = named ? random.pick(ids.get(to)!) : random.pick(ODD);
        }
        const rows = ids.get(table)!;
        return rows.length && random.chance(0.5) ? update(table, random.pick(rows), values) : insert(table, values);
    };

    for (const device of [await bar.guestAt(4), bar.waiter, bar.owner]) {
        for (let round = 0; round < 100; round++) {
            await device.sync(...Array.from({ length: 12 }, change));
            // Single rows may be refused, which is not looked at here; the request as a whole must
            // still be answered with 0.
            expect(device.last.errorcode, `seed ${seed}`).toBe(0);
        }
    }
    await bar.owner.device.ask('update/run_sanitize.php');
    // The expectation on the status throws while the check is running, and that makes waitFor ask
    // again.
    const check = await vi.waitFor(async () => {
        const { jsondata } = await bar.owner.device.ask('update/get_update.php');
        expect(jsondata.status).toBe('completed');
        return jsondata;
    });
    expect(check.tasks, `seed ${seed}`).toMatchObject([{ logs: [] }, { logs: [] }]);
    // The spy has no implementation of its own, so errors are still printed as well as counted.
    expect(faults.mock.calls, `seed ${seed}`).toEqual([]);
    await bar.server.close();
});
