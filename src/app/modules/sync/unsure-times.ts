import type { ChangeRecord } from '@wire/records';
import { TABLES } from '@wire/tables';
import { fromServerTime, toServerTime } from '@wire/time';
import { clockError, leastError } from '../model/values/shared-clock';

/** Notes which times of a record come from a clock that nobody has compared with the server's. */
export function noteTimes(record: ChangeRecord): void {
    if (clockError() !== null) return;
    const { entrynfo, changed = Object.keys(entrynfo) } = record;
    record.unsure = changed.filter(name => TABLES[entrynfo.table].fields[name]?.type === 'time' && entrynfo[name]);
    record.moved = leastError() || undefined;
}

/** Once the difference is known, what was recorded without a network moves to when it really was. */
export function correctTimes(record: ChangeRecord): void {
    const { entrynfo, unsure, made, moved } = record;
    const known = clockError();
    if (!unsure || known === null) return;
    delete record.unsure;
    delete record.moved;
    // Where the clock has been put right meanwhile, the least is all that anybody knows.
    const error = moved ? Math.max(known - moved, 0) : known;
    if (made) record.made = made + Math.round(error / 1000);
    for (const name of unsure) {
        const time = fromServerTime(entrynfo[name] as string | null);
        if (time) entrynfo[name] = toServerTime(time.getTime() + error);
    }
}
