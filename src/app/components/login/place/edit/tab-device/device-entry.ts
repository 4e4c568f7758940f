import { deviceValue } from '../../../../../modules/model/place-option';

/** The list of a per-device option with this entry for the device; without a value the option is merely on. */
export function withEntry(list: string, device: string, value: string | null = null): string {
    if (value !== null && deviceValue(list, device) === value) return list;
    const entry = value === null ? device : `${device};${value}`;
    return [withoutEntry(list, device), entry].filter(Boolean).join('|');
}

export function withoutEntry(list: string, device: string): string {
    return list
        .split('|')
        .filter(entry => entry.split(';')[0] !== device)
        .join('|');
}
