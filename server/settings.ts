import { resolve } from 'node:path';
import { fromHome } from './home';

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
    /** Fills an empty data folder with the demo venue, not only with its two accounts. */
    demoVenue?: boolean;
    /**
     * Lets guests pay online without money, on a page that stands in for PayPal: in all venues, or in none. Unless it is
     * set, only the demo has it.
     */
    testPayments?: boolean | null;
    /** E-mail addresses of the accounts that may run the server's maintenance. */
    administrators?: readonly string[];
    /** Further origins whose pages may ask this server, such as an application served from elsewhere. */
    origins?: readonly string[];
}

export const DEMO_OWNER = 'owner@zentabo.example';

const list = (text: string): string[] => text.split(/[\s,]+/).filter(Boolean);

export function settingsFrom(env: NodeJS.ProcessEnv): Settings {
    const publicUrl = env.PUBLIC_URL ? env.PUBLIC_URL.replace(/\/*$/, '/') : null;
    return {
        port: Number(env.PORT ?? 8080),
        host: env.HOST ?? '127.0.0.1',
        dataDir: resolve(env.DATA_DIR ?? 'data'),
        appDir: fromHome('dist/app'),
        publicUrl,
        demoPassword: env.DEMO_PASSWORD ?? null,
        demoVenue: true,
        testPayments: env.TEST_PAYMENTS ? env.TEST_PAYMENTS === '1' : null,
        administrators: list(env.ADMINISTRATORS ?? DEMO_OWNER),
        origins: list(env.ORIGINS ?? ''),
    };
}
