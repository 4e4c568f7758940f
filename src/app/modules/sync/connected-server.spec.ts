/*
 * Drives a ConnectedServer through a scripted request function and checks which requests it makes
 * as the session changes and as answers fail. Each request is noted in `sent` and takes the next
 * entry of `answers`, or success once that list is empty.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { ClientSession } from './client-session';
import { ConnectedServer } from './connected-server';
import type { RequestServer } from './requests';

let session: ClientSession;
let sent: { path: string; triggers: unknown }[];
let answers: (number | 'lost')[];
let expired: number;
let server: ConnectedServer;

beforeEach(() => {
    for (const way of ['log', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    session = new ClientSession('device');
    // Without a session `UpdateConnection` answers false before it sends anything.
    session.session = 's';
    sent = [];
    answers = [];
    expired = 0;
    const request = async (url: string, _params: unknown, triggers: unknown) => {
        sent.push({ path: url.replace(/.*\/|\.php/g, ''), triggers });
        const errorcode = answers.shift() ?? 0;
        // Thrown, not answered, so that `_send` gives null: unlike a refusal, this leaves an
        // existing connection standing.
        if (errorcode === 'lost') throw { status: 0 };
        return { errorcode };
    };
    server = new ConnectedServer(session, request as RequestServer, () => expired++);
});

it('tells the server what this client follows, once for each change', async () => {
    const place = { objid: '1', objref: '1', user: { objid: '7' } };
    const follow = async (change: () => void) => {
        change();
        expect(await server.UpdateConnection(0)).toBe(true);
        // The triggers now match the recorded text, so this call sends nothing; otherwise `sent`
        // would end with eight entries instead of four.
        expect(await server.UpdateConnection(0)).toBe(true);
    };
    await follow(() => undefined);
    await follow(() => (session.user = { objid: '7' }));
    await follow(() => (session.place = place));
    await follow(() => (session.qrcode = { objid: '3', place }));
    expect(sent.map(({ path, triggers }) => [path, JSON.stringify(triggers)])).toEqual([
        ['create', '{"SESSION":"s"}'],
        ['update', '{"USER":"7"}'],
        ['update', '{"PLACE":"1","USER":"7"}'],
        ['update', '{"QRCODE":"3","PLACE":"1"}'],
    ]);
});

it.each([
    ['a lost creation', ['lost'], ['create', 'create'], 0],
    ['a refused creation', [7], ['create', 'create'], 0],
    ['a lost update', [0, 'lost'], ['create', 'update', 'update'], 0],
    ['a refused update', [0, 7], ['create', 'update', 'create'], 0],
    ['an expired session', [0, 3], ['create', 'update', 'create'], 1],
] as const)('connects again after %s', async (_, given, paths, expiries) => {
    answers = [...given];
    await server.UpdateConnection(0);
    // With two paths the first call was itself the failure. With three it connected, and the
    // changed user is what makes the next call send an update, which then fails.
    if (paths.length > 2) {
        session.user = { objid: '7' };
        expect(await server.UpdateConnection(0)).toBe(false);
    }
    expect(await server.UpdateConnection(0)).toBe(true);
    expect(sent.map(({ path }) => path)).toEqual(paths);
    expect(expired).toBe(expiries);
});

it('asks a server that it has no connection with for nothing', async () => {
    // Nothing has been created yet, and both methods test for a connection before they send.
    expect([await server.CancelRefresh(), await server.DeleteConnection()]).toEqual([false, false]);
    expect(sent).toEqual([]);
});
