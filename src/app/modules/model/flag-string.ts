/** A text of "1" and "0" that is read by position. */
export function hasFlag(flags: string | null, position: number): boolean {
    return flags?.[position] === '1';
}

/** The text with one position changed, and at least `length` characters. */
export function withFlag(flags: string | null, length: number, position: number, value: boolean): string {
    const marks = Array.from({ length: Math.max(length, flags?.length ?? 0) }, (_, at) => hasFlag(flags, at));
    marks[position] = value;
    return marks.map(mark => (mark ? '1' : '0')).join('');
}
