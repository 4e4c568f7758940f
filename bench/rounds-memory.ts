/*
 * Runs a simulated device against a server in the same process and compares the heap after 1,000
 * rounds with the heap after 10,000. BusyServer takes the place of fetch: it answers the first
 * load with the whole venue and each later request with changed tickets plus the device's own
 * changes. Its rounds counter ties both sides together, since the server raises it and the bench
 * loop reads it to know when to stop. The session has to be started and the place set before the
 * rounds begin.
 */
import type { ChangeRecord, UpdateRow } from '@wire/records';
import { toServerTime } from '@wire/time';
import { setTimeout as pause } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { demoVenue, updateRows } from '../demo/demo-venue';
import { AppConstants } from '../src/app/app-constants';
import { dataService } from '../src/app/modules/data-service';
import type { Place } from '../src/app/modules/model/place';
import type { Ticket } from '../src/app/modules/model/ticket';
import { TestDevice } from '../src/app/modules/sync/testing/test-device';
import { Bench, figure } from './measure';

/**
 * Counted from the start of the run, so 9,000 rounds lie between the two readings.
 */
const ROUNDS = 10_000;
const WARM_UP = 1_000;
const SESSION = 'bench';
const CHANGED_ROWS = 5;

/** Answers at once: with the whole venue first, then in each round with some rows that others have changed. */
class BusyServer {
    /**
     * Counts only the requests that follow a load; the load itself is no round.
     */
    rounds = 0;
    readonly place: string;
    private readonly _rows: UpdateRow[];
    private readonly _tickets: UpdateRow[];
    private readonly _session: UpdateRow;
    /**
     * Starts at the real time but moves only with the answers, one second for each.
     */
    private _time = Date.now();

    constructor() {
        const { tables, place, owner } = demoVenue();
        this._rows = updateRows(tables);
        this._tickets = this._rows.filter(({ table }) => table === 'TICKET');
        this.place = String(place);
        const own = { table: 'SESSION', objid: '999999', status: 'AC', id: SESSION, user: String(owner), qrcode: null };
        this._session = own as unknown as UpdateRow;
    }

    /**
     * An arrow function in a field keeps its `this` when it is handed over as a bare function.
     */
    readonly Transport: typeof fetch = async (input, init) => {
        const { pathname, searchParams } = new URL(String(input));
        if (!pathname.endsWith('synchronize.php')) return new Response('{"errorcode":0}');
        // Many answers fall within one real second; the added 1,000 ms still gives each a later
        // timestamp than the one before.
        const timestamp = toServerTime((this._time += 1000));
        const isLoad = searchParams.get('timestamp') === '0';
        const news = isLoad ? [this._session, ...this._rows] : this._news(JSON.parse(String(init?.body)), timestamp);
        const reference = Math.floor(this._time / 1000);
        return new Response(JSON.stringify({ errorcode: 0, updates: news, timestamp, reference, expired: false }));
    };

    private _news(changes: readonly ChangeRecord[], updated: string): object[] {
        this.rounds++;
        const others = Array.from({ length: CHANGED_ROWS }, (_, at) => {
            // Walks through the tickets in a circle. With 12 tickets, round 2 takes numbers 10,
            // 11, 0, 1 and 2.
            const row = this._tickets[(this.rounds * CHANGED_ROWS + at) % this._tickets.length];
            // The copy leaves the stored row as it was, and the round in the comment makes the
            // content differ each time.
            return { ...row, comments: `round ${this.rounds}`, updated };
        });
        // The device gets its own changes back with the server's time on them.
        return [...others, ...changes.map(({ entrynfo }) => ({ ...entrynfo, updated }))];
    }
}

/** What a till holds in memory after a long day, with sales of its own, against what it held in the morning. */
export const roundsMemory: Bench = async () => {
    setFlagsFromString('--expose-gc');
    // V8 puts `gc` only into contexts created after the flag is set, hence the new context.
    const collect = runInNewContext('gc') as () => void;
    Object.assign(AppConstants, { MainRefresh: 0 });
    const server = new BusyServer();
    const device = new TestDevice(server.Transport);
    const { injector, sync } = device.Start();
    const data = injector.get(dataService);
    sync.Access = 'LOGIN';
    if (!(await data.Start(SESSION, 'LOGIN'))) throw new Error('no session');
    await data.SetPlace(data.GetByRef('PLACE', server.place) as unknown as Place);

    const until = async (rounds: number) => {
        const tickets = [...data.storage.Objects('TICKET')] as unknown as Ticket[];
        // The counter moves when a request arrives, not with each pass, so one round may cover
        // several commits.
        while (server.rounds < rounds) {
            const ticket = tickets[server.rounds % tickets.length];
            ticket.comments = `noted in round ${server.rounds}`;
            await ticket.DoCommit();
            // Gives the event loop time for timers and answers between two commits.
            await pause(20);
        }
        // Without this, garbage not yet collected would count as memory held.
        collect();
        // The stand-in for the device's disk is no part of what the page holds.
        let disk = 0;
        // Counts one byte for each character.
        for (const text of device.disk.values.values()) disk += text.length;
        // Megabytes to a tenth: 123,456,789 bytes become 1,235 and then 123.5.
        return Math.round((process.memoryUsage().heapUsed - disk) / 100_000) / 10;
    };
    // The morning reading is the floor: 60 MB growing to 75 MB gives a ratio of 1.25.
    const morning = await until(WARM_UP);
    const evening = await until(ROUNDS);
    device.Crash();
    return figure('memory-of-10000-rounds', 'MB', evening, morning);
};
