import type { CDPSession, Page } from 'playwright-core';
import { brotliCompressSync } from 'node:zlib';

export interface Transfer {
    /** Everything that crossed the network, headers included. */
    readonly bytes: number;
    /** The same content at its smallest. */
    readonly smallest: number;
    readonly ms: number;
}

/** Opens an address and waits until `wanted` shows. What venues have uploaded does not count. */
export async function transferred(page: Page, network: CDPSession, url: string, wanted: string): Promise<Transfer> {
    await network.send('Network.enable');
    const pictures = new Set<string>();
    let value = 0;
    const bodies: Promise<Buffer>[] = [];
    const isPicture = (address: string) => address.includes('/upload/');
    network.on('Network.requestWillBeSent', ({ requestId, request }) => {
        if (isPicture(request.url)) pictures.add(requestId);
    });
    network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
        if (!pictures.has(requestId)) value += encodedDataLength;
    });
    page.on('requestfinished', request => {
        if (isPicture(request.url())) return;
        const read = async () => (await (await request.response())?.body()) ?? Buffer.alloc(0);
        // A page that has moved on no longer has the content of its redirections.
        bodies.push(read().catch(() => Buffer.alloc(0)));
    });
    const start = performance.now();
    await page.goto(url, { waitUntil: 'commit' });
    await page.locator(wanted).waitFor();
    const ms = performance.now() - start;
    await page.evaluate(() => document.fonts.ready);
    // What arrives from now on is no part of the wait.
    const [bytes, contents] = [Math.round(value), await Promise.all([...bodies])];
    page.removeAllListeners('requestfinished');
    return { bytes, smallest: contents.reduce((sum, body) => sum + brotliCompressSync(body).length, 0), ms };
}
