import { existsSync, mkdirSync, readdirSync, readFileSync, unlinkSync } from 'node:fs';
import type { DataFolder } from '../folder';
import { DrawingBrowser } from './drawing-browser';
import { PrintRefusal, PrintServer } from './ipp';
import { paperOf, sealed, withPictures } from './sealed-page';
import { textPdf } from './text-pdf';

const RETRY_MS = 5000;
/** A slip that comes out after that only confuses the kitchen. */
const OLDEST_MS = 8 * 3600_000;
/** No slip takes longer, also when some come at once. */
const LONGEST_PAGE_S = 20;
/** Opens the drawer that hangs on a receipt printer. */
const DRAWER = Buffer.of(0x1b, 0x70, 0, 25, 250);

/** What became of a page: handed to the printer's queue, waiting for the print server, or for a printer of that name. */
export type Printed = 'printed' | 'unreachable' | 'unknown';

/** An order slip on its way to the kitchen, as it lies in the tray until the print server has it. */
interface Job {
    readonly queue: string;
    readonly page: string;
}

/**
 * Hands pages to the queues of a print server. Order slips that it doesn't take are kept, and tried again in their order
 * until they are too old.
 */
export class Printers {
    private readonly _server: PrintServer;
    private readonly _browser = new DrawingBrowser();
    private readonly _trays = new Map<string, Promise<Printed>>();
    private readonly _timer: NodeJS.Timeout;
    private _fault = '';

    constructor(
        private readonly _folder: DataFolder,
        address: string,
    ) {
        this._server = new PrintServer(address);
        this._timer = setInterval(() => this._retry(), RETRY_MS);
        this._browser.warm().catch(error => this._tell(error));
        this._retry();
    }

    /** Takes charge of an order slip. */
    add(tray: string, name: string, job: Job): void {
        this._folder.write('spool', [tray, `${name}.job`], JSON.stringify(job));
        void this.empty(tray);
    }

    /** Prints a page now or never. */
    print(queue: string, page: string, copies = 1): Promise<Printed> {
        return this._hand(() => this._print(queue, page, copies));
    }

    /** Prints the slips that wait in a tray. */
    empty(tray: string): Promise<Printed> {
        const before = this._trays.get(tray) ?? Promise.resolve('printed');
        const result = before.then(() => this._empty(tray)).catch(error => (this._tell(error), 'unreachable' as const));
        this._trays.set(tray, result);
        void result.then(() => this._trays.get(tray) === result && this._trays.delete(tray));
        return result;
    }

    /** A printer has been replaced: what still waits for the old one comes out of the new one. */
    move(from: string, to: string, queue: string): Promise<Printed> {
        const before = this._trays.get(from) ?? Promise.resolve();
        return before.then(() => {
            const path = (...names: string[]) => this._folder.path('spool', ...names);
            mkdirSync(path(to), { recursive: true, mode: 0o700 });
            const contentOf = (name: string) => name.split('-')[1];
            // Its device may have sent it there by itself.
            const known = new Set(readdirSync(path(to)).map(contentOf));
            for (const name of this._jobs(from)) {
                if (!known.has(contentOf(name))) {
                    const job = JSON.parse(readFileSync(path(from, name), 'utf8')) as Job;
                    // With its page, by which a slip is known that comes again.
                    const page = name.replace(/job$/, 'html');
                    this._folder.write('spool', [to, page], readFileSync(path(from, page)));
                    this._folder.write('spool', [to, name], JSON.stringify({ ...job, queue }));
                }
                unlinkSync(path(from, name));
            }
            return this.empty(to);
        });
    }

    openDrawer(queue: string): Promise<Printed> {
        const pulse = { title: 'Zentabo', content: DRAWER, type: 'application/vnd.cups-raw' } as const;
        return this._hand(() => this._server.print(queue, pulse));
    }

    /** Those names for which the print server has no queue; null when it doesn't answer. */
    async unknown(queues: readonly string[]): Promise<string[] | null> {
        // Asked for any name at least, so that it is known whether it answers.
        const known = await Promise.all([...queues, 'any'].map(queue => this._server.knows(queue))).catch(() => null);
        return known && queues.filter((_, index) => !known[index]);
    }

    /** Whether a printer leaves its pages lying: without paper, open, or switched off. Its print server says when it's away. */
    isStuck(queue: string): Promise<boolean> {
        return this._server.delay(queue).then(
            seconds => seconds > LONGEST_PAGE_S,
            () => false,
        );
    }

    async close(): Promise<void> {
        clearInterval(this._timer);
        await Promise.all(this._trays.values());
        await this._browser.close();
    }

    private _retry(): void {
        const spool = this._folder.path('spool');
        // Somebody may have tidied up.
        if (!existsSync(spool)) return;
        for (const entry of readdirSync(spool, { withFileTypes: true })) {
            const rests = entry.isDirectory() && !this._trays.has(entry.name);
            if (rests && this._jobs(entry.name).length > 0) void this.empty(entry.name);
        }
    }

    private _jobs(tray: string): string[] {
        const path = this._folder.path('spool', tray);
        // A printer that has never printed has none.
        if (!existsSync(path)) return [];
        return readdirSync(path)
            .filter(name => name.endsWith('.job'))
            .sort();
    }

    private async _empty(tray: string): Promise<Printed> {
        for (const name of this._jobs(tray)) {
            const path = this._folder.path('spool', tray, name);
            if (Date.now() - Number(name.split('-')[0]) < OLDEST_MS) {
                const { queue, page } = JSON.parse(readFileSync(path, 'utf8')) as Job;
                const result = await this.print(queue, page);
                if (result !== 'printed') return result;
            }
            unlinkSync(path);
        }
        return 'printed';
    }

    private async _print(queue: string, page: string, copies: number): Promise<void> {
        const paper = paperOf(page);
        const content = await this._browser.draw(sealed(withPictures(page, this._folder), []), paper).catch(error => {
            // Plain letters are better than an order that nobody cooks.
            this._tell(error);
            return textPdf(page, paper.width, paper.height);
        });
        await this._server.print(queue, { title: 'Zentabo', content, type: 'application/pdf', copies, paper });
    }

    private async _hand(work: () => Promise<void>): Promise<Printed> {
        try {
            await work();
            return 'printed';
        } catch (error) {
            this._tell(error);
            return error instanceof PrintRefusal && error.isUnknownQueue ? 'unknown' : 'unreachable';
        }
    }

    /** Once, not with each try. */
    private _tell(error: unknown): void {
        const fault = (error as Error).message;
        if (fault !== this._fault) console.error(`[PRINT] ${fault}`);
        this._fault = fault;
    }
}
