import { TimeSlice } from '../store/time-slice';

/** Bytes that are parsed at one go. Larger texts take longer to get their memory than to be parsed. */
const PIECE = 100_000;
/** Between two rows. Within a value the quotes would be escaped, so this never stands there. */
const NEXT_ROW = new TextEncoder().encode('},{"table":"');
const [OPEN, CLOSE, COMMA] = new TextEncoder().encode('[],');

/** Parses an answer with any number of rows while it arrives, with pauses in which the page draws. */
export const ParseAnswer = parseRows('updates');

/** The same for an answer whose rows stand in another list, which is its last. */
export function parseRows<Name extends string>(list: Name) {
    return <T extends Record<Name, unknown[]>>(body: ReadableStream<Uint8Array>) => parse<Name, T>(list, body);
}

async function parse<Name extends string, T extends Record<Name, unknown[]>>(
    list: Name,
    body: ReadableStream<Uint8Array>,
): Promise<T> {
    const start = `"${list}":`;
    const reader = body.getReader();
    const decoder = new TextDecoder();
    const slice = new TimeSlice();
    const pieces: unknown[][] = [];
    let head = '';
    let size = PIECE;
    let bytes: Uint8Array = new Uint8Array();
    for await (const arrived of piecesOf(reader)) {
        bytes = joined(bytes, arrived);
        while (bytes.length > size) {
            const end = endOfRows(bytes.subarray(0, size));
            if (end < 0) {
                // A venue names all its tickets in one row, which may be longer than a piece.
                size *= 2;
                continue;
            }
            // The comma behind the last row ends this list, and then begins the next: brackets around a text would copy it.
            bytes[end] = CLOSE;
            let rows = decoder.decode(bytes.subarray(0, end + 1));
            if (!head) {
                const begin = rows.indexOf(`${start}[`) + start.length;
                if (begin < start.length) {
                    bytes[end] = COMMA;
                    size = Infinity;
                    break;
                }
                head = rows.slice(0, begin);
                rows = rows.slice(begin);
            }
            bytes[end] = OPEN;
            bytes = bytes.subarray(end);
            size = PIECE;
            pieces.push(JSON.parse(rows) as unknown[]);
            await slice.Rest();
        }
    }
    const answer = JSON.parse(head + decoder.decode(bytes)) as T;
    return pieces.length ? { ...answer, [list]: pieces[0].concat(...pieces.slice(1), answer[list]) } : answer;
}

/** What has waited while the page was busy arrives as one, too much to be copied at one go. */
async function* piecesOf(reader: ReadableStreamDefaultReader<Uint8Array>): AsyncGenerator<Uint8Array> {
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
        for (let at = 0; at < next.value.length; at += PIECE) yield next.value.subarray(at, at + PIECE);
    }
}

function joined(one: Uint8Array, other: Uint8Array): Uint8Array {
    if (!one.length) return other;
    const all = new Uint8Array(one.length + other.length);
    all.set(one);
    all.set(other, one.length);
    return all;
}

/** Where the last row ends that is here as a whole, with another one behind it; -1 when there is none. */
function endOfRows(bytes: Uint8Array): number {
    const [brace] = NEXT_ROW;
    for (let at = bytes.lastIndexOf(brace); at > 0; at = bytes.lastIndexOf(brace, at - 1)) {
        if (NEXT_ROW.every((byte, index) => bytes[at + index] === byte)) return at + 1;
    }
    return -1;
}
