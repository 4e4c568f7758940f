/*
 * Lets several devices work against one server that restarts 1.5 seconds after the start, then
 * compares what both sides hold. Each seed is a test with its own server, so the tests can run
 * side by side. The server's rows are first checked against the bounds that `Soak` returns, and
 * then become the measure for each device.
 */
import type { TableName } from '@wire/tables';
import { beforeAll, it, vi } from 'vitest';
import { passwordCode } from '../../../../server/accounts/passwords';
import { PASSWORD, serve } from '../../../../server/testing/serve';
import { follow, openVenue } from '../../../../server/testing/venue';
import { AppConstants } from '../../app-constants';
import type { Transport } from '../common/transport';
import type { syncService } from '../sync-service';
import { NameAndChanges, Soak } from './testing/soak';

/** More of them: SOAK_SEEDS=5,6,7 npx vitest run src/app/modules/sync/soak */
const SEEDS = process.env['SOAK_SEEDS']?.split(',').map(Number) ?? [1, 2, 3];
const EMAIL = 'owner@zentabo.example';
const TABLES: TableName[] = ['TICKET', 'TICKETPRODUCT'];

beforeAll(() => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
});

async function login(sync: syncService): Promise<string> {
    const body = { username: EMAIL, password: passwordCode(PASSWORD) };
    const { errorcode, session } = await sync.DoRequest('login/login.php', null, body);
    if (errorcode) throw new Error(`No login: ${errorcode}`);
    return String(session);
}

it.concurrent.for(SEEDS)(
    'all devices and the server hold the same in the end (seed %i)',
    async (seed, { expect, onTestFinished }) => {
        const server = await serve();
        onTestFinished(() => server.close());
        // The app builds its addresses on a fixed base, which is swapped here for this test's own
        // server.
        const toServer: Transport = (input, init) =>
            fetch(String(input).replace(AppConstants.baseURL, `${server.url}zbo-server/`), init);
        const { owner, place, product } = await openVenue(server);
        const user = owner.all('USER').find(({ email }) => email === EMAIL)!.objid;
        // Not awaited here, so that the devices can start before the restart; it must be over
        // before the server's rows are read.
        const restarted = new Promise(resolve => setTimeout(resolve, 1500)).then(() => server.restart());
        const { workers, expected } = await Soak({
            seed,
            server: toServer,
            devices: 3,
            steps: 40,
            place,
            line: { product },
            login: async sync => ({ session: await login(sync), user }),
        });

        await restarted;
        const all = await follow(server, EMAIL, { place });
        const held = TABLES.flatMap(table => all.all(table));
        const found = held.map(row => NameAndChanges(row));
        const versions = new Map(found);
        // The map keeps one entry for each name: five rows with four names give 4 against 5.
        expect(versions.size, 'an object is there twice').toBe(found.length);
        for (const [name, { confirmed, tried }] of expected) {
            // With 3 confirmed and 5 tried, 3 to 5 pass. A name that the server lacks counts as 0.
            expect(versions.get(name) ?? 0, name).toBeGreaterThanOrEqual(confirmed);
            expect(versions.get(name) ?? 0, name).toBeLessThanOrEqual(tried);
        }
        for (const { model, device } of workers) {
            // A device may still be fetching the last rows, so the comparison is repeated until it
            // holds or time runs out.
            await vi.waitFor(() => {
                const objects = [...model.objects].filter(({ table }) => TABLES.includes(table));
                expect(new Map(objects.map(({ fields }) => NameAndChanges(fields)))).toEqual(versions);
                // The map above would hide an object that the device holds twice.
                expect(objects).toHaveLength(versions.size);
            });
            device.Crash();
        }
    },
);
