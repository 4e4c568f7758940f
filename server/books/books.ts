import { toServerTime } from '@wire/time';
import SQLite from 'better-sqlite3';
import { sumCents, toCents } from '../../src/app/modules/model/values/price-parts';
import { Activity } from '../store/activity';
import { addLate } from '../store/late-payments';
import { Periods } from '../store/periods';
import type { Row, Store } from '../store/store';
import type { TableName } from '@wire/tables';
import { actionOf } from './actions';
import { takenOff } from './taken-off';
import { cashFor, takenFor, totals } from './totals';

export interface Changed {
    readonly table: TableName;
    readonly objid: string;
    /** The row as it was before, null for a new one; none where nobody has changed it. */
    readonly before?: Row | null;
}

/** Keeps what follows from tickets and closings: the activity log, the totals of the till, and the marks of reports. */
export class Books {
    readonly activity: Activity;
    readonly periods: Periods;

    constructor(private readonly _store: Store) {
        this.activity = new Activity(_store);
        this.periods = new Periods(_store);
    }

    /**
     * Enters changes into the books, within the transaction that made them. The books follow from the rows, so a fault in
     * keeping them must not refuse an order.
     */
    keep(changed: readonly Changed[], session: string | null): void {
        try {
            this._store.attempt(() => this._keep(changed, session));
        } catch (error) {
            if (error instanceof SQLite.SqliteError) throw error;
            console.error('[BOOKS] could not be kept', error);
        }
    }

    /** Logs what had happened to tickets before this server knew them. */
    logPast(tickets: readonly Row[]): void {
        const events = tickets.flatMap(ticket => {
            const end = { ticket, date: ticket.updated };
            return ticket.status === 'AC' ? [end] : [{ ticket: unpaid(ticket), date: ticket.created }, end];
        });
        events.sort((a, b) => a.date.localeCompare(b.date));
        for (const { ticket, date } of events) this.log(ticket, ticket.session as string | null, date);
    }

    private _keep(changed: readonly Changed[], session: string | null): void {
        const tickets = changed.map(({ table, objid }) => this._store.ticketOf(table, objid));
        const removed = takenOff(changed, this._store);
        for (const { table, objid, before } of changed)
            if (table === 'TICKETCHANGE' && before === null) this._logEarlier(objid, session);
        for (const id of new Set(tickets)) if (id) this._keepTicket(id, session, removed.get(id));
        // All parts of an order lie in the same periods.
        const parts = new Map(
            changed.map((change, at) => [change.table === 'TICKET' ? at : (tickets[at] ?? at), change]),
        );
        const closings = new Set([...parts.values()].flatMap(change => this._closingsOf(change)));
        for (const id of closings) this.count(this._store.get('AUDIT', id)!);
        this._noteLate(changed);
    }

    /** Whoever has counted a till doesn't look at it again: the owner has to hear of what comes into it or goes later. */
    private _noteLate(changed: readonly Changed[]): void {
        for (const { table, objid, before } of changed) {
            // Without a row before, it was only counted or reported anew.
            const ticket = table === 'TICKET' && before !== undefined ? this._store.get(table, objid) : null;
            if (!ticket?.place) continue;
            const note = (time: unknown, { back = 0, cash = 0 } = {}) => {
                const [closing] = this.periods.closingsOver(ticket.place as string, [time as string]);
                // Whoever sold without a network may have closed the till there as well.
                const isLate = closing && !changed.some(other => other.table === 'AUDIT' && other.objid === closing);
                if (isLate) addLate(this._store, ticket.place as string, { ticket: objid, closing, back, cash });
            };
            const isSamePayment = ticket.paidon === before?.paidon;
            if (ticket.paidon && !isSamePayment && Number(ticket.price)) note(ticket.paidon);
            if (!before?.paidon) continue;
            const back = toCents(takenFor(before) - (isSamePayment ? takenFor(ticket) : 0));
            if (back > 0) note(before.paidon, { back });
            const cash = isSamePayment && !back ? toCents(cashFor(ticket) - cashFor(before)) : 0;
            if (cash) note(before.paidon, { cash });
        }
    }

    /** The closings whose figures a change concerns. */
    private _closingsOf({ table, objid, before }: Changed): readonly string[] {
        const row = this._store.get(table, objid)!;
        if (table === 'AUDITINFO' || table === 'CASHCHANGE') return row.audit ? [row.audit as string] : [];
        // One that was made without a network takes a part of the period of the next one.
        if (table === 'AUDIT') return [objid, ...this.periods.closingsOver(row.place as string, [row.created])];
        const ticket = this._store.get('TICKET', this._store.ticketOf(table, objid));
        if (!ticket?.place) return [];
        // One that was opened again, and paid or not, leaves the period in which it was paid before.
        const states = table === 'TICKET' ? [before, ticket] : [ticket];
        const times = states.flatMap(state => [state?.paidon, state?.tmcommit ?? state?.updated]);
        return this.periods.closingsOver(ticket.place as string, times.filter(time => !!time) as string[]);
    }

    /** Counts the period of a closing anew, and the cash that it took in by hand. */
    count(closing: Row): void {
        const movements = this._store.find('CASHCHANGE', { audit: closing.objid });
        const cash = sumCents(movements, ({ amount }) => Number(amount)).toFixed(2);
        if (cash !== closing.cash) this._store.update('AUDIT', closing.objid, { cash });
        const found = totals(this.periods.ticketsOf(closing), this.periods.unitsOf(closing));
        for (const info of this._store.find('AUDITINFO', { audit: closing.objid })) {
            const isSame = Object.entries(found).every(([name, value]) => String(value) === info[name]);
            if (!isSame) this._store.update('AUDITINFO', info.objid, found);
        }
    }

    /** Logs a ticket as it stands; `date` is given only for what happened earlier. */
    log(ticket: Row, session: string | null, date = toServerTime(Date.now()), removed: string | null = null): void {
        const venue = ticket.place as string | null;
        if (!venue || ticket.status === 'PA') return;
        const before = this.activity.last(venue, stateOf(ticket));
        const action = actionOf(before, ticket) ?? (removed && 'MODIFIED');
        if (action) this.activity.add(venue, { ...stateOf(ticket), action, date, session, event: 'e0', removed });
    }

    /** Without a network a ticket gets one number after the other, and nobody may miss those that it has no more. */
    private _logEarlier(id: string, session: string | null): void {
        const { ticket: of, reason, series, invoice, total } = this._store.get('TICKETCHANGE', id)!;
        const ticket = this._store.get('TICKET', of as string);
        if (!ticket?.place || ticket.status === 'PA' || !invoice || reason === 'C' || ticket.invceno === invoice)
            return;
        const earlier: Row = { ...unpaid(ticket), series, invceno: invoice, price: total, refund: null };
        if (!this.activity.last(ticket.place as string, stateOf(earlier))) this.log(earlier, session);
    }

    private _keepTicket(id: string, session: string | null, removed?: string): void {
        const ticket = this._store.get('TICKET', id);
        if (!ticket?.place || ticket.status === 'PA') return;
        this.log(ticket, session, undefined, removed);
        this._mark(ticket);
    }

    /** The client's name and the tax services that have the ticket, which reports show. */
    private _mark(ticket: Row): void {
        const request = this._store.find('TICKETINVOICE', { ticket: ticket.objid, status: 'AC' })[0];
        const account = this._store.get('ACCOUNTINVOICE', ticket.invceac as string)?.account as string | null;
        const named = request?.client ?? this._store.get('PAYACCOUNT', account)?.client;
        const client = this._store.get('INVOICEBUSINESS', named as string)?.name ?? null;
        if (client !== ticket.client) this._store.update('TICKET', ticket.objid, { client });
    }
}

const unpaid = (ticket: Row): Row =>
    ({ ...ticket, status: 'AC', payment: null, paidby: null, paidon: null, account: null }) as Row;

const STATE = [
    'orderno',
    'series',
    'invceno',
    'status',
    'price',
    'refund',
    'payment',
    'paypal',
    'account',
    'paidby',
    'paidon',
] as const;

function stateOf(ticket: Row): Record<string, string | null> {
    return Object.fromEntries(STATE.map(name => [name, ticket[name] as string | null]));
}
