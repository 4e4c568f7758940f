/*
 * Slows down a page's network and processor through the DevTools protocol, and measures under
 * those limits a bare page of a given size from a short-lived local server.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { CDPSession, Page } from 'playwright-core';
import { transferred, type Transfer } from './transfer';

/** A phone at the far end of the terrace. */
const LINE = { offline: false, latency: 150, downloadThroughput: 1_600_000 / 8, uploadThroughput: 1_600_000 / 8 };
const SLOWED = 4;

export async function weaken(network: CDPSession): Promise<void> {
    await network.send('Network.enable');
    await network.send('Network.emulateNetworkConditions', LINE);
    await network.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
}

/** The least for so many bytes: one page that only shows a text. */
export async function plainPage(page: Page, network: CDPSession, bytes: number): Promise<Transfer> {
    // Stands behind the filler, so it can't show before all the dashes are in: at 200,000 bytes a
    // second, 400,000 of them take about two seconds.
    const end = '<p data-id="end">.</p>';
    const server = createServer((_, answer) => {
        answer.setHeader('content-type', 'text/html').end(`<!DOCTYPE html><!--${'-'.repeat(bytes)}-->${end}`);
    });
    // Port 0 takes a free one, which `address()` knows only once the server listens.
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
    try {
        await weaken(network);
        const { port } = server.address() as AddressInfo;
        return await transferred(page, network, `http://127.0.0.1:${port}/`, '[data-id="end"]');
    } finally {
        server.close();
    }
}
