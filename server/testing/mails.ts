import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';

export interface Mail {
    to: string;
    subject: string;
    text: string;
    link: string;
    date: string;
}

/** The last mail to an address. It is written after the answer, so it may take a moment. */
export async function mailTo(dataDir: string, address: string, count = 1): Promise<Mail> {
    const folder = join(dataDir, 'outbox');
    for (let tries = 0; tries < 100; tries++) {
        const texts = await Promise.all((await readdir(folder)).map(name => readFile(join(folder, name), 'utf8')));
        const mails = texts.filter(Boolean).map(text => JSON.parse(text) as Mail);
        const found = mails.filter(({ to }) => to === address).sort((a, b) => a.date.localeCompare(b.date));
        if (found.length >= count) return found.at(-1)!;
        await new Promise(resolve => setTimeout(resolve, 20));
    }
    throw new Error(`no mail to ${address}`);
}
