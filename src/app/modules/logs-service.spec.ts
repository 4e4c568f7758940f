/*
 * Drives logsService through a fake server, a fake store and a hand-moved clock, and checks which
 * console lines reach the server and when. The console is replaced by recorders before the service
 * starts, so `written` shows what still gets printed and `sent` what was posted. A session opens
 * with INI, whose token goes with the LOG requests that follow, and closes with END; lines wait in
 * between until a tick sends them.
 */
import { Injector } from '@angular/core';
import { MOST_LOG_LINES } from '@wire/log-lines';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { logRecord } from './common/console-capture';
import { logsService } from './logs-service';
import { storeService } from './store-service';
import { syncService } from './sync-service';

interface Sent {
    command: string;
    source?: string;
    authtok?: string;
    logs?: { level: string; message: string }[];
}

const second = new Subject<void>();
const written: string[] = [];
/**
 * A copy of the methods, taken before anything replaces them, to restore after each test.
 */
const real = { ...console };
let stored: string | null;
let sent: Sent[];
/** What the server answers; null when it can't be reached. */
let answer: (body: Sent) => object | null;
let logs: logsService;

function start(): void {
    const store = {
        GetLoggerCampaign: () => stored,
        SetLoggerCampaign: (name: string | null) => (stored = name),
    };
    const sync = {
        Clock: { OnOneSecondTick: second },
        // The request is recorded before it is answered, so `sent` also holds those that fail. A
        // null answer turns into a rejection with status 0.
        DoRequest: async (_url: string, _params: null, body: Sent) => {
            sent.push(body);
            return answer(body) ?? Promise.reject({ status: 0 });
        },
    };
    logs = Injector.create({
        providers: [
            { provide: storeService, useValue: store },
            { provide: syncService, useValue: sync },
            { provide: logsService },
        ],
    }).get(logsService);
}

/**
 * A timer fires only after the pending promise callbacks have run, so the faked requests set off
 * by a tick are through by then.
 */
const settle = () => new Promise(resolve => setTimeout(resolve));
async function tick(): Promise<void> {
    second.next();
    await settle();
}
const lines = (body?: Sent) => body?.logs?.map(({ level, message }) => `${level} ${message}`);

beforeEach(() => {
    for (const way of ['log', 'error', 'warn', 'info', 'debug', 'trace'] as const)
        console[way] = (text: string) => written.push(`${way} ${text}`);
    written.length = 0;
    sent = [];
    stored = null;
    // Only INI gets a token. It is numbered by the requests so far, this one included, so the
    // first is tok1.
    answer = ({ command }) => ({ errorcode: 0, ...(command === 'INI' && { authtok: `tok${sent.length}` }) });
});
afterEach(() => {
    logs.ngOnDestroy();
    // Comes last, so that the real methods are back whatever the service leaves behind.
    Object.assign(console, real);
});

it('sends the lines of a stored campaign from the first one on, each with its level', async () => {
    stored = 'slow';
    start();
    console.log('a');
    console.debug('b');
    console.trace('c');
    console.warn('d');
    // The first tick opens the session and the second sends the lines, which were all written
    // before there was a token.
    await tick();
    await tick();
    // Debug and trace are printed through log, but the server still gets their own levels.
    expect(written).toEqual(['log a', 'log b', 'log c', 'warn d']);
    expect(sent.map(({ command }) => command)).toEqual(['INI', 'LOG']);
    expect(lines(sent[1])).toEqual(['Trace a', 'Debug b', 'Trace c', 'Warn d']);
});

it('keeps no line without a campaign, and a bounded number while the server is away', async () => {
    start();
    console.log('nobody reads this');
    answer = () => null;
    await logs.Start('slow');
    for (let at = 0; at < 4000; at++) console.log(`${at}`);
    await tick();
    // A campaign is stored only once the server has accepted it, not when Start is called.
    expect(stored).toBeNull();
    answer = () => ({ errorcode: 0, authtok: 'tok' });
    await tick();
    await tick();
    expect(stored).toBe('slow');
    expect(lines(sent.at(-1))).toHaveLength(MOST_LOG_LINES);
    // When the buffer is full the oldest lines go, so the last of the 4000 are the ones that
    // remain.
    expect(sent.at(-1)?.logs?.[0].message).toBe(`${4000 - MOST_LOG_LINES}`);
});

it('loses no line to a dead connection or an expired token', async () => {
    start();
    await logs.Start('slow');
    answer = () => null;
    console.log('a');
    await tick();
    console.log('b');
    // The server is back but turns down the token, while a new session can't be opened yet: the
    // lines have to outlast this failure too.
    answer = ({ command }) => (command === 'LOG' ? { errorcode: 10 } : null);
    await tick();
    answer = () => ({ errorcode: 0, authtok: 'new' });
    await tick();
    await tick();
    expect(sent.slice(-2)).toMatchObject([{ command: 'INI' }, { command: 'LOG', authtok: 'new' }]);
    // Both lines arrive once and in order, although sending was tried before.
    expect(lines(sent.at(-1))).toEqual(['Trace a', 'Trace b']);
});

it('forgets a campaign that is switched off, and takes one up again that only the session left', async () => {
    start();
    await logs.Start('slow');
    // Ends the session on the server but keeps the stored name, by which a later start can take
    // the campaign up again.
    await logs.Suspend();
    expect([stored, sent.at(-1)?.command]).toEqual(['slow', 'END']);
    await logs.Stop();
    // The session has ended already, so Stop only forgets the name and the two requests stay INI
    // and END.
    expect([stored, sent.length, logs.Campaign]).toEqual([null, 2, null]);
    console.log('after');
    await tick();
    expect(sent).toHaveLength(2);
});

it('makes a record of any arguments', () => {
    const loop: Record<string, unknown> = {};
    loop['self'] = loop;
    // Fields of a plain object keep their names, and other values are named by their position: 5
    // is the second argument, hence arg_1. Null and undefined are left out, and a nested object
    // becomes JSON text.
    expect(logRecord('Info', 'm', [{ a: 1, b: null }, 5, undefined, new Error('why'), { c: { d: 1 } }])).toEqual({
        level: 'Info',
        message: 'm',
        extras: { a: '1', arg_1: '5', arg_3: 'Error: why', c: '{"d":1}' },
    });
    // An object that contains itself can't be turned into JSON as it is; the record made of it
    // must be, both as message and as argument.
    expect(() => JSON.stringify(logRecord('Info', loop, [loop]))).not.toThrow();
});
