/*
 * Checks httpService in the browser and on the phone: what it sends, how it reports failures, when
 * it gives up, and how it decides that it is online. `connection` stands in for the network,
 * records each request in `asked`, and answers probes by `probe` and the rest by `reply`, which
 * tests replace as they go. Fake timers drive the time limits and the probe loop. On the phone,
 * the mocked CapacitorHttp takes the requests instead.
 */
import { Injector } from '@angular/core';
import { BehaviorSubject, Observable, firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { nativeAddress } from './http-clients';
import { httpService } from './http-service';
import { Transport, nativeShell, networkState, transport } from './transport';

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be hoisted too.
 */
const native = vi.hoisted(() => ({ request: vi.fn() }));
vi.mock('@capacitor/core', () => ({ CapacitorHttp: native }));

/**
 * A response resolves the request, an error rejects it, and null leaves it open until it is
 * aborted.
 */
type Reply = Response | Error | null;

/**
 * Outlives the single test, so `beforeEach` sets it back to true before a new service subscribes.
 */
const network = new BehaviorSubject(true);
const asked: { url: string; init: RequestInit }[] = [];
/** What the server does with the probes, and with everything else; null is silence. */
let probe: () => Reply;
let reply: () => Reply;
let http: httpService;
let states: boolean[];

/**
 * Calls `probe` or `reply` anew for each request, since the body of a Response can be read only
 * once. Requests are recorded before they are answered, so silent ones count too.
 */
const connection: Transport = (url, init = {}) => {
    asked.push({ url: String(url), init });
    const answer = String(url).endsWith('base/online.php') ? probe() : reply();
    return new Promise((resolve, reject) => {
        if (answer instanceof Response) resolve(answer);
        else if (answer) reject(answer);
        // Lets a silent request end when the service gives up. After an answer the rejection has
        // no effect, as a promise settles only once.
        init.signal?.addEventListener('abort', () => reject(new Error('aborted')));
    });
};

function start(isNative = false): void {
    const injector = Injector.create({
        providers: [
            { provide: transport, useValue: connection },
            { provide: nativeShell, useValue: () => isNative },
            { provide: networkState, useValue: () => network },
            { provide: httpService },
        ],
    });
    http = injector.get(httpService);
    http.OnOnline.subscribe(online => states.push(online));
}

/**
 * Turns a failure into a value such as `{ failed: 500 }`, so success and failure can be compared
 * in the same way.
 */
const outcome = (request: Observable<unknown>) =>
    firstValueFrom(request).catch((failure: { status: number }) => ({ failed: failure.status }));
const probes = () => asked.filter(({ url }) => url.endsWith('base/online.php')).length;
const json = (value: unknown, init?: ResponseInit) => new Response(JSON.stringify(value), init);
const dead = () => new Error('connection refused');

beforeEach(() => {
    // Comes before `start`, so that any timer of the new service is a fake one.
    vi.useFakeTimers();
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    asked.length = 0;
    states = [];
    network.next(true);
    probe = reply = () => json({ errorcode: 0 });
    start();
});
afterEach(() => {
    http.ngOnDestroy();
    vi.useRealTimers();
});

describe('a request', () => {
    it('sends JSON under the default headers, and a form under its own', async () => {
        expect(await outcome(http.post('/a', [1]))).toEqual({ errorcode: 0 });
        expect(asked[0].init).toMatchObject({
            method: 'POST',
            body: '[1]',
            credentials: 'include',
            headers: { Accept: 'text/html', 'Content-Type': 'application/x-www-form-urlencoded' },
        });
        await outcome(http.post('/a', new FormData(), null, null, httpService.serializer.multipart));
        // The headers must be left out, because the browser writes the content type of a form
        // itself, with the boundary between its parts.
        expect(asked[1].init.headers).toBeUndefined();
        await outcome(http.post('/a', '<p>€</p>', null, null, 'utf8'));
        expect(asked[2].init.body).toBe('<p>€</p>');
        await outcome(http.get('/maps', false));
        expect(asked[3].init.credentials).toBe('same-origin');
    });

    // A page in place of JSON keeps its status of 200 but is still a failure, whereas an empty
    // body is a success with null.
    it.each([
        ['a refusal', () => json({}, { status: 500 }), { failed: 500 }],
        ['no connection', dead, { failed: 0 }],
        ['a page in place of JSON', () => new Response('<html>'), { failed: 200 }],
        ['an empty answer', () => new Response(''), null],
    ])('meets %s', async (_, answer, expected) => {
        reply = answer;
        expect(await outcome(http.get('/a'))).toEqual(expected);
        // Each failure sets off one probe, even when the server did answer; a success sets off
        // none.
        expect(probes()).toBe(expected?.failed === undefined ? 0 : 1);
    });

    // The last limit adds the time to upload: 8,000,000 characters at 25 a millisecond take
    // 320,000 ms, plus the caller's 30,000.
    it.each([
        ['a minute by default', null, '', 60_000],
        ['as long as the caller says', 900_000, '', 900_000],
        ['longer when a slow line has much to carry', 30_000, 'x'.repeat(8_000_000), 350_000],
    ])('waits for a silent server %s', async (_, timeout, body, limit) => {
        reply = () => null;
        const end = vi.fn();
        void outcome(http.post('/a', body, null, null, 'text', timeout)).then(end);
        await vi.advanceTimersByTimeAsync(limit - 1);
        expect(end).not.toHaveBeenCalled();
        await vi.advanceTimersByTimeAsync(1);
        expect(end).toHaveBeenCalledWith({ failed: 0 });
        // Giving up must also abort the request, or it would go on in the background.
        expect(asked[0].init.signal?.aborted).toBe(true);
    });

    it('takes a long answer over a slow line, as long as something arrives', async () => {
        let line!: ReadableStreamDefaultController<Uint8Array>;
        reply = () => new Response(new ReadableStream({ start: controller => void (line = controller) }));
        // A function as response type gets the body as a stream, and only then does the service
        // hear of each piece.
        const read = async (body: ReadableStream<Uint8Array>) => (await new Response(body).text()).length;
        const ask = () => outcome(http.post('/a', [], null, read, null, 30_000));
        const arrive = async (pieces: number) => {
            for (let piece = 0; piece < pieces; piece++) {
                // Time moves before the piece is sent, so the request has reached `reply` by then
                // and `line` belongs to this answer.
                await vi.advanceTimersByTimeAsync(20_000);
                line.enqueue(new Uint8Array(10));
            }
        };
        const whole = ask();
        // Five pieces take 100 seconds, far beyond the limit of 30, but no gap is longer than 20.
        await arrive(5);
        line.close();
        expect(await whole).toBe(50);

        const broken = ask();
        await arrive(5);
        // The limit counts anew from the last piece, so 30 seconds of silence end an answer that
        // had begun well.
        await vi.advanceTimersByTimeAsync(30_000);
        expect(await broken).toEqual({ failed: 0 });
    });

    it('tells by HEAD whether a file of the type is there', async () => {
        const headers = { 'Content-Type': 'application/x-package' };
        reply = () => new Response(null, { headers });
        expect(await outcome(http.head('/a', headers))).toBe(true);
        reply = () => new Response(null, { headers: { 'Content-Type': 'text/html' } });
        // Another content type means that the file is not there: an answer of false, not a
        // failure, and so no probe. Only the 404 below sets one off.
        expect(await outcome(http.head('/a', headers))).toBe(false);
        reply = () => new Response(null, { status: 404 });
        expect(await outcome(http.head('/a', headers))).toEqual({ failed: 404 });
        expect(probes()).toBe(1);
    });
});

describe('the online state', () => {
    it('stays after one lost probe, ends after two, and comes back with the server', async () => {
        reply = probe = dead;
        await outcome(http.get('/a'));
        // The failed request sends the first probe at once, and the second follows after 250 ms.
        // Only when that is lost too does the state change.
        await vi.advanceTimersByTimeAsync(249);
        expect([probes(), http.IsOnline]).toEqual([1, true]);
        await vi.advanceTimersByTimeAsync(1);
        expect([probes(), http.IsOnline]).toEqual([2, false]);
        await vi.advanceTimersByTimeAsync(1000);
        // While offline the probes go out every 500 ms: two more in this second.
        expect(probes()).toBe(4);

        const before = asked.length;
        const offline = outcome(http.post('/a', []));
        await vi.advanceTimersByTimeAsync(0);
        expect(await offline).toEqual({ failed: 0 });
        // Offline, a request fails at once with status 0 and never reaches the transport.
        expect(asked.length).toBe(before);

        probe = () => json({});
        await vi.advanceTimersByTimeAsync(500);
        expect([http.IsOnline, states]).toEqual([true, [false, true]]);
        await vi.advanceTimersByTimeAsync(5000);
        // The fifth probe was the one that succeeded; once online, the loop stops.
        expect(probes()).toBe(5);
    });

    it('follows the network, and asks in one loop however often that comes and goes', async () => {
        probe = reply = dead;
        for (let times = 0; times < 5; times++) {
            network.next(false);
            // The loss of the network counts at once, without waiting for probes.
            expect(http.IsOnline).toBe(false);
            network.next(true);
            void outcome(http.get('/a'));
            await vi.advanceTimersByTimeAsync(600);
        }
        const before = probes();
        await vi.advanceTimersByTimeAsync(5000);
        // One loop asks at most 5000 / 500 = 10 times. If each return of the network had left a
        // loop behind, there would be several times as many.
        expect(probes() - before).toBeLessThanOrEqual(10);
    });
});

describe('on the phone', () => {
    beforeEach(() => start(true));

    it('hands the bytes over as they are, with limits in milliseconds', async () => {
        // The data is an object already, because the phone's client parses JSON by itself; the
        // service has to pass it on as it is.
        native.request.mockResolvedValue({ status: 200, data: { errorcode: 0 }, headers: {} });
        expect(await outcome(http.post('http://a/b?x=ñ', ['€']))).toEqual({ errorcode: 0 });
        expect(native.request).toHaveBeenCalledWith(
            expect.objectContaining({
                url: 'http://a/b?x=%C3%B1',
                data: Buffer.from('["€"]').toString('base64'),
                dataType: 'file',
                readTimeout: 60_000,
            }),
        );
    });

    it('takes 200 alone for success, and silence for a failure', async () => {
        native.request.mockResolvedValue({ status: 204, data: '', headers: {} });
        // Any status but 200 fails here, even 204, which the browser's way would accept.
        expect(await outcome(http.get('http://a/'))).toEqual({ failed: 204 });
        // Never settles, so the failure has to come from the service's own limit of a minute.
        native.request.mockReturnValue(new Promise(() => undefined));
        const silent = outcome(http.get('http://a/'));
        await vi.advanceTimersByTimeAsync(60_000);
        expect(await silent).toEqual({ failed: 0 });
    });

    it('leaves it to the client to give up a long answer', async () => {
        const answer = { status: 200, data: '[1]', headers: {} };
        // Answers after 100 seconds although the limit is 30. With a reader as response type the
        // service must not cut the request off, since no pieces are reported here. The reader
        // isn't called either: `[1]` is the parsed text, not its null.
        native.request.mockReturnValue(new Promise(resolve => setTimeout(resolve, 100_000, answer)));
        const long = outcome(http.post('http://a/', [], null, async () => null, null, 30_000));
        await vi.advanceTimersByTimeAsync(100_000);
        expect(await long).toEqual([1]);
    });

    // What is encoded stays, while a "%" without two hex digits after it becomes %25. Half of a
    // surrogate pair, on which `encodeURIComponent` would throw, is replaced by U+FFFD first.
    it.each([
        ['/d.php?url=http%3A%2F%2Fa%2Fb', '/d.php?url=http%3A%2F%2Fa%2Fb'],
        ['/a?name=50% de "té"', '/a?name=50%25%20de%20%22t%C3%A9%22'],
        ['/a?x=😀\ud800', '/a?x=%F0%9F%98%80%EF%BF%BD'],
    ])('encodes %s once', (url, encoded) => expect(nativeAddress(url)).toBe(encoded));
});
