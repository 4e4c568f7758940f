export type Tone = 'success' | 'danger' | 'primary' | 'warning' | 'medium' | 'dark';

export interface SheetIcon {
    readonly icon: string;
    readonly tone: Tone;
}

/** One column of a data grid. */
export interface SheetColumn<Row> {
    readonly field: string;
    /** The key of the text at its head. */
    readonly title: string;
    /** The key of what is read aloud where the head shows no text. */
    readonly spoken?: string;
    readonly text: (row: Row) => string;
    /** For amounts, dates and numbers, whose texts stand in another order. */
    readonly compare?: (one: Row, other: Row) => number;
    /** Drawn in place of the text, which is then read aloud, exported and searched. */
    readonly icon?: (row: Row) => SheetIcon | null;
    /** Pixels; by default as wide as its content. */
    readonly width?: number;
    /** A mark: as wide as it is, and nothing to search for. */
    readonly isMark?: boolean;
    readonly isUnsearched?: boolean;
    /** Figures end at the right edge. */
    readonly isFigure?: boolean;
    /** What a row comes to. It stays in sight at the right edge. */
    readonly isSum?: boolean;
    /** Over how many columns the cell goes. */
    readonly span?: (row: Row) => number;
}

/** Compares what a number stands behind. */
export function byNumber<Row>(valueOf: (row: Row) => number | null): (one: Row, other: Row) => number {
    return (one, other) => (valueOf(one) ?? 0) - (valueOf(other) ?? 0);
}

export function byTime<Row>(timeOf: (row: Row) => Date | null): (one: Row, other: Row) => number {
    return byNumber(row => timeOf(row)?.getTime() ?? 0);
}

/** Order numbers are a text, a hyphen and a number: 9 comes before 10. */
export function byOrderNo<Row>(orderOf: (row: Row) => string | null): (one: Row, other: Row) => number {
    const parts = (row: Row) => (orderOf(row) ?? '').split('-', 2);
    return (one, other) => {
        const [[series, number], [otherSeries, otherNumber]] = [parts(one), parts(other)];
        return series.localeCompare(otherSeries) || Number(number ?? 0) - Number(otherNumber ?? 0);
    };
}

/** The columns as a plain table: their heads, then a line for each row. */
export function sheetTexts<Row>(
    columns: readonly SheetColumn<Row>[],
    rows: readonly Row[],
    tr: (key: string) => string,
): string[][] {
    const heads = columns.map(({ title }) => tr(title).toUpperCase());
    return [heads, ...rows.map(row => columns.map(({ text }) => text(row)))];
}
