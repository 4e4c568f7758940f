import type { PeriodRecord } from '../../../modules/report-service';

/** One column of a chart: what happened from its start up to, not including, its end. */
export interface StepColumn {
    readonly ini: Date;
    readonly end: Date;
    readonly label: string;
}

export function columnsBetween(steps: PeriodRecord['steps']): StepColumn[] {
    return steps.slice(1).map(({ date }, at) => ({ ini: steps[at].date, end: date, label: steps[at].text }));
}

/** The place of the column that holds a time, or -1. */
export function columnAt(columns: readonly StepColumn[], time: Date | null): number {
    return time ? columns.findIndex(({ ini, end }) => time >= ini && time < end) : -1;
}

/** The items of each column, in their order. */
export function spread<T>(columns: readonly StepColumn[], items: Iterable<T>, timeOf: (item: T) => Date | null): T[][] {
    const found: T[][] = columns.map(() => []);
    for (const item of items) found[columnAt(columns, timeOf(item))]?.push(item);
    return found;
}
