import '@angular/compiler';
import type { UpdateRow } from '@wire/records';
import { toServerTime } from '@wire/time';
import { setTimeout as pause } from 'node:timers/promises';
import { BIG_VENUE, demoVenue, updateRows } from '../demo/demo-venue';
import { dataService } from '../src/app/modules/data-service';
import type { Place } from '../src/app/modules/model/place';
import { TestDevice } from '../src/app/modules/sync/testing/test-device';
import { Bench, Figure, figure, median } from './measure';

const SESSION = 'bench';

/** A server that knows one venue and one session, and has its answers ready as text. */
class ReadyServer {
    readonly text: string;
    readonly place: string;
    private readonly _session: string;
    /** When the answer with the venue's rows was handed over. */
    answered = 0;

    constructor() {
        const { tables, place, owner } = demoVenue(BIG_VENUE);
        const rows = updateRows(tables);
        this.place = String(place);
        const own = { table: 'SESSION', objid: '999999', status: 'AC', id: SESSION, user: String(owner), qrcode: null };
        const isOwn = ({ table, objid }: UpdateRow) =>
            (table === 'USER' && objid === own.user) || (table === 'PLACE' && objid === this.place);
        const withoutLists = (row: UpdateRow) =>
            Object.fromEntries(Object.entries(row).filter(([, value]) => !Array.isArray(value))) as UpdateRow;
        this._session = this._answer([own as unknown as UpdateRow, ...rows.filter(isOwn).map(withoutLists)]);
        this.text = this._answer(rows);
    }

    readonly Transport: typeof fetch = async (input, init) => {
        const { pathname, searchParams } = new URL(String(input));
        if (!pathname.endsWith('synchronize.php')) return new Response('{"errorcode":0}');
        if (!searchParams.get('place')) return new Response(this._session);
        if (searchParams.get('timestamp') !== '0') {
            await new Promise(resolve => init?.signal?.addEventListener('abort', resolve));
            throw new TypeError('ended');
        }
        this.answered = performance.now();
        return new Response(this.text);
    };

    private _answer(updates: readonly UpdateRow[]): string {
        const rest = { timestamp: toServerTime(Date.now()), reference: Math.floor(Date.now() / 1000), expired: false };
        return JSON.stringify({ errorcode: 0, updates, ...rest });
    }
}

/** The least that any client has to do with the answer. */
function bareWork(text: string): number {
    const begin = performance.now();
    const { updates } = JSON.parse(text) as { updates: UpdateRow[] };
    const rows = new Map<string, UpdateRow>();
    for (const row of updates) rows.set(row.table + row.objid, row);
    return performance.now() - begin;
}

/** How long the venue takes from the answer, or from the device's own copy, until all of its objects live. */
async function load(device: TestDevice, server: ReadyServer): Promise<number> {
    const { injector, sync } = device.Start();
    const data = injector.get(dataService);
    sync.Access = 'LOGIN';
    if (!(await data.Start(SESSION, 'LOGIN'))) throw new Error('no session');
    const place = data.GetByRef('PLACE', server.place) as unknown as Place;
    const begin = performance.now();
    const loaded = new Promise<void>(resolve => {
        let isReset = false;
        sync.OnRefreshStage.subscribe(stage => {
            isReset ||= stage === 0;
            if (isReset && stage === 9) resolve();
        });
    });
    await data.SetPlace(place);
    await loaded;
    return performance.now() - Math.max(begin, server.answered);
}

const RUNS = 3;

async function measure(name: string, isRestart: boolean): Promise<Figure> {
    const server = new ReadyServer();
    const floors: number[] = [];
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) {
        floors.push(bareWork(server.text));
        const device = new TestDevice(server.Transport);
        let time = await load(device, server);
        // What it stores afterwards must not run into the next measurement.
        while (!device.disk.values.has(`zbo-stored-ddbb_place_${server.place}`)) await pause(50);
        if (isRestart) {
            device.Crash();
            server.answered = 0;
            time = await load(device, server);
        }
        times.push(time);
        device.Crash();
    }
    return figure(name, 'ms', median(times), median(floors));
}

/** The rows of a big venue, from the server's answer to live objects. */
export const firstLoad: Bench = () => measure('first-load', false);
/** The same from what the device has kept. */
export const restartLoad: Bench = () => measure('restart-load', true);
