import { UnitEvents } from '@wire/flags';
import { paymentOf } from '@wire/payments';
import { isStaff, type Caller } from '../rights/caller';
import { lastChange } from '../store/last-change';
import type { Row, Store } from '../store/store';
import { rowOf, type Change } from '../sync/records';

/** The money for the ticket has come, whatever happened to the order after that. A ticket opened again has lost the time. */
export const isSettled = (ticket: Row | null): boolean =>
    ticket?.status === 'PD' || (Boolean(ticket?.paidon) && ['RD', 'CC', 'DE'].includes(ticket!.status as string));

/** Paid, or put on a customer's account: what is on it is asked of nobody else. */
export const isTaken = (ticket: Row | null): boolean => isSettled(ticket) || Boolean(ticket?.account);

/** Whether a unit with these flags is one of those that its ticket was paid with, or put on an account. */
export function isPaidUnit(flags: unknown, ticket: Row | null): boolean {
    const text = flags as string | null | undefined;
    return UnitEvents.has(text, 'PD') || (!isSettled(ticket) && Boolean(ticket?.account) && UnitEvents.has(text, 'PP'));
}

/**
 * What one request has to do with payments. Two devices may work on a ticket at once: what was paid stands as the device
 * that took the money saw it, whichever of them is heard first.
 */
export class Payments {
    /** Tickets that somebody else has been paid for, which the sender still takes for open ones. */
    readonly paidElsewhere = new Set<string>();
    /** The payments that it has taken for them all the same. */
    readonly secondPayments: Change[] = [];
    /** Those that it has changed both before and after it heard of the payment. */
    readonly heardMeanwhile = new Set<string>();
    /** Paid tickets that the sender opens again. */
    readonly reopened = new Set<string>();
    /** Tickets that the sender has taken the money for; new ones by the identifier of its device. */
    readonly paidNow = new Set<string>();
    /** Those of them that nobody had paid, or put on an account, before. */
    readonly firstPaid = new Set<string>();
    /** Tickets that have to be added up anew: some device counts on units that are gone, or without those that came. */
    readonly toAddUp = new Set<string>();

    /** `since` is when the sender last heard of anything. */
    constructor(changes: readonly Change[], caller: Caller, store: Store, since: number) {
        for (const change of changes.filter(({ table }) => table === 'TICKET')) {
            const before = rowOf(change, store);
            if (!before && change.uuid && change.entry.paidon) this.paidNow.add(change.uuid);
            if (!before || !isStaff(caller.roleAt(before.place as string))) continue;
            if (lastChange(store, before.objid) > since) this.toAddUp.add(before.objid);
            if (!('paidon' in change.entry)) continue;
            if (partedOff(before, change.entry, store)) this._meetUnheard(before, change);
            else if (!isTaken(before)) this._meetOpen(before, change);
            else if (knowsOf(before, change))
                this._meetTaken(before, change, () => isMerged(before.objid, changes, store));
            else this._meetUnheard(before, change);
        }
    }

    private _meetOpen({ objid }: Row, change: Change): void {
        if (!takesMoney(change)) return;
        this.paidNow.add(objid);
        this.firstPaid.add(objid);
    }

    private _meetUnheard({ objid }: Row, change: Change): void {
        this.paidElsewhere.add(objid);
        if (takesMoney(change)) this.secondPayments.push(change);
    }

    /** The sender knows that the ticket was paid, or put on an account. */
    private _meetTaken(before: Row, change: Change, isMerged: () => boolean): void {
        const { objid, paidon } = before;
        const { entry, touched, seen } = change;
        const isAnother = paymentOf(entry) !== nameFor(change, before);
        const isOpened = touched.includes('paidon') || (!isCharged(change) && touched.includes('account'));
        // With a cancelled order its supplements end as well. One that was merged stands again.
        const isOver = entry.status === 'CC' || (entry.status === 'DE' && !isMerged());
        if (seen && seen.length > 1 && !isOpened && !isOver) this.heardMeanwhile.add(objid);
        // Its account was settled; or the answers were lost, and the order was opened again and paid once more.
        const isPaidNow = Boolean(entry.paidon) && isAnother && (isOpened || !paidon);
        if (isPaidNow) this.paidNow.add(objid);
        if (isOpened && (isPaidNow ? paidon : !entry.paidon)) this.reopened.add(objid);
    }
}

/** The name of the order of its own that a second payment for a ticket gets. */
export const partOf = ({ objid }: Row, payment: Change['entry']): string => `${objid}-${paymentOf(payment)}`;

/**
 * When the answer was lost, a second payment is sent again. It stays with the order that was made for it, whatever has become
 * of the first one since.
 */
const partedOff = (ticket: Row, payment: Change['entry'], store: Store): boolean =>
    store.byUuid('TICKET', partOf(ticket, payment)) !== null;

/** The sender has it on a customer's account. */
const isCharged = ({ entry, requires }: Change): boolean => Boolean(entry.account || requires.account);

/** The sender was paid, or has put the ticket on an account. */
const takesMoney = (change: Change): boolean =>
    (Boolean(change.entry.paidon) && writes(change, 'paidon')) || (isCharged(change) && writes(change, 'account'));

const writes = ({ changed }: Change, field: string): boolean => changed?.includes(field) ?? true;

/** Whether units of a ticket were put onto another one. */
function isMerged(ticket: string, changes: readonly Change[], store: Store): boolean {
    return changes.some(change => {
        const { table, entry, requires } = change;
        const isNamed = table === 'TICKETPRODUCT' && Boolean(entry.ticket || requires.ticket);
        return isNamed && entry.ticket !== ticket && rowOf(change, store)?.ticket === ticket;
    });
}

/** The payment of a row as the sender names it: older applications know nothing of its id. */
const nameFor = ({ entry }: Change, row: Row): string => paymentOf('payid' in entry ? row : { ...row, payid: null });

/** Whether the sender had heard of a ticket's payment when it changed the ticket. It may have heard of it since. */
function knowsOf(before: Row, change: Change): boolean {
    const { entry, seen, touched } = change;
    const payment = nameFor(change, before);
    const isOwn = paymentOf(entry) === payment && (writes(change, 'paidon') || writes(change, 'account'));
    return isOwn || (seen?.includes(payment) ?? (Boolean(entry.paidon) || touched.includes('paidon')));
}
