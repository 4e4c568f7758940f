import { existsSync, readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Follower } from '../../server/testing/venue';

const SIGNS: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };

const unescaped = (text: string) => text.replace(/&(amp|lt|gt|quot|#39);/g, (_, name: string) => SIGNS[name]);

/** The markup of the pages that have come out of a printer of the demo bar, the oldest first. */
export function printedPages(dataDir: string, { target }: Follower, printer: string): string[] {
    const folder = join(dataDir, 'spool', `${target.place}-${printer}`);
    if (!existsSync(folder)) return [];
    const pages = readdirSync(folder).sort();
    return pages.map(name => {
        const sheet = readFileSync(join(folder, name), 'utf8');
        return unescaped(/srcdoc="([^"]*)"/.exec(sheet)![1]);
    });
}
