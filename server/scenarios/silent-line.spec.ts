/*
 * Checks that an order still reaches the kitchen quickly when a connection has stopped carrying
 * data without being closed. Two tills share one server; `reachesTheKitchen` counts the kitchen's
 * tickets, does the work and measures the time until there is exactly one more. Orders must
 * therefore not overlap, and each test ends with a pause.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { serve, type TestServer } from '../testing/serve';
import { closeTill, openTill, until, type Till } from '../testing/tills';

const SOON_MS = 3_000;

let server: TestServer;
let [waiter, kitchen]: Till[] = [];

beforeAll(async () => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    server = await serve({ demoVenue: true });
    waiter = await openTill(server, 'waiter@zentabo.example');
    kitchen = await openTill(server, 'owner@zentabo.example');
    // Both wait for news.
    await pause(2_000);
});
afterAll(async () => {
    [waiter, kitchen].forEach(closeTill);
    await server.close();
});

async function order({ place }: Till): Promise<void> {
    const cart = place.CreateTicket(null);
    cart.CartAdd(
        cart.ToCart(
            place.products.find(({ price, isgroup }) => price && !isgroup)!,
            [],
        ),
    );
    // Has to come back true even while the network is frozen, since the outage test awaits an
    // order before the line is mended.
    expect(await staff.placeOrder(cart).DoCommit(false)).toBe(true);
}

const open = () => kitchen.place.tickets.length;

async function reachesTheKitchen(work: () => unknown): Promise<number> {
    const before = open();
    const begin = performance.now();
    await work();
    await until(() => expect(open()).toBe(before + 1));
    return performance.now() - begin;
}

it.each(['waiter', 'kitchen'])(
    'an order arrives soon although the line of the %s has died without a word',
    async who => {
        const { network } = who === 'waiter' ? waiter : kitchen;
        // Mended at once, so that new connections get through while the one already open stays
        // dead.
        network.Freeze();
        network.Mend();
        // The kitchen has no change of its own that would tell it: its phone wakes.
        if (who === 'kitchen') kitchen.device.Run.sync['_onWake']();
        expect(await reachesTheKitchen(() => order(waiter))).toBeLessThan(SOON_MS);
        await pause(1_000);
    },
);

// Each try of a device takes longer than the one before, and the one under way when the line is back is lost.
it.each([
    [2_000, SOON_MS],
    [12_000, 10_000],
])('an order that was sent in an outage of %i ms arrives within %i ms after it', async (outage, limit) => {
    waiter.network.Freeze();
    await order(waiter);
    await pause(outage);
    // The clock starts with the mending, not with the order. After 12 seconds of outage up to 10
    // are allowed, because the tries have grown further apart by then.
    expect(await reachesTheKitchen(() => waiter.network.Mend())).toBeLessThan(limit);
    await pause(1_000);
});
