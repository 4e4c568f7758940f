import { resolve } from 'node:path';

export interface Settings {
    port: number;
    host: string;
    dataDir: string;
    /** The folder with the built application, or none to serve only the requests. */
    appDir: string | null;
    /** The address under which people reach this server; made from host and port when it is not set. */
    publicUrl: string | null;
    /** The password of the demo accounts; made at random when it is not set. */
    demoPassword: string | null;
}

export function settingsFrom(env: NodeJS.ProcessEnv): Settings {
    return {
        port: Number(env.PORT ?? 8080),
        host: env.HOST ?? '127.0.0.1',
        dataDir: resolve(env.DATA_DIR ?? 'data'),
        appDir: resolve('dist/app'),
        publicUrl: env.PUBLIC_URL ?? null,
        demoPassword: env.DEMO_PASSWORD ?? null,
    };
}
