/** Server times are texts in UTC, "YYYY-MM-DD hh:mm:ss". */

/** What is older than a long shift counts as past. */
export const RECENT_MS = 8 * 60 * 60 * 1000;

const FORM = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/;

export function toServerTime(time: Date | number): string {
    return new Date(time).toISOString().slice(0, 19).replace('T', ' ');
}

/** The point in time that a server time names, or null when the text is none. */
export function fromServerTime(text: string | null | undefined): Date | null {
    if (!text || !FORM.test(text)) return null;
    const time = new Date(text.replace(' ', 'T') + '.000Z');
    return Number.isNaN(time.getTime()) ? null : time;
}
