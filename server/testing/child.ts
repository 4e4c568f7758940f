import { build } from 'esbuild';
import { spawn, type ChildProcess } from 'node:child_process';
import { tmpdir } from 'node:os';
import { resolve } from 'node:path';
import { Device, PASSWORD } from './serve';

export interface Child {
    readonly process: ChildProcess;
    readonly url: string;
    device(name: string): Device;
    /** Ends it as a person would, and answers its exit code. */
    stop(): Promise<number | null>;
}

type Start = (dataDir: string, settings?: Readonly<Record<string, string>>) => Promise<Child>;

/** Builds the server as it is shipped, or around it what a test adds. The result starts it in a process of its own. */
export async function childServer(program = 'server/main.ts'): Promise<Start> {
    const outfile = resolve(`dist/tools/server-${process.pid}.js`);
    const form = { bundle: true, platform: 'node', format: 'esm', packages: 'external', logLevel: 'error' } as const;
    await build({ ...form, entryPoints: [program], outfile });
    return (dataDir, settings = {}) => start(outfile, dataDir, settings);
}

async function start(program: string, dataDir: string, settings: Readonly<Record<string, string>>): Promise<Child> {
    const env = { ...process.env, PORT: '0', DATA_DIR: dataDir, DEMO_PASSWORD: PASSWORD, ...settings };
    // Started from elsewhere, as services are.
    const cwd = tmpdir();
    const child = spawn(process.execPath, [program], { cwd, env, stdio: ['ignore', 'pipe', 'inherit'] });
    for await (const text of child.stdout.iterator({ destroyOnReturn: false })) {
        const [, url] = /open at (\S+)/.exec(String(text)) ?? [];
        if (!url) continue;
        return {
            process: child,
            url,
            device: name => new Device(() => `${url}zbo-server/`, name),
            async stop() {
                const ended = new Promise<number | null>(done => child.once('exit', done));
                child.kill('SIGTERM');
                return ended;
            },
        };
    }
    throw new Error('the server did not start');
}
