/*
 * Runs a whole simulated evening against a real server process and throws at the first thing that
 * does not add up. One seed feeds a main dice, from which people and their mishaps get dice of
 * their own. Everybody acts at the same time until the steps are used up; only then are the
 * networks mended, the queues emptied and the devices compared with a fresh one. Receipts and
 * books come last, because they count on everything having been sent.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { prepareNodeXml } from '../../model/tax/node-xml';
import { Dice } from '../../sync/testing/dice';
import { STEADY } from '../../sync/testing/unsteady-network';
import { openBar } from './bar';
import { checkBooks } from './books';
import { Colleague } from './colleague';
import { Evening, OWNER } from './evening';
import { Guest } from './guest';
import { difference, holdings } from './holdings';
import { kindOf } from './kinds';
import { MortalServer } from './mortal-server';
import { Owner } from './owner';
import { PayingGuest } from './paying-guest';
import { type Person, until } from './person';

const FAULTS = { lostRequest: 0.1, lostAnswer: 0.1, repeated: 0.1, delay: 30 };

/**
 * Orders are the tickets that the owner's device holds at the end. Crashes counts the devices that
 * died between steps, not the kills of the server.
 */
export interface SoakReport {
    readonly orders: number;
    readonly crashes: number;
}

/**
 * An evening at a bar: staff and guests do all that they can do on the screens, while their connections fail, their
 * batteries die and the server is killed. Fails unless in the end all devices hold the same, all that was confirmed is
 * there once, also on the slips, and the books hold the money that is there.
 */
export async function soak(seed: number, steps = 40, kind = kindOf(seed)): Promise<SoakReport> {
    prepareNodeXml();
    const dice = new Dice(seed);
    // Seeds are drawn in the order of the calls, so one more person here shifts the dice of all
    // who come after.
    const next = () => new Dice(dice.Below(2 ** 31));
    const server = await MortalServer.Start();
    const people: Person[] = [];
    try {
        const evening = new Evening(kind !== 'bar');
        const bar = await openBar(server, kind);
        const hire = (Job: typeof Colleague, name: string, email: string) =>
            new Job(name, `${email}@zentabo.example`, bar.place, evening, next(), server.Transport);
        const owner = hire(Owner, OWNER, 'owner') as Owner;
        const staff = [owner, hire(Colleague, 'Walter', 'waiter'), hire(Colleague, 'Wanda', 'waiter')];
        const Visitor = kind === 'bar' ? Guest : PayingGuest;
        const [first, second] = bar.tables;
        // The first and the third guest share a table, so two phones work on the same one.
        const guests = [first, second, first].map((table, at) => {
            return new Visitor(`Guest ${at + 1}`, table, evening, next(), server.Transport);
        });
        // They are listed before they open, so that the cleanup below also reaches them when one
        // cannot get in.
        people.push(...staff, ...guests);
        await Promise.all(people.map(person => person.Open()));

        let crashes = 0;
        const days = people.map(async person => {
            const luck = next();
            person.network.faults = FAULTS;
            for (let step = 0; step < steps; step++) {
                await person.Step();
                // Not awaited: the day goes on while the network is away. The cut itself happens
                // at once, so a call that outlasts the days can only mend.
                if (luck.Chance(0.03)) void loseRouter(people);
                // The second draw happens only without a cut, so a step mends with 0.95 × 0.3 =
                // 28.5 %, and an outage may last several steps.
                if (luck.Chance(0.05)) person.network.Cut();
                else if (luck.Chance(0.3)) person.network.Mend();
                if (luck.Chance(0.05)) {
                    crashes++;
                    await person.Idle();
                    person.Crash();
                    await person.Open();
                }
                await wait(luck.Below(60));
            }
        });
        // Falls between 0.5 and 1.5 seconds after the start, and is awaited with the days even if
        // they end sooner.
        const killed = wait(500 + dice.Below(1000)).then(() => server.Kill(true));
        await Promise.all([...days, killed]);
        await server.Kill(false);

        await settle(people);
        await owner.SetPrinting(true);
        for (const colleague of staff) await colleague.PrintAll();
        await owner.HasDocuments();
        await agree(staff, owner);
        await owner.CloseUp();
        await agree(staff, owner);
        await owner.HasDocuments();
        // Read only once the documents are there, since a receipt still waiting for its document
        // would count as missing.
        for (const { name, receipts } of staff) {
            if (receipts.Faults.length) throw new Error(`the till of ${name}: ${receipts.Faults.join(', ')}`);
        }
        await checkBooks(owner, server.dataDir);
        return { orders: owner.place.tickets.length, crashes };
    } finally {
        for (const person of people) person.Crash();
        await server.Close();
    }
}

/** For a moment nobody hears what the others do. */
async function loseRouter(people: readonly Person[]): Promise<void> {
    // Mending reaches everybody, also a phone that had lost its network by itself before.
    for (const { network } of people) network.Cut();
    await wait(500);
    for (const { network } of people) network.Mend();
}

async function settle(people: readonly Person[]): Promise<void> {
    for (const { network } of people) {
        network.Mend();
        network.faults = STEADY;
    }
    // Guests are waited for too: a change still on their phones would reach the staff in the
    // middle of the comparison.
    for (const { name, device } of people) {
        await until(`${name} has sent everything`, () => device.Run.sync.Changes.length === 0);
    }
}

/** All devices show what a new one is told. */
async function agree(staff: readonly Colleague[], owner: Owner): Promise<void> {
    const fresh = owner.Double();
    await fresh.Open();
    try {
        for (const { name, data, device } of staff) {
            let found: string | null = null;
            // Asked again and again, and it keeps the latest difference for the message below.
            const isSame = () =>
                device.Run.sync.Pending.Length === 0 && !(found = difference(holdings(data), holdings(fresh.data)));
            await until('', isSame, 15_000).catch(() => {
                throw new Error(`${name} and a new device differ in ${found}`);
            });
        }
    } finally {
        fresh.Crash();
    }
}
