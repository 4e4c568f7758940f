import { LONGEST_TEXT } from '@wire/records';
import { Limit } from '../accounts/limits';
import type { Row } from '../store/store';
import type { Caller } from './caller';
import type { Fields } from './writing';

/** About what the names of a row's fields and its places in the indexes take. */
export const ROW = 500;
/** Each question takes the owner's time, however short it is. */
const QUESTION = 50_000;
const DAY = 86400;
const MB = 1_000_000;

/** What callers may add or change within a time, in bytes. With a full disk nobody could order any more. */
const MOST = {
    /** The guests of a table. */
    table: new Limit(MB, 600),
    /** An account without a venue, which anybody may open. */
    outsider: new Limit(MB / 2, DAY),
    /** What somebody sends who has left a staff, until the owner has decided about it. */
    former: new Limit(5 * MB, DAY),
    /** One that has a venue or works there. The busiest ones need as much in a year. */
    staff: new Limit(500 * MB, DAY),
};

/** Nobody needs such a text for a name, an address or a wish. */
export const isTooLong = (values: Fields): boolean =>
    Object.values(values).some(text => (text?.length ?? 0) > LONGEST_TEXT);

const lengthOf = (values: Readonly<Record<string, unknown>>, names: readonly string[]): number =>
    names.reduce((sum, name) => sum + String(values[name] ?? '').length, 0);

/** Whether an owner may be asked about so much more that this former member of the staff has sent. */
export const mayAskOwner = ({ user }: Caller, bytes: number): boolean =>
    MOST.former.allows(String(user), Math.max(bytes, QUESTION));

/** Counts what is to be stored for a caller, in bytes. False when it is more than the caller's share. */
export function mayLeave(caller: Caller, bytes: number): boolean {
    // The server itself works out what guests owe.
    if (!caller.qrcode && !caller.user) return true;
    if (caller.qrcode) return MOST.table.allows(caller.qrcode, bytes);
    if (MOST.outsider.allows(caller.user!, bytes)) return true;
    if (caller.isOutsider || MOST.staff.isReached(caller.user!)) return false;
    MOST.staff.count(caller.user!, bytes);
    return true;
}

/** The same for a new row, or for what has grown of a known one, with its files. */
export function hasRoom(caller: Caller, before: Row | null, values: Fields, files: readonly number[]): boolean {
    const names = Object.keys(values);
    const grown = lengthOf(values, names) - (before ? lengthOf(before, names) : -ROW);
    return mayLeave(
        caller,
        files.reduce((sum, file) => sum + file, Math.max(0, grown)),
    );
}
