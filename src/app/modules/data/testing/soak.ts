import { setTimeout as wait } from 'node:timers/promises';
import type { TableName } from '@wire/tables';
import { AppConstants } from '../../../app-constants';
import type { Transport } from '../../common/transport';
import type { dataService } from '../../data-service';
import type { DataObject } from '../../model/data-object';
import type { Ticket } from '../../model/ticket';
import type { TicketChange } from '../../model/ticket-change';
import { TicketProduct } from '../../model/ticket-product';
import { Dice } from '../../sync/testing/dice';
import { STEADY } from '../../sync/testing/unsteady-network';
import { serve, type TestServer } from '../../../../../server/testing/serve';
import { openVenue } from '../../../../../server/testing/venue';
import { Colleague, all, until } from './venue-day';

const FAULTS = { lostRequest: 0.1, lostAnswer: 0.1, repeated: 0.1, delay: 30 };

const LISTS: Partial<Record<TableName, readonly string[]>> = {
    PLACE: ['products', 'tables', 'tickets'],
    QRCODE: ['tickets', 'requests'],
    TICKET: ['products'],
    TICKETPRODUCT: [],
    PRODUCT: [],
    ASKWAITER: [],
};

/** A unit that was moved to another ticket stays in the list of the first one on the devices that saw it there. */
function membersOf(object: DataObject, list: string): readonly DataObject[] {
    return object.GetChildren(list).filter(member => !(member instanceof TicketProduct) || member.ticket === object);
}

/** All that a device holds of the venue, one text for each object. */
function holdings(data: dataService): Map<string, string> {
    const found = new Map<string, string>();
    for (const [table, lists] of Object.entries(LISTS) as [TableName, readonly string[]][]) {
        for (const object of all(data, table)) {
            const members = lists.map(name => [name, membersOf(object, name).map(({ objref }) => objref)]);
            found.set(
                `${table}@${object.objref}`,
                JSON.stringify({ ...object.Change, ...Object.fromEntries(members) }),
            );
        }
    }
    return found;
}

function difference(one: Map<string, string>, other: Map<string, string>): string | null {
    for (const key of new Set([...one.keys(), ...other.keys()])) {
        if (one.get(key) !== other.get(key)) return `${key}:\n  ${one.get(key)}\n  ${other.get(key)}`;
    }
    return null;
}

export interface SoakReport {
    readonly seed: number;
    readonly steps: number;
    readonly orders: number;
    readonly crashes: number;
}

/** The way to a server whose process can end: nobody who waits for its answer gets one. */
class ServerLine {
    private _life = new AbortController();

    constructor(private readonly _server: TestServer) {}

    readonly Transport: Transport = (input, init) => {
        const address = String(input).replace(AppConstants.baseURL, `${this._server.url}zbo-server/`);
        const signals = [this._life.signal, init?.signal].filter(signal => !!signal);
        return fetch(address, { ...init, signal: AbortSignal.any(signals) });
    };

    async Restart(): Promise<void> {
        const ended = this._life;
        await this._server.restart();
        this._life = new AbortController();
        ended.abort();
    }
}

/**
 * Lets several devices work at one venue while their connections fail, their batteries die and the server starts anew.
 * Fails unless in the end all hold the same, everything that was confirmed is there once, and no invoice number came
 * twice.
 */
export async function soak(seed: number, steps = 40): Promise<SoakReport> {
    const server = await serve();
    const line = new ServerLine(server);
    const staff: Colleague[] = [];
    try {
        const dice = new Dice(seed);
        const { place } = await openVenue(server);
        const people = [
            ['Olivia', 'owner@zentabo.example'],
            ['Walter', 'waiter@zentabo.example'],
            ['Olivia 2', 'owner@zentabo.example'],
        ];
        for (const [name, email] of people) {
            staff.push(new Colleague(name, email, place, new Dice(dice.Below(2 ** 31)), line.Transport));
        }
        await Promise.all(staff.map(colleague => colleague.Open()));
        let crashes = 0;
        const days = staff.map(async colleague => {
            const luck = new Dice(dice.Below(2 ** 31));
            colleague.network.faults = FAULTS;
            for (let step = 0; step < steps; step++) {
                await colleague.Step();
                if (luck.Chance(0.1)) colleague.network.Cut();
                else if (luck.Chance(0.3)) colleague.network.Mend();
                if (luck.Chance(0.05)) {
                    crashes++;
                    colleague.Crash();
                    await colleague.Open();
                }
                await wait(luck.Below(60));
            }
        });
        const restart = wait(500 + dice.Below(1000)).then(() => line.Restart());
        await Promise.all([...days, restart]);
        await settle(staff);
        await check(staff, place, line.Transport);
        return { seed, steps: steps * staff.length, orders: staff.flatMap(({ orders }) => orders).length, crashes };
    } finally {
        for (const colleague of staff) colleague.Crash();
        await server.close();
    }
}

async function settle(staff: readonly Colleague[]): Promise<void> {
    for (const { network } of staff) {
        network.Mend();
        network.faults = STEADY;
    }
    for (const { name, device } of staff) {
        await until(`${name} has sent everything`, () => device.Run.sync.Changes.length === 0);
    }
}

async function check(staff: readonly Colleague[], place: string, server: Transport) {
    const fresh = new Colleague('a new device', 'owner@zentabo.example', place, new Dice(1), server);
    await fresh.Open();
    try {
        const truth = holdings(fresh.data);
        for (const { name, data, device } of staff) {
            let found: string | null = null;
            const isSame = () => device.Run.sync.Pending.Length === 0 && !(found = difference(holdings(data), truth));
            await until('', isSame, 15_000).catch(() => {
                throw new Error(`${name} and the server differ in ${found}`);
            });
        }
        const tickets = all<Ticket>(fresh.data, 'TICKET');
        for (const { orders } of staff) {
            for (const order of orders) {
                const found = tickets.filter(({ comments }) => comments === order.name);
                const state = found.map(({ status, invceno, products }) => [status, invceno, products.length]);
                const expected = [[order.status, order.invoice, order.lines]];
                if (JSON.stringify(state) !== JSON.stringify(expected)) {
                    throw new Error(
                        `'${order.name}' should be ${JSON.stringify(expected)}, is ${JSON.stringify(state)}`,
                    );
                }
            }
        }
        // A cancellation is recorded under the number that it cancels.
        const records = all<TicketChange>(fresh.data, 'TICKETCHANGE').filter(({ reason }) => reason !== 'C');
        const invoices = records.map(({ series, invoice }) => `${series} ${invoice}`);
        const twice = invoices.find((invoice, at) => invoices.indexOf(invoice) !== at);
        if (twice) throw new Error(`invoice number ${twice} was given twice`);
    } finally {
        fresh.Crash();
    }
}
