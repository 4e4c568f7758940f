import { insist } from './insist';
import { timeLimit } from './time-limit';

const MISSING = 404;
/** A dead line never answers, and a slow one late: each try may take twice as long as the last one. */
const FIRST_LIMIT_MS = 4_000;
const LONGEST_LIMIT_MS = 60_000;

declare global {
    /** What a guest's page asks for before the application does, by path: see `guest-start.ts`. */
    var zboEarlyAssets: Readonly<Record<string, Promise<unknown>>> | undefined;
}

/** Reads a JSON file that is packaged with the application, from beside its pages. */
export function FetchAsset(path: string): Promise<unknown> {
    return globalThis.zboEarlyAssets?.[path]?.catch(() => ask(path)) ?? ask(path);
}

async function ask(path: string): Promise<unknown> {
    const address = new URL(path, globalThis.document?.baseURI ?? 'http://localhost/');
    // The same each time: what is missing twice in a row is given up. Any other answer is not the server's.
    const missing = new Error(`${path}: ${MISSING}`);
    let tries = 0;
    return insist(async () => {
        const limit = Math.min(FIRST_LIMIT_MS * 2 ** tries, LONGEST_LIMIT_MS);
        // A page that stood in for the file may have been kept.
        const cache = tries++ ? 'reload' : 'default';
        const answer = await fetch(address, { cache, signal: timeLimit(limit) });
        if (answer.ok) return JSON.parse(await answer.text()) as unknown;
        throw answer.status === MISSING ? missing : new Error(`${path}: ${answer.status}`);
    });
}
