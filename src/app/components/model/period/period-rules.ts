import type { PeriodData } from '../../../modules/model/period-data';

export const NO_DAYS = '0000000';

const TIME = /^([0-9]|([01]\d|2[0-3])):([0-5]\d)$/;

export const isTime = (text: string | null): boolean => TIME.test(text?.trim() ?? '');

/** A colon is far away on most phones: "2030" and "20.30" will do. */
export const typedTime = (text: string): string => text.trim().replace(/^(\d\d|\d(?=\D))\D?(\d\d)$/, '$1:$2');

/** "9:05" and "09:05" are the same time. */
const padded = (text: string) => text.trim().padStart(5, '0');

/** A window has a length, and never reaches past midnight. */
export const isSpan = (ini: string, end: string): boolean => padded(ini) < padded(end);

/** A time as its field shows it: two digits each, without seconds. */
export function shownTime(stored: string | null): string | null {
    if (!stored) return null;
    return stored
        .split(':', 2)
        .map(part => String(parseInt(part, 10)).padStart(2, '0'))
        .join(':');
}

/** Whether the window can ever open: it has its times and at least one day. */
export function isWindow({ ini, end, weekdays }: PeriodData): boolean {
    const [from, to] = [shownTime(ini), shownTime(end)];
    return isTime(from) && isTime(to) && isSpan(from!, to!) && Boolean(weekdays?.includes('1'));
}
