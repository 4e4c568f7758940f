import type { UpdateRow } from '@wire/records';
import { toServerTime } from '@wire/time';
import { AppConstants } from '../../app-constants';
import { sharedTime } from '../model/values/shared-clock';
import type { ClientSession } from './client-session';

/**
 * The order in which server rows reach the object model. Priorities are whole tenths: the load stage is the part before
 * the last digit, and lower numbers come first. A child comes before its parent within the tickets and the catalogue.
 */
const FIXED = new Map<string, number>(
    Object.entries({
        USER: 12,
        STAFF: 13,
        ADDRESS: 21,
        PAYPAL: 21,
        RASPPI: 21,
        USERADDRESS: 22,
        PLACEOPT: 22,
        PLACELINK: 22,
        INVOICEBUSINESS: 22,
        ACCOUNTINVOICE: 23,
        PAYACCOUNT: 24,
        CASHCHANGE: 25,
        AUDITINFO: 26,
        AUDIT: 27,
        DRAWITEM: 31,
        PLACEAREA: 32,
        OFFERPRODUCTOPT: 34,
        EXTRAPRODUCTOPT: 34,
        PRINTERPRODUCTOPT: 34,
        PRODUCTOPT: 35,
        OFFERPRODUCT: 35,
        OFFERPERIOD: 35,
        EXTRATABLE: 35,
        EXTRAPRODUCT: 35,
        EXTRAPERIOD: 35,
        PRINTERPRODUCT: 35,
        CATEGORYDEP: 36,
        PRESELECTOPT: 36,
        CATEGORY: 37,
        PRESELECT: 37,
        PRODUCT: 38,
        OFFER: 38,
        EXTRA: 38,
        PAYMENT: 63,
    }),
);

export const LOWEST = -100;
export const HIGHEST = 90;
/** Added to the priority of a row that inserts an object, so that it comes before all others. */
const INSERTED = -100;
/** What an old ticket and its rows come after the same rows of a recent one. */
const PAST = 30;

/** The recent tickets among the rows that wait, and what belongs to them. */
export class Recents {
    readonly tickets = new Set<unknown>();
    readonly sessions = new Set<unknown>();
    readonly products = new Set<unknown>();
    readonly changes = new Set<unknown>();

    Clear(): void {
        this.tickets.clear();
        this.sessions.clear();
        this.products.clear();
        this.changes.clear();
    }
}

export interface PriorityOptions {
    readonly session: ClientSession;
    /** None: no row counts as recent. */
    readonly recents: Recents | null;
    /** Rows that insert an object come first. */
    readonly inserts: boolean;
}

/** Rows between two pauses of `Prioritize`. */
const STEP_ROWS = 1000;

function* steps(rows: readonly UpdateRow[], take: (row: UpdateRow) => void): Generator<void> {
    for (let at = 0; at < rows.length; at++) {
        if (at % STEP_ROWS === STEP_ROWS - 1) yield;
        take(rows[at]);
    }
}

/**
 * Hands every row to `put` with its priority, with pauses in which the caller may let the page draw. A load has 100,000
 * rows: each is looked at once, or a second time when it belongs to a ticket, whose own row must be known first.
 */
export function* Prioritize(
    rows: readonly UpdateRow[],
    { session, recents, inserts }: PriorityOptions,
    put: (row: UpdateRow, priority: number) => void,
): Generator<void> {
    // Server times compare as texts.
    const recentSince = toServerTime(sharedTime() - AppConstants.recentMs);
    const ofTickets: UpdateRow[] = [];
    const ofTicketItems: UpdateRow[] = [];
    const place = (row: UpdateRow, priority: number) =>
        put(row, inserts && row._actn === 'do_insert' ? priority + INSERTED : priority);
    const ticketPlace = (row: UpdateRow, priority: number, recent: boolean | undefined) =>
        place(row, recent ? priority : priority + PAST);

    yield* steps(rows, row => {
        const fixed = FIXED.get(row.table);
        if (fixed !== undefined) {
            place(row, fixed);
            return;
        }
        switch (row.table) {
            case 'PLACE':
                place(row, session.place ? 64 : 14);
                break;
            case 'QRCODE':
            case 'PRINTER':
                place(row, row['status'] === 'DE' ? 61 : 33);
                break;
            case 'ASKWAITER':
                place(row, row['status'] === 'AC' ? 59 : 85);
                break;
            case 'TICKET': {
                const recent = recents !== null && !!row.updated && row.updated > recentSince;
                if (recent) {
                    recents.tickets.add(row.objid);
                    recents.sessions.add(row['session']);
                }
                ticketPlace(row, 57, recent);
                break;
            }
            case 'SESSION':
            case 'TICKETPRODUCT':
            case 'TICKETOFFER':
            case 'TICKETEXTRA':
            case 'TICKETINVOICE':
            case 'TICKETCHANGE':
                ofTickets.push(row);
                break;
            case 'TICKETOPTION':
            case 'TICKETBAI':
            case 'TICKETSII':
                ofTicketItems.push(row);
                break;
            default:
                console.warn(`WARNING: table '${row.table} not prioritized!`);
                place(row, HIGHEST);
        }
    });
    yield* steps(ofTickets, row => {
        const recent = recents?.tickets.has(row['ticket']);
        switch (row.table) {
            case 'SESSION':
                if (row['id'] && row['id'] === session.session) place(row, 11);
                else ticketPlace(row, 56, recents?.sessions.has(row.objid));
                break;
            case 'TICKETPRODUCT':
                if (recent) recents?.products.add(row.objid);
                ticketPlace(row, 54, recent);
                break;
            case 'TICKETCHANGE':
                if (recent) recents?.changes.add(row.objid);
                ticketPlace(row, 55, recent);
                break;
            case 'TICKETINVOICE':
                ticketPlace(row, 55, recent);
                break;
            default:
                ticketPlace(row, 51, recent);
        }
    });
    yield* steps(ofTicketItems, row => {
        if (row.table === 'TICKETOPTION') ticketPlace(row, 53, recents?.products.has(row['product']));
        else ticketPlace(row, 54, recents?.changes.has(row['tckchg']));
    });
}
