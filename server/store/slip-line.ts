import type { SlipBlock, SlipHead } from '../../src/app/modules/model/paper/order-slip';
import type { Printer } from '../../src/app/modules/model/paper/printed-page';
import type { Store } from './store';

/** An order slip of the server that its printer does not have yet. */
export interface WaitingSlip {
    readonly place: string;
    /** By this name the printer's spool knows a slip that comes again. */
    readonly name: string;
    readonly made: number;
    readonly printer: Printer;
    readonly head: SlipHead;
    readonly block: SlipBlock;
}

export function lineUp(store: Store, slip: WaitingSlip): void {
    store.sql(`INSERT INTO slip (json) VALUES (?)`).run(JSON.stringify(slip));
}

/** The oldest first. */
export function slipsInLine(store: Store): [id: number, slip: WaitingSlip][] {
    const rows = store.sql(`SELECT id, json FROM slip ORDER BY id`).raw().all() as [number, string][];
    return rows.map(([id, json]) => [id, JSON.parse(json) as WaitingSlip]);
}

export function leaveLine(store: Store, id: number): void {
    store.sql(`DELETE FROM slip WHERE id = ?`).run(id);
}
