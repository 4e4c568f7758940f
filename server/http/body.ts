import { ErrorCode } from '@wire/errors';
import { Refusal } from './answer';
import type { Caller } from '../rights/caller';

/** How long a request may take to arrive. A till may have 14 MB to send over a poor line, and waits as long for that. */
export const UPLOAD_MS = 600_000;

/**
 * Everybody waits while a text is read, which takes as long as it has values. A till may bring what has gathered for days
 * without a network: the largest body that is taken never has as many, unless somebody made it so.
 */
const MOST_VALUES = { staff: 1_500_000, others: 50_000 };
/** What stands before or after each value: a comma, and the beginning of a list or an object. */
const [COMMA, LIST, OBJECT] = Buffer.from(',[{');

/** The JSON of a request, or null without any. */
export function readBody(raw: Buffer, caller: Caller | null): unknown {
    if (raw.length === 0) return null;
    if (isTooMuch(raw, caller)) throw new Refusal(ErrorCode.InvalidParameters);
    try {
        const value: unknown = JSON.parse(raw.toString('utf8'));
        // Some devices wrap the JSON text into a JSON string.
        return typeof value === 'string' ? JSON.parse(value) : value;
    } catch {
        throw new Refusal(ErrorCode.InvalidParameters);
    }
}

function isTooMuch(raw: Buffer, caller: Caller | null): boolean {
    if (raw.length <= MOST_VALUES.others) return false;
    return hasMoreValues(raw, caller && !caller.isOutsider ? MOST_VALUES.staff : MOST_VALUES.others);
}

export function hasMoreValues(raw: Buffer, most: number): boolean {
    let count = 0;
    for (let at = 0; at < raw.length && count <= most; at++) {
        if (raw[at] === COMMA || raw[at] === LIST || raw[at] === OBJECT) count++;
    }
    return count > most;
}
