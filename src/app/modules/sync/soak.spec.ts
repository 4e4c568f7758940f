import { beforeEach, it, vi } from 'vitest';
import { RowServer } from './testing/row-server';
import { Soak } from './testing/soak';

const SEEDS = process.env['SOAK_SEEDS']?.split(',').map(Number) ?? [1, 2, 3, 4];

beforeEach(() => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
});

it.concurrent.for(SEEDS)('all devices and the server hold the same in the end (seed %i)', async (seed, { expect }) => {
    const server = new RowServer();
    server.Put('PLACE', '1', { name: 'Bar' });
    const options = {
        seed,
        server: server.Transport,
        devices: 3,
        steps: 40,
        place: '1',
        session: (at: number) => `s${at}`,
    };
    const { workers, expected } = await Soak(options);

    const versions = new Map([...server.rows.values()].map(row => [`${row.table}@${row.objid}`, row['version']]));
    for (const [uuid, { confirmed, tried }] of expected) {
        const count = server.inserts.get(uuid) ?? 0;
        expect(count, uuid).toBe(confirmed ? 1 : Math.min(count, 1));
        if (!confirmed) continue;
        const version = Number(versions.get(server.IdOf(uuid)));
        expect(version, uuid).toBeGreaterThanOrEqual(confirmed);
        expect(version, uuid).toBeLessThanOrEqual(tried);
    }
    for (const { model, device } of workers) {
        await vi.waitFor(
            () => {
                const held = [...model.objects].map(({ table, objid, fields }) => [
                    `${table}@${objid}`,
                    fields['version'],
                ]);
                expect(new Map(held as [string, unknown][])).toEqual(versions);
                expect(held).toHaveLength(versions.size);
            },
            { timeout: 5000 },
        );
        device.Crash();
    }
});
