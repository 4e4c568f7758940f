import { insist } from './insist';

const MISSING = 404;
/** A dead line never answers, and a slow one late: each try may take twice as long as the last one. */
const FIRST_LIMIT_MS = 4_000;
const LONGEST_LIMIT_MS = 60_000;

/** Reads a JSON file that is packaged with the application, from beside its pages. */
export async function FetchAsset(path: string): Promise<unknown> {
    const address = new URL(path, globalThis.document?.baseURI ?? 'http://localhost/');
    // The same each time: what is missing twice in a row is given up. Any other answer is not the server's.
    const missing = new Error(`${path}: ${MISSING}`);
    let tries = 0;
    return insist(async () => {
        const limit = Math.min(FIRST_LIMIT_MS * 2 ** tries, LONGEST_LIMIT_MS);
        // A page that stood in for the file may have been kept.
        const cache = tries++ ? 'reload' : 'default';
        const answer = await fetch(address, { cache, signal: AbortSignal.timeout(limit) });
        if (answer.ok) return JSON.parse(await answer.text()) as unknown;
        throw answer.status === MISSING ? missing : new Error(`${path}: ${answer.status}`);
    });
}
