import type { CDPSession, Page, Request } from 'playwright-core';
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
    const finished: Request[] = [];
    const isPicture = (address: string) => address.includes('/upload/');
    network.on('Network.requestWillBeSent', ({ requestId, request }) => {
        if (isPicture(request.url)) pictures.add(requestId);
    });
    network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
        if (!pictures.has(requestId)) value += encodedDataLength;
    });
    page.on('requestfinished', request => {
        if (!isPicture(request.url())) finished.push(request);
    });
    const start = performance.now();
    await page.goto(url, { waitUntil: 'commit' });
    // The page looks with each picture that it draws; a locator would ask it twice a second.
    await page.waitForFunction(selector => document.querySelector(selector)?.checkVisibility(), wanted);
    const ms = performance.now() - start;
    await page.evaluate(() => document.fonts.ready);
    // What arrives from now on is no part of the wait.
    const bytes = Math.round(value);
    page.removeAllListeners('requestfinished');
    // Only now: a page that is being read starts later.
    const contents = await Promise.all(finished.map(contentOf));
    return { bytes, smallest: contents.reduce((sum, body) => sum + brotliCompressSync(body).length, 0), ms };
}

async function contentOf(request: Request): Promise<Buffer> {
    try {
        return (await (await request.response())?.body()) ?? Buffer.alloc(0);
    } catch {
        // A page that has moved on no longer has the content of its redirections.
        return Buffer.alloc(0);
    }
}
