import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { Site } from '../site';
import { sealed, withPictures } from './sealed-page';

const REPEATED_MS = 10_000;
/** Such a slip comes again only when the answer to it was lost. */
const NAMED_SLIP = /<div class="slip" id="([^"]+)"/;
/** So many that nobody pushes the slips of an evening out. */
const MOST_PAGES = 5000;
const MOST_COPIES = 10;

const digest = (text: string | Uint8Array): string => createHash('sha256').update(text).digest('hex').slice(0, 12);

/** The folder of a printer, by its venue and its name. */
export const trayOf = (printer: string): string => printer.replace(/[^\w-]/g, '_').slice(0, 60) || '_';

export const isSlip = (page: string): boolean => NAMED_SLIP.test(page);

/**
 * Keeps a printed page as a file that a person can open, in a folder for each printer. Several devices may print the slip
 * of one order: the same page from another device is dropped for a while. Answers how long the kept pages are together.
 */
export function spoolPage(
    { folder, printers }: Site,
    printer: string,
    device: string,
    page: string,
    parameters: Readonly<Record<string, string | undefined>>,
    wanted = 1,
): number {
    const tray = trayOf(printer);
    const path = folder.path('spool', tray);
    mkdirSync(path, { recursive: true, mode: 0o700 });
    const copies = Math.min(Math.max(wanted || 1, 1), MOST_COPIES);
    // Its order may have got a number meanwhile.
    const slip = NAMED_SLIP.exec(page)?.[1];
    const [content, source] = [digest(slip ?? page), digest(device)];
    const now = Date.now();
    const kept = readdirSync(path)
        .filter(name => name.endsWith('.html'))
        .sort();
    const isRepeated = kept.some(name => {
        const [time, its, from] = name.slice(0, -5).split('-');
        return its === content && (slip || (from !== source && now - Number(time) < REPEATED_MS));
    });
    if (isRepeated) return 0;
    const note = Object.entries(parameters).map(([name, value]) => `${name}: ${value ?? ''}`);
    const sheet = sealed(withPictures(page, folder), note);
    for (let copy = 1; copy <= copies; copy++) {
        const name = `${now}-${content}-${source}-${copy}`;
        folder.write('spool', [tray, `${name}.html`], sheet);
        if (slip) printers?.add(tray, name, { queue: parameters.printer!, page });
    }
    for (const old of kept.slice(0, Math.max(0, kept.length + copies - MOST_PAGES))) unlinkSync(join(path, old));
    return copies * sheet.length;
}
