import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { passwordCode } from '../accounts/passwords';
import { startServer, type Server } from '../server';
import type { Settings } from '../settings';

export const PASSWORD = 'test-password';

export interface Answer {
    errorcode: number;
    // Each request has fields of its own.
    [field: string]: any; // eslint-disable-line @typescript-eslint/no-explicit-any
}

/** A real server on a free port with a folder of its own. `await using` ends it with the test that needs it alone. */
export async function serve(settings: Partial<Settings> = {}) {
    const dataDir = settings.dataDir ?? (await mkdtemp(join(tmpdir(), 'zentabo-')));
    const base = { port: 0, host: '127.0.0.1', dataDir, appDir: null, publicUrl: null, demoPassword: PASSWORD };
    let server: Server = await startServer({ ...base, ...settings });
    const close = async () => {
        await server.close();
        await rm(dataDir, { recursive: true, force: true });
    };
    return {
        dataDir,
        get url() {
            return server.url;
        },
        device(name = 'BROWSER1') {
            return new Device(() => `${server.url}zbo-server/`, name);
        },
        /** Stops the server and starts it again on the same folder, at another port. */
        async restart() {
            await server.close();
            server = await startServer({ ...base, ...settings, dataDir });
        },
        /** Ends the server. What comes back starts it again at the same address. */
        async stop() {
            const port = Number(new URL(server.url).port);
            await server.close();
            return async () => {
                server = await startServer({ ...base, ...settings, dataDir, port });
            };
        },
        close,
        [Symbol.asyncDispose]: close,
    };
}

/** Asks as an application does: every request names the device, the session and the language. */
export class Device {
    session: string | null = null;

    constructor(
        private readonly _root: () => string,
        readonly name: string,
    ) {}

    async ask(path: string, query: Record<string, string | number | null> = {}, body?: unknown): Promise<Answer> {
        const response = await this.fetch(path, query, body);
        return (await response.json()) as Answer;
    }

    fetch(path: string, query: Record<string, string | number | null> = {}, body?: unknown): Promise<Response> {
        const common = { device: this.name, session: this.session, lang: 'ES' };
        const parameters = [...Object.entries(common), ...Object.entries(query)];
        const address = parameters.map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`).join('&');
        const init =
            body === undefined ? {} : { method: 'POST', body: typeof body === 'string' ? body : JSON.stringify(body) };
        return fetch(`${this._root()}${path}?${address}`, init);
    }

    async login(username = 'owner@zentabo.example', password = PASSWORD): Promise<Answer> {
        const answer = await this.ask('login/login.php', {}, { username, password: passwordCode(password) });
        this.session = answer.session ?? null;
        return answer;
    }
}

export type TestServer = Awaited<ReturnType<typeof serve>>;
