import type { RowStatus } from '@wire/statuses';
import type { TableName } from '@wire/tables';
import { DataObject, isLive } from './base/data-object';
import { wallClock } from './values/local-time';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface PeriodData {
    status: RowStatus | null;
    /** Seven marks, Monday first. */
    weekdays: string | null;
    /** "9:05" or "09:05", in the device's own time. */
    ini: string | null;
    end: string | null;
    timezone: number | null;
}

/** What a new time window holds, and how a deleted one leaves its owner. */
export const periodOptions = (parent: string) => ({
    parent,
    touchesParent: true,
    initial: { status: 'AC', weekdays: '0000000' },
});

function minutesOf(time: string | null): number | null {
    const [, hours, minutes] = /^(\d{1,2}):(\d{2})/.exec(time ?? '') ?? [];
    return hours ? Number(hours) * 60 + Number(minutes) : null;
}

/** A weekly time window: the days on which it opens, and from when to when. It never reaches past midnight. */
export abstract class PeriodData extends DataObject {
    constructor(table: TableName, objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super(table, objid, data, options);
        if (objid === null) this.Record['timezone'] = new Date().getTimezoneOffset();
    }

    get IsValid(): boolean {
        return isLive(this.status);
    }

    get IsActive(): boolean {
        return this.IsActiveAt(new Date());
    }

    IsActiveAt(time: Date): boolean {
        const wall = wallClock(time, this.data.timezone);
        const [from, to] = [minutesOf(this.ini), minutesOf(this.end)];
        if (!this.IsValid || from === null || to === null) return false;
        if (this.weekdays?.[(wall.getUTCDay() + 6) % 7] !== '1') return false;
        const minutes = wall.getUTCHours() * 60 + wall.getUTCMinutes();
        return from <= minutes && minutes <= to;
    }
}
