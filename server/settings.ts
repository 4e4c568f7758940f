import { resolve } from 'node:path';
import { fromHome } from './home';
import { StartFault } from './start-fault';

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
    /** Fills an empty data folder with the demo venue, or only with its two accounts; null leaves it empty. */
    demoVenue?: boolean | null;
    /**
     * Lets guests pay online without money, on a page that stands in for PayPal: in all venues, or in none. Unless it is
     * set, only the demo has it.
     */
    testPayments?: boolean | null;
    /** E-mail addresses of the accounts that may run the server's maintenance. */
    administrators?: readonly string[];
    /** Further origins whose pages may ask this server, such as an application served from elsewhere. */
    origins?: readonly string[];
    /** Where mails go out, as an address with its login, and from whom they are. Without it they stay in the outbox. */
    mailServer?: string | null;
    mailFrom?: string | null;
    /** The host of a print server whose queues are the venues' printers. Without it pages stay in the spool. */
    printServer?: string | null;
    /** How many nightly copies of the database are kept; none are made when it is 0. */
    backups?: number;
}

export const DEMO_OWNER = 'owner@zentabo.example';

const list = (text: string): string[] => text.split(/[\s,]+/).filter(Boolean);

function switchFrom(name: 'DEMO' | 'TEST_PAYMENTS', text: string | undefined): boolean | null {
    if (!text) return null;
    if (text === '1' || text === '0') return text === '1';
    throw new StartFault(`${name}=${text} is neither on nor off. Write ${name}=1 or ${name}=0.`);
}

function portFrom(text: string): number {
    const port = /^\d{1,5}$/.test(text) ? Number(text) : NaN;
    if (!(port <= 65535)) throw new StartFault(`PORT=${text} is no port. Set a number, such as PORT=8080.`);
    return port;
}

function addressFrom(text: string): string {
    const isAddress = URL.canParse(text) && /^https?:$/.test(new URL(text).protocol);
    if (isAddress) return text.replace(/\/*$/, '/');
    throw new StartFault(`PUBLIC_URL=${text} is no web address. Write it whole, such as https://bar.example.com`);
}

function originFrom(text: string): string {
    const [origin] = /^[a-z][\w+.-]*:\/\/[^/]+(?=\/*$)/i.exec(text) ?? [];
    if (origin) return origin;
    throw new StartFault(`${text} in ORIGINS is no web address. Write it whole, such as https://shop.example.com`);
}

/** What a mail server's address says is never shown: its password stands in it. */
function mailFrom({ SMTP_URL, MAIL_FROM }: NodeJS.ProcessEnv): Pick<Settings, 'mailServer' | 'mailFrom'> {
    if (!SMTP_URL) return { mailServer: null, mailFrom: null };
    // A slash in the password ends the name of the server within it, and the log would show that.
    const isAddress = URL.canParse(SMTP_URL) && /^smtps?:\/\/([^/?#]*@)?[^/?#@]+([/?#][^@]*)?$/i.test(SMTP_URL);
    if (!isAddress) {
        throw new StartFault(
            'SMTP_URL is no mail server. Write smtps://USER:PASSWORD@mail.example.com, and in the password %40 for @, %2F for /.',
        );
    }
    if (!MAIL_FROM?.includes('@')) throw new StartFault('Set MAIL_FROM to the address that sends the mails.');
    return { mailServer: SMTP_URL, mailFrom: MAIL_FROM };
}

function printServerFrom(text: string | undefined): string | null {
    if (!text) return null;
    if (/^[\w.-]+(:\d{1,5})?$|^\[[\da-f:]+\](:\d{1,5})?$/i.test(text)) return text;
    throw new StartFault(`PRINT_SERVER=${text} is no print server. Write its name alone, such as localhost.`);
}

function backupsFrom(text: string): number {
    if (/^\d{1,4}$/.test(text)) return Number(text);
    throw new StartFault(`BACKUPS=${text} is no number. Write how many nightly backups to keep, or 0 for none.`);
}

export function settingsFrom(env: NodeJS.ProcessEnv): Settings {
    const demoVenue = switchFrom('DEMO', env.DEMO) ?? true;
    return {
        port: portFrom(env.PORT || '8080'),
        host: env.HOST || '127.0.0.1',
        dataDir: resolve(env.DATA_DIR || 'data'),
        appDir: fromHome('dist/app'),
        publicUrl: env.PUBLIC_URL ? addressFrom(env.PUBLIC_URL) : null,
        demoPassword: env.DEMO_PASSWORD ?? null,
        demoVenue: demoVenue || null,
        testPayments: switchFrom('TEST_PAYMENTS', env.TEST_PAYMENTS),
        administrators: list(env.ADMINISTRATORS ?? (demoVenue ? DEMO_OWNER : '')),
        origins: list(env.ORIGINS ?? '').map(originFrom),
        ...mailFrom(env),
        printServer: printServerFrom(env.PRINT_SERVER),
        backups: backupsFrom(env.BACKUPS || '7'),
    };
}
