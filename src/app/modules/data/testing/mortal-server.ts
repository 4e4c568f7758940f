import { once } from 'node:events';
import { createServer } from 'node:net';
import { rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { AppConstants } from '../../../app-constants';
import type { Transport } from '../../common/transport';
import { type Child, childServer } from '../../../../../server/testing/child';
import { Device, serve } from '../../../../../server/testing/serve';

let program: ReturnType<typeof childServer> | null = null;

/** How likely it is to die after it has written something. */
const DYING = { DYING: '0.01' };

/** One that no connection is given by chance while the server is away: it comes back there. */
async function lastingPort(): Promise<string> {
    for (;;) {
        const port = 12_000 + Math.floor(Math.random() * 18_000);
        const probe = createServer();
        const isFree = await new Promise<boolean>(resolve => {
            probe.once('error', () => resolve(false)).listen(port, '127.0.0.1', () => resolve(true));
        });
        if (!isFree) continue;
        await new Promise(resolve => probe.close(resolve));
        return String(port);
    }
}

/** A server in a process of its own that dies and comes back at its address: nobody who waits for its answer gets one. */
export class MortalServer {
    private _child: Child | null = null;
    private _lives = 0;
    private _isDying = false;
    private _isClosed = false;
    private readonly _ended: Promise<void>;

    private constructor(
        readonly dataDir: string,
        private readonly _port: string,
    ) {
        this._ended = this._live();
    }

    static async Start(): Promise<MortalServer> {
        const prepared = await serve();
        await prepared.stop();
        const server = new MortalServer(prepared.dataDir, await lastingPort());
        console.log(`[EVENING] ${prepared.dataDir}`);
        await server._next(0);
        return server;
    }

    get url(): string {
        return `http://127.0.0.1:${this._port}/`;
    }

    readonly Transport: Transport = (input, init) =>
        fetch(String(input).replace(AppConstants.baseURL, `${this.url}zbo-server/`), init);

    device(name: string): Device {
        return new Device(() => `${this.url}zbo-server/`, name);
    }

    /** From then on it may also die by itself, between any two writes, or no more. */
    async Kill(isDying: boolean): Promise<void> {
        this._isDying = isDying;
        const lives = this._lives;
        this._child?.process.kill('SIGKILL');
        await this._next(lives);
    }

    async Close(): Promise<void> {
        this._isClosed = true;
        this._child?.process.kill('SIGKILL');
        await this._ended;
        // Who looks for the cause of a failure reads the database.
        if (process.env['SOAK_KEEP']) return;
        await rm(this.dataDir, { recursive: true, force: true });
    }

    private async _next(lives: number): Promise<void> {
        while (this._lives === lives) await wait(10);
    }

    private async _live(): Promise<void> {
        const start = await (program ??= childServer('server/testing/dying-main.ts'));
        while (!this._isClosed) {
            const settings = { PORT: this._port, TEST_PAYMENTS: '1', ...(this._isDying && DYING) };
            // It may die before it is open.
            const child = await start(this.dataDir, settings).catch(() => null);
            if (!child) continue;
            const ended = once(child.process, 'exit');
            this._child = child;
            this._lives++;
            if (this._isClosed) child.process.kill('SIGKILL');
            const { exitCode, signalCode } = child.process;
            if (exitCode === null && signalCode === null) await ended;
        }
    }
}
