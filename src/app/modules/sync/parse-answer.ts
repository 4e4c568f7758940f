/** Characters that are parsed at one go, in some ten milliseconds. */
const PIECE = 1_000_000;
const UPDATES = '"updates":[';
/** Between two rows. Within a value the quotes would be escaped, so this never stands there. */
const NEXT_ROW = '},{"table":"';

/** Parses an answer with any number of rows, with pauses in which the page draws. */
export async function ParseAnswer<T extends { updates: unknown[] }>(text: string): Promise<T> {
    const begin = text.indexOf(UPDATES) + UPDATES.length;
    const pieces: unknown[][] = [];
    let from = begin;
    if (text.length > PIECE && begin >= UPDATES.length) {
        for (let end; (end = text.indexOf(NEXT_ROW, from + PIECE)) > 0; from = end + 2) {
            pieces.push(JSON.parse(`[${text.slice(from, end + 1)}]`) as unknown[]);
            await new Promise(resolve => setTimeout(resolve));
        }
    }
    if (!pieces.length) return JSON.parse(text) as T;
    const answer = JSON.parse(text.slice(0, begin) + text.slice(from)) as T;
    return { ...answer, updates: [...pieces.flat(), ...answer.updates] };
}
