import { DEVICE_OPTIONS } from '@wire/options';

export const isPerDevice = (key: unknown): boolean => (DEVICE_OPTIONS as readonly unknown[]).includes(key);

/** The entries of one device, or of all others. */
export function entriesOf(value: string | null, device: string, others = false): string[] {
    const entries = (value ?? '').split('|').filter(Boolean);
    return entries.filter(entry => (entry.split(';')[0] === device) !== others);
}
