import { setTimeout as wait } from 'node:timers/promises';
import { prepareNodeXml } from '../../model/tax/node-xml';
import type { Ticket } from '../../model/ticket';
import type { TicketChange } from '../../model/ticket-change';
import { Dice } from '../../sync/testing/dice';
import { STEADY } from '../../sync/testing/unsteady-network';
import { openBar } from './bar';
import { Colleague } from './colleague';
import { ConflictOrder } from './conflict-order';
import { Evening } from './evening';
import type { VenueKind } from './kinds';
import { MortalServer } from './mortal-server';
import { all, until } from './person';

/** In a round. */
const ORDERS = 30;
/** How long the devices may take to agree on what is right. */
const PATIENCE_MS = 30_000;
/** The server hears some things twice. */
const UNSURE = { ...STEADY, lostAnswer: 0.3, repeated: 0.2 };

/**
 * Composed conflicts: devices that don't hear of each other each do one or two things to the same orders, and are heard one
 * after the other. Then what is owed is given back, and money, units, invoices and documents have to be right, order by
 * order. Answers what went wrong, each with the steps that led to it. The server may die at any moment, which no seed repeats.
 */
export async function playConflicts(
    seed: number,
    rounds: number,
    isDying = true,
    kind: VenueKind = 'bar',
): Promise<string[]> {
    prepareNodeXml();
    const dice = new Dice(seed);
    const server = await MortalServer.Start();
    const staff: Colleague[] = [];
    const faults: string[] = [];
    try {
        const bar = await openBar(server, kind);
        const people = [
            ['Olivia', 'owner'],
            ['Walter', 'waiter'],
            ['Wanda', 'waiter'],
        ];
        for (const [name, account] of people) {
            const [email, own] = [`${account}@zentabo.example`, new Dice(dice.Below(2 ** 31))];
            staff.push(new Colleague(name, email, bar.place, new Evening(true), own, server.Transport));
        }
        await Promise.all(staff.map(person => person.Open()));
        await server.Kill(isDying);
        for (let round = 1; round <= rounds; round++) {
            const list = Array.from(
                { length: ORDERS },
                (_, at) => new ConflictOrder(`${round}.${at + 1}`, new Dice(dice.Below(2 ** 31))),
            );
            const found = await playRound(list, staff, dice);
            faults.push(...found.map(fault => `seed ${seed}, round ${round}: ${fault}`));
        }
        return faults;
    } finally {
        for (const person of staff) person.Crash();
        await server.Close();
    }
}

async function playRound(orders: readonly ConflictOrder[], staff: readonly Colleague[], dice: Dice): Promise<string[]> {
    const [first, second] = staff;
    const handsFor = (person: Colleague, ticket: Ticket) => orders.find(order => order.Knows(ticket))?.HandsOf(person);
    const follow = (person: Colleague) => [
        // What an order of its own asks for goes back with the rest.
        person.place.OnPaidTwice.subscribe(({ ticket, order }) => {
            if (!order) handsFor(person, ticket)?.GiveBack(ticket);
        }),
        person.place.OnBackTwice.subscribe(({ ticket, amount }) => handsFor(person, ticket)?.AskBack(amount)),
    ];
    const told = staff.flatMap(follow);
    for (const order of orders) await order.Open(first);
    await until('all orders are known', () => orders.every(order => order.IsKnown(staff)));
    const [inCart, apart] = [orders.slice(0, orders.length / 3), orders.slice(orders.length / 3)];
    await waitInCart(inCart, first, second);
    await workApart(apart, dice.Chance(0.5) ? staff : shuffled(staff, dice).slice(0, 2), dice, person =>
        told.push(...follow(person)),
    );

    await settle(orders, order => order.Differs(staff));
    for (const order of orders) {
        for (const ticket of order.TicketsOf(first).filter(({ ToRefund }) => ToRefund)) {
            order.steps.push(`${ticket.ToRefund} is given back`);
            order.HandsOf(first).Refund(ticket);
            await first.Send(ticket);
        }
    }
    const faults = await settle(orders, order => {
        const fault = order.FaultOf(first);
        return order.Differs(staff) ?? (fault && `${fault}: ${order.ShownTo(first)}`);
    });
    for (const subscription of told) subscription.unsubscribe();
    return [...faults, ...numbersTwice(first)];
}

/** Invoice numbers that stand for two sales. A cancellation is recorded under the number that it cancels. */
function numbersTwice({ data }: Colleague): string[] {
    const records = all<TicketChange>(data, 'TICKETCHANGE').filter(({ reason }) => reason !== 'C' && reason !== 'T');
    const numbers = records.map(({ series, invoice, ticket }) => [`${series} ${invoice}`, ticket?.objid]);
    return numbers
        .filter(([number], at) => numbers.findIndex(([other]) => other === number) !== at)
        .map(([number, ticket]) => `${number} came twice, the second time for ${ticket}`);
}

const shuffled = <T>(list: readonly T[], dice: Dice): T[] =>
    list
        .map(item => [dice.Roll(), item] as const)
        .sort(([one], [other]) => one - other)
        .map(([, item]) => item);

/** Orders stay in the cart of one device while a colleague does something to them, of which that device hears. */
async function waitInCart(orders: readonly ConflictOrder[], by: Colleague, colleague: Colleague): Promise<void> {
    const carts = orders.map(order => order.OpenCart(by));
    for (const order of orders) {
        const changed = order.Act(colleague);
        if (changed.length) await colleague.Send(...changed);
    }
    await until('the colleague is heard', () => orders.every(order => order.IsKnown([colleague, by])));
    for (const [at, cart] of carts.entries()) if (cart) await orders[at].LeaveCart(by, cart);
}

/** Devices that don't hear of each other work on the same orders, and are heard one after the other, some after a restart. */
async function workApart(
    orders: readonly ConflictOrder[],
    staff: readonly Colleague[],
    dice: Dice,
    onRestart: (person: Colleague) => void,
): Promise<void> {
    for (const { network } of staff) network.Cut();
    for (const order of orders) {
        for (const person of staff) {
            for (let acts = dice.Chance(0.4) ? 2 : 1; acts > 0; acts--) {
                const changed = order.Act(person);
                if (changed.length) await person.Send(...changed);
            }
        }
    }
    for (const person of staff.filter(() => dice.Chance(0.3))) {
        await person.Idle();
        person.Crash();
        await person.Open();
        onRestart(person);
        for (const order of orders) order.steps.push(`${person.name} starts the device anew`);
    }
    const heard = shuffled(staff, dice);
    for (const order of orders) order.steps.push(`heard: ${heard.map(({ name }) => name).join()}`);
    for (const person of heard) {
        await person.Idle();
        person.network.faults = UNSURE;
        person.network.Mend();
        await until(`${person.name} is heard`, () => person.device.Run.sync.Changes.length === 0);
        person.network.faults = STEADY;
    }
}

/** Waits until nothing is wrong any more; answers what still is in the end. */
async function settle(
    orders: readonly ConflictOrder[],
    faultOf: (order: ConflictOrder) => string | null,
): Promise<string[]> {
    const end = Date.now() + PATIENCE_MS;
    for (;;) {
        const faults = orders.flatMap(order => {
            const fault = faultOf(order);
            return fault ? [[fault, ...order.steps].join('\n    ')] : [];
        });
        if (!faults.length || Date.now() > end) return faults;
        await wait(50);
    }
}
