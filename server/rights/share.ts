import { LONGEST_TEXT } from '@wire/records';
import { Limit } from '../accounts/limits';
import type { Row } from '../store/store';
import type { Caller } from './caller';
import type { Fields } from './writing';

/** About what the names of a row's fields and its places in the indexes take. */
const ROW = 500;
const DAY = 86400;
const MB = 1_000_000;

/** What callers may add or change within a time, in bytes. With a full disk nobody could order any more. */
const MOST = {
    /** The guests of a table. */
    table: new Limit(MB, 600),
    /** An account without a venue, which anybody may open. */
    outsider: new Limit(MB / 2, DAY),
    /** One that has a venue or works there. The busiest ones need as much in a year. */
    staff: new Limit(500 * MB, DAY),
};

/** Nobody needs such a text for a name, an address or a wish. */
export const isTooLong = (values: Fields): boolean =>
    Object.values(values).some(text => (text?.length ?? 0) > LONGEST_TEXT);

const lengthOf = (values: Readonly<Record<string, unknown>>, names: readonly string[]): number =>
    names.reduce((sum, name) => sum + String(values[name] ?? '').length, 0);

/** Whether the caller may leave so much more behind: a new row, or what has grown of a known one, and files. */
export function hasRoom(caller: Caller, before: Row | null, values: Fields, files: readonly number[]): boolean {
    // The server itself works out what guests owe.
    if (!caller.qrcode && !caller.user) return true;
    const names = Object.keys(values);
    const grown = lengthOf(values, names) - (before ? lengthOf(before, names) : -ROW);
    const size = files.reduce((sum, file) => sum + file, Math.max(0, grown));
    if (caller.qrcode) return MOST.table.allows(caller.qrcode, size);
    if (MOST.outsider.allows(caller.user!, size)) return true;
    return !caller.isOutsider && MOST.staff.allows(caller.user!, size);
}
