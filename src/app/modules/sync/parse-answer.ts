/** Bytes that are parsed at one go, in a few milliseconds, or some twenty on a slow phone. */
const PIECE = 400_000;
const UPDATES = '"updates":[';
/** Between two rows. Within a value the quotes would be escaped, so this never stands there. */
const NEXT_ROW = '},{"table":"';

/**
 * Parses an answer with any number of rows, with pauses in which the page draws. It comes as a blob because a browser
 * makes one long text of a body without any pause.
 */
export async function ParseAnswer<T extends { updates: unknown[] }>(body: Blob): Promise<T> {
    const decoder = new TextDecoder();
    const read = (from: number) => body.slice(from, from + PIECE).arrayBuffer();
    const pieces: unknown[][] = [];
    let head = '';
    let text = '';
    let next = read(0);
    for (let from = PIECE; from < body.size; from += PIECE) {
        const bytes = await next;
        // The next piece is fetched while this one is being parsed.
        next = read(from);
        text += decoder.decode(bytes, { stream: true });
        if (!head) {
            const begin = text.indexOf(UPDATES) + UPDATES.length;
            if (begin < UPDATES.length) continue;
            head = text.slice(0, begin);
            text = text.slice(begin);
        }
        const end = text.lastIndexOf(NEXT_ROW);
        if (end < 0) continue;
        pieces.push(JSON.parse(`[${text.slice(0, end + 1)}]`) as unknown[]);
        text = text.slice(end + 2);
        await new Promise(resolve => setTimeout(resolve));
    }
    const answer = JSON.parse(head + text + decoder.decode(await next)) as T;
    return pieces.length ? { ...answer, updates: [...pieces.flat(), ...answer.updates] } : answer;
}
