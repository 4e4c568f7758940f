import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { CDPSession, Page } from 'playwright-core';
import { openDemo } from '../e2e/support/demo';
import { followBar, linkOf, phoneAt } from '../e2e/support/tables';
import { Bench, figure, median } from './measure';
import { transferred, type Transfer } from './transfer';

const TABLE = 4;
const ROUNDS = 5;
const ORDER = '[data-id="guest-make-order"]';
/** A phone at the far end of the terrace. */
const LINE = { offline: false, latency: 150, downloadThroughput: 1_600_000 / 8, uploadThroughput: 1_600_000 / 8 };
const SLOWED = 4;
/** The server packs no answers for its own machine. */
const FAR = { extraHTTPHeaders: { 'x-forwarded-for': '192.0.2.1' } };

/** What crosses the network from the scanned address until a guest can order. The floor is the same content at its smallest. */
export const guestMenuBytes: Bench = () =>
    atTable(async visit => {
        const { bytes, smallest } = await visit((page, network, url) => transferred(page, network, url, ORDER));
        return figure('guest-menu-bytes', 'B', bytes, smallest);
    });

/** The same in time, on a weak line and a slow phone. The floor is a plain page of as many bytes. */
export const guestMenu: Bench = () =>
    atTable(async visit => {
        const [times, floors]: [number[], number[]] = [[], []];
        for (let round = 0; round < ROUNDS; round++) {
            const { ms, bytes } = await visit(async (page, network, url) => {
                await slowDown(network);
                return transferred(page, network, url, ORDER);
            });
            times.push(ms);
            floors.push((await visit((page, network) => plainPage(page, network, bytes))).ms);
        }
        return figure('guest-menu', 'ms', Math.round(median(times)), Math.round(median(floors)));
    });

type Visit = (work: (page: Page, network: CDPSession, url: string) => Promise<Transfer>) => Promise<Transfer>;

/** Every visit is the first one of a phone. */
async function atTable<T>(work: (visit: Visit) => Promise<T>): Promise<T> {
    const demo = await openDemo();
    try {
        const owner = await followBar(demo.url);
        return await work(async open => {
            // The offline worker stores the rest of the application later, while the guest already reads.
            const page = await phoneAt(demo.browser, owner, 'about:blank', { serviceWorkers: 'block', ...FAR });
            // To hand each line to whoever listens takes longer than to write it, and nobody listens to a guest's phone.
            await page.addInitScript(() => (console.log = () => undefined));
            const network = await page.context().newCDPSession(page);
            try {
                return await open(page, network, demo.url + linkOf(owner, TABLE));
            } finally {
                await page.context().close();
            }
        });
    } finally {
        await demo.close();
    }
}

async function slowDown(network: CDPSession): Promise<void> {
    await network.send('Network.enable');
    await network.send('Network.emulateNetworkConditions', LINE);
    await network.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
}

async function plainPage(page: Page, network: CDPSession, bytes: number): Promise<Transfer> {
    const end = '<p data-id="end">.</p>';
    const server = createServer((_, answer) => {
        answer.setHeader('content-type', 'text/html').end(`<!DOCTYPE html><!--${'-'.repeat(bytes)}-->${end}`);
    });
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
    try {
        await slowDown(network);
        const { port } = server.address() as AddressInfo;
        return await transferred(page, network, `http://127.0.0.1:${port}/`, '[data-id="end"]');
    } finally {
        server.close();
    }
}
