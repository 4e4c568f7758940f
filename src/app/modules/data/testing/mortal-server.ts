import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { AppConstants } from '../../../app-constants';
import type { Transport } from '../../common/transport';
import { type Child, childServer } from '../../../../../server/testing/child';
import { Device, serve } from '../../../../../server/testing/serve';

let program: ReturnType<typeof childServer> | null = null;

/** A server in a process of its own that dies and comes back at its address: nobody who waits for its answer gets one. */
export class MortalServer {
    private _child!: Child;
    private _port = '0';

    private constructor(readonly dataDir: string) {}

    static async Start(): Promise<MortalServer> {
        const prepared = await serve();
        await prepared.stop();
        const server = new MortalServer(prepared.dataDir);
        await server._start();
        return server;
    }

    get url(): string {
        return this._child.url;
    }

    readonly Transport: Transport = (input, init) =>
        fetch(String(input).replace(AppConstants.baseURL, `${this.url}zbo-server/`), init);

    device(name: string): Device {
        return this._child.device(name);
    }

    async Kill(): Promise<void> {
        await this._end();
        await this._start();
    }

    async Close(): Promise<void> {
        await this._end();
        // Who looks for the cause of a failure reads the database.
        if (process.env['SOAK_KEEP']) return;
        await rm(this.dataDir, { recursive: true, force: true });
    }

    private async _start(): Promise<void> {
        const start = await (program ??= childServer());
        this._child = await start(this.dataDir, { PORT: this._port, TEST_PAYMENTS: '1' });
        this._port = new URL(this.url).port;
    }

    private async _end(): Promise<void> {
        const ended = once(this._child.process, 'exit');
        this._child.process.kill('SIGKILL');
        await ended;
    }
}
