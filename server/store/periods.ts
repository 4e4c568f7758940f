import { isCalledOff, type AnyStatus } from '@wire/statuses';
import type { Row, Store } from './store';
import { signedSince } from './unsigned';

/** A ticket of a till period with what the tax services have said about it. */
export interface ClosedTicket {
    readonly id: string;
    readonly isCancelled: boolean;
    readonly payment: string | null;
    readonly price: number;
    readonly sii: boolean;
    /** Null for a ticket that has no signed documents and needs none. */
    readonly bai: boolean | null;
}

export interface ClosedUnit {
    readonly isCancelled: boolean;
    readonly isFixed: boolean;
    readonly price: number;
    readonly charge: number;
}

/** A ticket that was never paid counts for the time at which somebody cancelled it; the server's own marks renew `updated`. */
const CLOSED = `TICKET.objid IN (
    SELECT objid FROM TICKET INDEXED BY TICKET_venue_paidon
        WHERE venue = @place AND paidon >= @since AND paidon < @until AND status <> 'PA'
    UNION SELECT objid FROM TICKET INDEXED BY TICKET_venue_paidon
        WHERE venue = @place AND paidon IS NULL AND status IN ('CC', 'DE')
            AND coalesce(tmcommit, updated) >= @since AND coalesce(tmcommit, updated) < @until
)`;
/** Whether a submission was that of the ticket's present number, with the sum that its record has. */
const IS_PRESENT = `coalesce((SELECT record.json ->> '$.total' IS mark.json ->> '$.total'
        AND record.json ->> '$.invoice' IS mark.json ->> '$.invoice' AND record.json ->> '$.series' IS mark.json ->> '$.series'
    FROM TICKETCHANGE AS record WHERE record.ticket = TICKET.objid AND record.json ->> '$.reason' <> 'T'
        AND record.json ->> '$.invoice' = TICKET.json ->> '$.invceno' AND record.json ->> '$.series' = TICKET.json ->> '$.series'
    ORDER BY record.objid DESC LIMIT 1), 1)`;
/** A ticket learns its state at SII from its newest record of a submission: 1, 0, or null when there was none. */
const SII = `(SELECT TICKETSII.json ->> '$.valid' IS NOT NULL AND ${IS_PRESENT}
    FROM TICKETCHANGE AS mark JOIN TICKETSII ON TICKETSII.tckchg = mark.objid
    WHERE mark.ticket = TICKET.objid AND mark.json ->> '$.reason' = 'T'
    ORDER BY mark.created DESC, mark.objid DESC LIMIT 1)`;
const UNSIGNED = `EXISTS (SELECT 1 FROM TICKETCHANGE WHERE ticket = TICKET.objid AND json ->> '$.reason' <> 'T'
    AND (created >= @signed OR json ->> '$.tbai' = '1')
    AND NOT EXISTS (SELECT 1 FROM TICKETBAI WHERE tckchg = TICKETCHANGE.objid))`;
/** What was refused is settled by a later record that was accepted. */
const BAI = `(SELECT CASE WHEN @signed IS NOT NULL AND ${UNSIGNED} THEN 0
        WHEN count(*) THEN max(tckchg) IS max(CASE WHEN json ->> '$.valid' IS NOT NULL THEN tckchg END) END
    FROM TICKETBAI WHERE root = TICKET.objid)`;

/** A unit of an offer or menu that is on the house as a whole. */
const IS_FREE = `EXISTS (SELECT 1 FROM TICKETOFFER WHERE objid = TICKETPRODUCT.offer AND ticket = TICKET.objid
    AND status = 'AC' AND json ->> '$.fixed' = '1' AND coalesce(CAST(json ->> '$.price' AS REAL), 0) = 0)`;

/** The spans between till closings, and what they hold. */
export class Periods {
    constructor(private readonly _store: Store) {}

    /** The closings of a venue whose period holds one of these times. */
    closingsOver(place: string, times: readonly string[]): string[] {
        const sql = `SELECT CAST(objid AS TEXT) FROM AUDIT WHERE venue = ? AND created > ? ORDER BY created, objid LIMIT 1`;
        const found = times.map(time => this._store.sql(sql).pluck().get(Number(place), time) as string | undefined);
        return [...new Set(found)].filter(id => id !== undefined);
    }

    /** Where a closing's period begins: at the closing before it, or at the beginning of time. */
    startOf({ objid, place, created }: Row): string {
        const sql = `SELECT created FROM AUDIT WHERE venue = ? AND (created < ? OR (created = ? AND objid < ?))
            ORDER BY created DESC, objid DESC LIMIT 1`;
        const start = this._store.sql(sql).pluck().get(Number(place), created, created, Number(objid));
        return (start as string | undefined) ?? '';
    }

    ticketsOf(audit: Row): ClosedTicket[] {
        const sql = `SELECT objid, status, json ->> '$.payment', json ->> '$.price', ${SII}, ${BAI}
            FROM TICKET WHERE ${CLOSED} ORDER BY objid`;
        type Found = [number, AnyStatus, string | null, string | null, number, number | null];
        const signed = signedSince(this._store, audit.place as string);
        const found = this._store
            .sql(sql)
            .raw()
            .all({ ...this._span(audit), signed }) as Found[];
        return found.map(([id, status, payment, price, sii, bai]) => ({
            id: String(id),
            isCancelled: isCalledOff(status),
            payment,
            price: Number(price),
            sii: sii === 1,
            bai: bai === null ? null : bai === 1,
        }));
    }

    /** Tickets of earlier closings that SII knows otherwise: somebody wrote an invoice, or gave something back, since then. */
    changedSince(audit: Row): string[] {
        // By the time of payment, the search would go through all years.
        const sql = `SELECT CAST(objid AS TEXT) FROM TICKET
            WHERE venue = @place AND updated >= @since AND +paidon < @since AND ${SII} = 0 ORDER BY objid`;
        return this._store.sql(sql).pluck().all(this._span(audit)) as string[];
    }

    unitsOf(audit: Row): ClosedUnit[] {
        const sql = `SELECT TICKET.status IN ('CC', 'DE') OR TICKETPRODUCT.status IN ('CC', 'DE'),
                TICKETPRODUCT.json ->> '$.fixed' = '1' OR ${IS_FREE}, TICKETPRODUCT.json ->> '$.price',
                TICKETPRODUCT.json ->> '$.charge'
            FROM TICKET CROSS JOIN TICKETPRODUCT ON TICKETPRODUCT.ticket = TICKET.objid WHERE ${CLOSED}`;
        type Found = [number, number | null, string | null, string | null];
        const found = this._store.sql(sql).raw().all(this._span(audit)) as Found[];
        return found.map(([isCancelled, fixed, price, charge]) => ({
            isCancelled: isCancelled === 1,
            isFixed: fixed === 1,
            price: Number(price),
            charge: Number(charge),
        }));
    }

    private _span(audit: Row): Record<string, string | number> {
        return { place: Number(audit.place), since: this.startOf(audit), until: audit.created };
    }
}
