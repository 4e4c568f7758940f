import type { Store } from './store';

/** A unit that a guest has ordered, until those who prepare it have its slip. */
export interface NewUnit {
    readonly unit: string;
    /** It was there to be had when it was ordered. */
    readonly accepted: boolean;
}

export function noteNewUnit(store: Store, unit: string): void {
    store
        .sql(`INSERT OR IGNORE INTO new_unit SELECT objid, 0, stamp FROM TICKETPRODUCT WHERE objid = ?`)
        .run(Number(unit));
}

export function newUnits(store: Store, ticket: string): NewUnit[] {
    const sql = `SELECT CAST(unit AS TEXT), accepted FROM new_unit JOIN TICKETPRODUCT ON objid = unit WHERE ticket = ?`;
    const rows = store.sql(sql).raw().all(Number(ticket)) as [string, number][];
    return rows.map(([unit, accepted]) => ({ unit, accepted: accepted === 1 }));
}

/** Whether the guest can no longer change a unit. */
export function isOrdered(store: Store, unit: string): boolean {
    return store.sql(`SELECT accepted FROM new_unit WHERE unit = ?`).pluck().get(Number(unit)) !== 0;
}

export function setAccepted(store: Store, ticket: string, accepted: boolean): void {
    const sql = `UPDATE new_unit SET accepted = ? WHERE unit IN (SELECT objid FROM TICKETPRODUCT WHERE ticket = ?)`;
    store.sql(sql).run(Number(accepted), Number(ticket));
}

/** Whether that changed something. */
export function acceptUnit(store: Store, unit: string): boolean {
    return store.sql(`UPDATE new_unit SET accepted = 1 WHERE unit = ? AND accepted = 0`).run(Number(unit)).changes > 0;
}

export function forgetNewUnit(store: Store, unit: string): void {
    store.sql(`DELETE FROM new_unit WHERE unit = ?`).run(Number(unit));
}

/** All of a ticket, or those that a device had heard of until a stamp, without some that it has not told. */
export function forgetNewUnits(store: Store, ticket: string, until = Infinity, untold: readonly string[] = []): void {
    const sql = `DELETE FROM new_unit WHERE ordered <= ? AND unit IN (SELECT objid FROM TICKETPRODUCT WHERE ticket = ?)
        AND unit NOT IN (SELECT CAST(value AS INTEGER) FROM json_each(?))`;
    store.sql(sql).run(until, Number(ticket), JSON.stringify(untold));
}

/** The tickets with units that nobody has a slip of yet. */
export function ticketsToPrint(store: Store): string[] {
    const sql = `SELECT DISTINCT CAST(ticket AS TEXT) FROM new_unit JOIN TICKETPRODUCT ON objid = unit WHERE accepted = 1`;
    return store.sql(sql).pluck().all() as string[];
}
