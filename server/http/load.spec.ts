/*
 * Tries hold() with real connections, because the counting hangs on the close event of an answer.
 */
import { once } from 'node:events';
import { createServer, get, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, it } from 'vitest';
import { hold } from './load';

/**
 * One of these fits into the 256 MiB of a sender, two make 400 and do not.
 */
const LARGE = 200 * 1024 * 1024;

it('counts what a sender holds only until the answer has ended, also one whose phone has gone before', async () => {
    const server = createServer().listen(0, '127.0.0.1');
    await once(server, 'listening');
    const ask = async (): Promise<[() => void, ServerResponse]> => {
        // Destroying the request raises an error here, which would otherwise end the test run.
        const request = get({ port: (server.address() as AddressInfo).port }).on('error', () => undefined);
        const [, answer] = (await once(server, 'request')) as [unknown, ServerResponse];
        return [() => request.destroy(), answer];
    };
    const [leaveGone, gone] = await ask();
    leaveGone();
    await once(gone, 'close');
    // Were this one counted, no close event would release it and the next hold would fail.
    expect(hold('bar', LARGE, gone)).toBe(true);
    const [leave, answer] = await ask();
    expect(hold('bar', LARGE, answer)).toBe(true);
    expect(hold('bar', LARGE, answer)).toBe(false);
    leave();
    await once(answer, 'close');
    expect(hold('bar', LARGE, (await ask())[1])).toBe(true);
    server.closeAllConnections();
    server.close();
});
