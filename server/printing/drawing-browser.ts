/*
 * Keeps one headless browser open and has it print HTML pages to PDF, over a pipe that carries
 * DevTools messages. Calls to draw queue up behind one another, since they share one tab and one
 * page file. The browser starts on first need or through warm, and is replaced after a failure,
 * after its own end or after a set number of pages. Whoever is done with it has to call close,
 * which ends the process and removes its folder.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { pathToFileURL } from 'node:url';
import { findChromium, guard, SEALED_OFF } from './chromium';

const LONGEST_MS = 20_000;
/** A browser grows with what it draws. */
const MOST_PAGES = 500;
const INCH = 25.4;

type Answer = Readonly<Record<string, string>>;

interface Running {
    readonly process: ChildProcess;
    readonly folder: string;
    readonly session: string;
    ask(method: string, parameters?: object, session?: string): Promise<Answer>;
    /** The next event of this name. */
    event(name: string): Promise<void>;
    pages: number;
}

/** One browser that stays open and draws page after page: to start it takes longer than everything else about a slip. */
export class DrawingBrowser {
    /**
     * A promise rather than the browser itself, so that warm and a first page arriving together
     * share one start.
     */
    private _running: Promise<Running> | null = null;
    private _last: Promise<unknown> = Promise.resolve();

    /** The page as a PDF on paper of this size in millimetres. */
    draw(html: string, paper: { readonly width: number; readonly height: number }): Promise<Buffer> {
        const drawn = this._last.then(() => this._draw(html, paper));
        // The queue goes on after a failed page, while the caller still gets the error through
        // drawn.
        this._last = drawn.catch(() => null);
        return drawn;
    }

    /** Starts the browser ahead of the first page. */
    async warm(): Promise<void> {
        await (this._running ??= start());
    }

    async close(): Promise<void> {
        // A start that failed has nothing to end, but its rejected promise must go, or later pages
        // would fail with it too.
        const running = await this._running?.catch(() => null);
        this._running = null;
        if (running) await end(running);
    }

    /** The browser, or another one where the system has ended it: a machine that is short of memory takes it first. */
    private async _ready(): Promise<Running> {
        const { process } = await (this._running ??= start());
        if (process.exitCode !== null || process.signalCode !== null) await this.close();
        return (this._running ??= start());
    }

    private async _draw(html: string, paper: { readonly width: number; readonly height: number }): Promise<Buffer> {
        let timer: NodeJS.Timeout | undefined;
        let letGo: (() => void) | undefined;
        // One limit for starting and drawing together. Time spent in the queue doesn't count, as
        // the timer starts with the page's turn.
        const late = new Promise<never>((_, reject) => {
            timer = setTimeout(() => reject(new Error('the browser took too long to draw a page')), LONGEST_MS);
        });
        try {
            const running = await Promise.race([this._ready(), late]);
            // Watches memory alone, as late sees to the time. A browser killed here makes the open
            // requests fail through its exit.
            letGo = guard(running.process);
            const pdf = await Promise.race([drawIn(running, html, paper), late]);
            if (++running.pages >= MOST_PAGES) await this.close();
            return pdf;
        } catch (error) {
            // The next page gets a new one.
            await this.close();
            throw error;
        } finally {
            clearTimeout(timer);
            letGo?.();
        }
    }
}

async function drawIn(running: Running, html: string, paper: { width: number; height: number }): Promise<Buffer> {
    const file = join(running.folder, 'page.html');
    writeFileSync(file, html, { mode: 0o600 });
    // Listens before navigating, because the page may have loaded by the time the answer arrives.
    const loaded = running.event('Page.loadEventFired');
    await running.ask('Page.navigate', { url: pathToFileURL(file).href }, running.session);
    await loaded;
    // The browser expects inches: paper 80 mm wide becomes about 3.15.
    const size = { paperWidth: paper.width / INCH, paperHeight: paper.height / INCH };
    const margins = { marginTop: 0, marginRight: 0, marginBottom: 0, marginLeft: 0 };
    const print = { ...size, ...margins, printBackground: true };
    const { data } = await running.ask('Page.printToPDF', print, running.session);
    return Buffer.from(data, 'base64');
}

async function start(): Promise<Running> {
    const browser = findChromium();
    if (!browser) throw new Error('this machine has no browser that could draw a page');
    const folder = mkdtempSync(join(tmpdir(), 'zentabo-print-'));
    const parameters = [...SEALED_OFF, `--user-data-dir=${join(folder, 'profile')}`, '--remote-debugging-pipe'];
    // With a debugging pipe the browser reads requests from descriptor 3 and writes its answers to
    // descriptor 4.
    const child = spawn(browser, parameters, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
    // One that never answers would hold up all pages.
    const letGo = guard(child, LONGEST_MS);
    try {
        // The await keeps the catch and the watch in force until the browser has answered.
        return await open(child, folder);
    } catch (error) {
        await end({ process: child, folder });
        throw error;
    } finally {
        letGo();
    }
}

async function end({ process, folder }: Pick<Running, 'process' | 'folder'>): Promise<void> {
    const ended = new Promise(done => process.once('exit', done));
    // For a process already ended by a signal exitCode is null too, but then kill returns false
    // and nobody waits for an exit that has passed.
    if (process.exitCode === null && process.kill('SIGKILL')) await ended;
    // Its helpers write for a moment longer. The synchronous way doesn't look again for what they have written.
    await rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
}

async function open(child: ChildProcess, folder: string): Promise<Running> {
    const [input, output] = [child.stdio[3] as Writable, child.stdio[4] as Readable];
    const waiting = new Map<number, { resolve(answer: Answer): void; reject(error: Error): void }>();
    // One listener for each name: a newer one replaces the older.
    const events = new Map<string, () => void>();
    // Rejects all open requests, which would otherwise wait for answers that can't come any more.
    const fail = (error: Error): void => {
        for (const { reject } of waiting.values()) reject(error);
        waiting.clear();
    };
    child.once('error', fail);
    child.once('exit', () => fail(new Error('the browser that draws pages has ended')));
    // Without a listener, an error from writing to a browser that has gone would end the server.
    input.on('error', fail);
    let rest = '';
    output.setEncoding('utf8').on('data', (text: string) => {
        const messages = (rest + text).split('\0');
        // A chunk may stop in the middle of a message, so the piece after the last zero byte waits
        // for the next one. "a\0b" and then "c\0" give "a" and "bc".
        rest = messages.pop()!;
        for (const message of messages) {
            const { id, method, result, error } = JSON.parse(message);
            // Events carry a method and answers an id, so for either kind the other lookup finds
            // nothing.
            events.get(method)?.();
            if (error) waiting.get(id)?.reject(new Error(error.message));
            else waiting.get(id)?.resolve(result);
            waiting.delete(id);
        }
    });
    let asked = 0;
    const ask = (method: string, params: object = {}, sessionId?: string): Promise<Answer> =>
        new Promise((resolve, reject) => {
            const id = ++asked;
            waiting.set(id, { resolve, reject });
            input.write(JSON.stringify({ id, method, params, sessionId }) + '\0');
        });
    const event = (name: string): Promise<void> => new Promise(resolve => events.set(name, resolve));
    const { targetId } = await ask('Target.createTarget', { url: 'about:blank' });
    const { sessionId: session } = await ask('Target.attachToTarget', { targetId, flatten: true });
    // Page events, such as the load that drawIn waits for, are sent only once this is on.
    await ask('Page.enable', {}, session);
    return { process: child, folder, session, ask, event, pages: 0 };
}
