import type { FieldInfo } from '@wire/tables';
import { fromServerTime } from '@wire/time';

/** A value that a field cannot hold. */
export class BadValue extends Error {}

/** What would count if somebody else sent it. */
export class NoRight extends BadValue {
    constructor(
        message: string,
        readonly venue: string | null,
    ) {
        super(message);
    }
}

/** Every device of a venue gets it. The longest are signed documents, of some ten thousand signs. */
const LONGEST = 1_000_000;
/** More digits than these would be read as another number. */
const NUMBER = /^[+-]?(\d{1,15}(\.\d{0,30})?|\.\d{1,30})$/;

/** Any form in which a device writes a value, turned into the one form that rows have: text, or null for none. */
export function toText(field: FieldInfo, value: unknown): string | null {
    // Some flags read as set for everything but "0", so none is ever left empty.
    if (value === null || value === undefined) return field.type === 'flag' ? '0' : null;
    if (field.type === 'text' || field.type === 'photo') {
        const text = typeof value === 'object' ? JSON.stringify(value) : String(value);
        if (text.length > LONGEST) throw new BadValue('too long');
        return text;
    }
    if (typeof value === 'object') throw new BadValue(`no ${field.type}`);
    if (field.type === 'flag') return flag(value);
    const text = typeof value === 'number' ? plain(value) : String(value).trim();
    if (text === '') return null;
    switch (field.type) {
        case 'ref':
            if (!/^\d{1,15}$/.test(text)) throw new BadValue('no id');
            return Number(text) === 0 ? null : String(Number(text));
        case 'int':
            if (!NUMBER.test(text)) throw new BadValue('no number');
            return String(Math.trunc(Number(text)));
        case 'dec':
            if (!NUMBER.test(text)) throw new BadValue('no number');
            return /\.\d\d/.test(text) ? text : Number(text).toFixed(2);
        case 'flags':
            if (!/^[01]*$/.test(text)) throw new BadValue('no flags');
            return text.padEnd(field.size ?? 0, '0').slice(0, field.size);
        case 'time':
            if (!fromServerTime(text)) throw new BadValue('no time');
            return text;
    }
}

function flag(value: unknown): string {
    return value === true || value === 1 || value === '1' || value === 'true' ? '1' : '0';
}

function plain(value: number): string {
    if (!Number.isFinite(value)) throw new BadValue('no number');
    const text = String(value);
    return text.includes('e') ? value.toFixed(8) : text;
}
