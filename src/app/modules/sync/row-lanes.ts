import type { UpdateRow } from '@wire/records';
import { HIGHEST, LOWEST } from './update-priority';

interface Lane {
    rows: UpdateRow[];
    next: number;
}

/** Rows that wait, in ascending priority and, within one, in the order of their arrival. Nothing is ever sorted. */
export class RowLanes {
    private readonly _lanes: (Lane | undefined)[] = [];
    private _lowest = Infinity;
    private _length = 0;

    get Length(): number {
        return this._length;
    }

    /** The priority of the row that comes next. */
    get Priority(): number {
        return this._lowest + LOWEST;
    }

    Put(row: UpdateRow, priority: number): void {
        const at = priority - LOWEST;
        (this._lanes[at] ??= { rows: [], next: 0 }).rows.push(row);
        if (at < this._lowest) this._lowest = at;
        this._length++;
    }

    Take(): UpdateRow | undefined {
        const lane = this._lanes[this._lowest];
        if (!lane) return undefined;
        const row = lane.rows[lane.next++];
        this._length--;
        if (lane.next === lane.rows.length) {
            this._lanes[this._lowest] = undefined;
            this._findLowest();
        }
        return row;
    }

    /** Takes the rows out for which `pick` answers true. */
    Extract(pick: (row: UpdateRow) => boolean): UpdateRow[] {
        const picked: UpdateRow[] = [];
        this._lanes.forEach((lane, at) => {
            if (!lane) return;
            const before = picked.length;
            const left: UpdateRow[] = [];
            for (let index = lane.next; index < lane.rows.length; index++) {
                const row = lane.rows[index];
                (pick(row) ? picked : left).push(row);
            }
            if (picked.length > before) this._lanes[at] = left.length ? { rows: left, next: 0 } : undefined;
        });
        this._length -= picked.length;
        this._findLowest();
        return picked;
    }

    /** How many rows wait with a priority below the given one. */
    CountBelow(priority: number): number {
        let count = 0;
        for (let at = 0; at < priority - LOWEST; at++) {
            const lane = this._lanes[at];
            if (lane) count += lane.rows.length - lane.next;
        }
        return count;
    }

    Clear(): void {
        this._lanes.length = 0;
        this._lowest = Infinity;
        this._length = 0;
    }

    private _findLowest(): void {
        const last = HIGHEST - LOWEST;
        let at = 0;
        while (at <= last && !this._lanes[at]) at++;
        this._lowest = at <= last ? at : Infinity;
    }
}
