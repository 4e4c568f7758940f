import type { DataFolder } from './folder';
import type { Printers } from './printing/printers';
import type { Settings } from './settings';

export interface Mail {
    readonly to: string;
    readonly subject: string;
    readonly text: string;
    readonly link: string | null;
    readonly date: string;
}

/** Where this server stands in the world: its addresses, its settings, its data folder. */
export class Site {
    /** The address of the application, with a slash at its end. */
    url = '';
    /** What prints, where the settings name a print server. */
    printers: Printers | null = null;
    /** Told of each new mail. */
    onMail = (): void => undefined;

    constructor(
        readonly settings: Settings,
        readonly folder: DataFolder,
    ) {}

    /** The root of all requests, with a slash at its end. */
    get root(): string {
        return `${this.url}zbo-server/`;
    }

    /** A page of the application with parameters. */
    page(path: string, parameters: Readonly<Record<string, string | null | undefined>> = {}): string {
        const set = Object.entries(parameters).filter((entry): entry is [string, string] => entry[1] != null);
        const query = new URLSearchParams(set).toString();
        return this.url + path + (query ? `?${query}` : '');
    }

    /** Leaves an e-mail in the outbox, where the postman finds it, or a person. */
    mail(to: string, subject: string, text: string, link: string | null): void {
        const mail: Mail = { to, subject, text, link, date: new Date().toISOString() };
        this.folder.add('outbox', 'json', JSON.stringify(mail, null, 4));
        this.onMail();
    }
}
