import { TimeSlice } from '../store/time-slice';

/** Bytes that are parsed at one go, in a few milliseconds. Many small texts take a browser longer to clear away. */
const PIECE = 400_000;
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
    const waiting = new WaitingBytes();
    for await (const arrived of piecesOf(reader)) {
        waiting.Add(arrived);
        while (waiting.Length > size) {
            const bytes = waiting.Bytes;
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
            waiting.Drop(end);
            size = PIECE;
            pieces.push(JSON.parse(rows) as unknown[]);
            await slice.Rest();
        }
    }
    const answer = JSON.parse(head + decoder.decode(waiting.Bytes)) as T;
    return pieces.length ? { ...answer, [list]: pieces[0].concat(...pieces.slice(1), answer[list]) } : answer;
}

/** What has waited while the page was busy arrives as one, too much to be copied at one go. */
async function* piecesOf(reader: ReadableStreamDefaultReader<Uint8Array>): AsyncGenerator<Uint8Array> {
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
        for (let at = 0; at < next.value.length; at += PIECE) yield next.value.subarray(at, at + PIECE);
    }
}

/** What has arrived and is not parsed yet. All pieces pass through the same memory: new memory for each costs more. */
class WaitingBytes {
    private _memory = new Uint8Array();
    private _length = 0;

    get Length(): number {
        return this._length;
    }

    get Bytes(): Uint8Array {
        return this._memory.subarray(0, this._length);
    }

    Add(arrived: Uint8Array): void {
        const length = this._length + arrived.length;
        if (length > this._memory.length) {
            const larger = new Uint8Array(2 * length);
            larger.set(this.Bytes);
            this._memory = larger;
        }
        this._memory.set(arrived, this._length);
        this._length = length;
    }

    Drop(count: number): void {
        this._memory.copyWithin(0, count, this._length);
        this._length -= count;
    }
}

/** Where the last row ends that is here as a whole, with another one behind it; -1 when there is none. */
function endOfRows(bytes: Uint8Array): number {
    const [brace] = NEXT_ROW;
    for (let at = bytes.lastIndexOf(brace); at > 0; at = bytes.lastIndexOf(brace, at - 1)) {
        if (NEXT_ROW.every((byte, index) => bytes[at + index] === byte)) return at + 1;
    }
    return -1;
}
