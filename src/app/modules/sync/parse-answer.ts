import { TimeSlice } from '../store/time-slice';

/** Bytes that are parsed at one go. Larger texts take longer to get their memory than to be parsed. */
const PIECE = 100_000;
const UPDATES = '"updates":[';
/** Between two rows. Within a value the quotes would be escaped, so this never stands there. */
const NEXT_ROW = new TextEncoder().encode('},{"table":"');

/**
 * Parses an answer with any number of rows, with pauses in which the page draws. It comes as a blob because a browser
 * makes one long text of a body without any pause.
 */
export async function ParseAnswer<T extends { updates: unknown[] }>(body: Blob): Promise<T> {
    const read = async (from: number, to?: number) => new Uint8Array(await body.slice(from, to).arrayBuffer());
    const decoder = new TextDecoder();
    const slice = new TimeSlice();
    const pieces: unknown[][] = [];
    let head = '';
    let from = 0;
    let size = PIECE;
    let next = read(0, size);
    while (from + size < body.size) {
        const bytes = await next;
        const end = endOfRows(bytes);
        if (end < 0) {
            // A venue names all its tickets in one row, which may be longer than a piece.
            size *= 2;
            next = read(from, from + size);
            continue;
        }
        let rows = decoder.decode(bytes.subarray(0, end));
        if (!head) {
            const begin = rows.indexOf(UPDATES) + UPDATES.length;
            if (begin < UPDATES.length) break;
            head = rows.slice(0, begin);
            rows = rows.slice(begin);
        }
        // Without the comma. The next piece is fetched while this one is being parsed.
        from += end + 1;
        size = PIECE;
        next = read(from, from + size);
        pieces.push(JSON.parse(`[${rows}]`) as unknown[]);
        await slice.Rest();
    }
    const answer = JSON.parse(head + decoder.decode(await read(from))) as T;
    return pieces.length ? { ...answer, updates: [...pieces.flat(), ...answer.updates] } : answer;
}

/** Where the last row ends that is here as a whole, with another one behind it; -1 when there is none. */
function endOfRows(bytes: Uint8Array): number {
    const [brace] = NEXT_ROW;
    for (let at = bytes.lastIndexOf(brace); at > 0; at = bytes.lastIndexOf(brace, at - 1)) {
        if (NEXT_ROW.every((byte, index) => bytes[at + index] === byte)) return at + 1;
    }
    return -1;
}
