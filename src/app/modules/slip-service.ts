import { DOCUMENT, Injectable, OnDestroy, inject } from '@angular/core';
import type { UpdateRow } from '@wire/records';
import { RECENT_MS } from '@wire/time';
import { Subscription, filter, firstValueFrom, map, merge, race, timer } from 'rxjs';
import { alertService } from './common/alert-service';
import { languageService } from './common/language-service';
import { toastService } from './common/toast-service';
import { dataService } from './data-service';
import {
    type SlipBlock,
    slipBlocks,
    slipHead,
    slipId,
    slipLog,
    slipMarkup,
    takeChanges,
} from './model/paper/order-slip';
import type { Place } from './model/place';
import { type Printer, asStored } from './model/paper/printed-page';
import { sharedTime } from './model/values/shared-clock';
import { isServerId } from './model/base/storage';
import type { Ticket } from './model/ticket';
import type { TicketProduct } from './model/ticket-product';
import { printService } from './print-service';
import { StoredSlip, storeService } from './store-service';
import { syncService } from './sync-service';
import { viewService } from './view-service';

const SOURCE = 'orders';
/** So long those who cook wait for the number of an order. On a line that is silent meanwhile, no slip would come sooner. */
const NUMBER_MS = 10_000;
/** So long what has waited already waits for news of its order. */
const NEWS_MS = 3_000;
/** A disk that does not answer keeps no slip waiting for longer. */
const STORED_MS = 1_000;
/** The printer may be there again any moment, and others send it their orders then. */
const AGAIN_MS = 4_000;

/**
 * Tells those who prepare orders what was changed on this device, once and in the order in which it happened. What a
 * printer does not take stays in line for it, also when the page is closed meanwhile.
 */
@Injectable({ providedIn: 'root' })
export class slipService implements OnDestroy {
    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    private readonly _document = inject(DOCUMENT);
    private readonly _lang = inject(languageService);
    private readonly _print = inject(printService);
    private readonly _store = inject(storeService);
    private readonly _sync = inject(syncService);
    private readonly _toast = inject(toastService);
    private readonly _view = inject(viewService);

    private _slips: readonly StoredSlip[] = [];
    /** What an earlier page has left behind stands in the line: before that nothing may be stored over it. */
    private _restored: Promise<void> | null = null;
    private _isRestored = false;
    /** The tickets of the slips in line, and those among them whose number is still to come. */
    private readonly _tickets = new Map<string, Ticket>();
    private readonly _unnumbered = new Set<Ticket | string>();
    /** What the slips in line name as new, each for its own printer. */
    private readonly _new = new Map<string, readonly TicketProduct[]>();
    /** What was told here, wherever colleagues and the server put it since. */
    private readonly _told = new WeakSet<TicketProduct>();
    private readonly _busy = new Set<string>();
    /** The orders, by the time of their slips, of which has been said that they wait for a printer. */
    private readonly _awaited = new Set<number>();
    private _again: ReturnType<typeof setTimeout> | undefined;
    private readonly _places = new Set<Place>();
    private readonly _followed = new Subscription();

    constructor() {
        const isOnline = merge(this._view.OnOnline, this._data.Clock.OnOneMinuteTick.pipe(map(() => true)));
        const again = isOnline.pipe(filter(online => online && this._view.IsOnline));
        this._followed.add(again.subscribe(() => void this._resume()));
        this._followed.add(this._sync.OnIdentity.subscribe(row => this._identify(row)));
    }

    /** Prints what is ordered at a venue from now on, also when somebody has left it. */
    Follow(place: Place): void {
        this._restored ??= this._restore();
        if (!this._places.has(place)) {
            this._places.add(place);
            const followed = place.OnTicket.subscribe(({ ticket, event, isauto }) => {
                // What is sent while something else is being saved is stored with that.
                const isKept = event === 'OnCommit' && !ticket.IsHandingOn;
                if (event === 'OnStore' || isKept) this._tell(ticket, isauto, event === 'OnStore');
            });
            this._followed.add(followed);
            // Somebody may have sent orders while the device was still fetching this code.
            for (const ticket of place.tickets) if (ticket.Edits) this._tell(ticket, ticket.IsPaid, false);
        }
        void this._resume();
    }

    ngOnDestroy(): void {
        this._followed.unsubscribe();
        clearTimeout(this._again);
    }

    private async _restore(): Promise<void> {
        this._slips = [...(await this._store.GetSlips()).map(withPrinter), ...this._slips];
        this._isRestored = true;
    }

    /** What was ordered so long ago has been cooked by word of mouth, or never. */
    private _giveUp(): void {
        const late = this._slips.filter(({ made }) => made < Date.now() - RECENT_MS);
        if (!late.length) return;
        this._keep(this._slips.filter(slip => !late.includes(slip)));
        const awaited = late.filter(slip => this._isPrinting(slip));
        if (!awaited.length) return;
        const orders = [...new Set(awaited.map(({ head }) => head.order.replace(/^.*-/, '#')))].join(', ');
        void this._alert.Tell(this._lang.tr('@print_change_error'), this._lang.tr('@print_change_late', [orders]));
    }

    /** A device that dies now has both the order and its slips, or none of them, when `isStoring` the order. */
    private _tell(ticket: Ticket, isPaidHere: boolean, isStoring: boolean): void {
        const printers = printersOf(ticket.place);
        const changes = takeChanges(ticket, isPaidHere, this._told);
        if (!changes || !printers.length) return;
        const head = { ...slipHead(ticket, new Date(sharedTime())), isnew: !changes.isKnown, left: changes.left };
        const common = { place: ticket.place!.objid!, ticket: ticket.objref, made: Date.now(), head };
        const added = [...slipBlocks(ticket, printers, changes)].map(([printer, block]) => {
            return { ...common, id: slipId(ticket, printer, changes), printer: asStored(printer), block };
        });
        if (!added.length) return;
        ticket.istold = true;
        for (const item of changes.toInsert) this._told.add(item);
        for (const item of changes.toDelete) this._told.delete(item);
        for (const { id } of added) {
            this._tickets.set(id, ticket);
            this._new.set(id, changes.toInsert);
        }
        this._keep([...this._slips, ...added], isStoring);
        void this._number(ticket).then(() => {
            const told = added.map(({ printer, block }) => ({ printer: printer.device!, block }));
            console.log(slipLog({ ...head, order: ticket.orderno ?? '' }, SOURCE, told));
            this._sendAll();
        });
    }

    /** The printers are there again, or the network, or the venue. */
    private async _resume(): Promise<void> {
        await this._restored;
        await this._store.AdoptSlips(left => {
            this._slips = [...left.map(withPrinter), ...this._slips];
            return this._store.SetSlips(this._slips);
        });
        if (!this._slips.length) return;
        this._giveUp();
        // Colleagues may have moved the order while its slip was waiting.
        await firstValueFrom(race(this._sync.ForceRefresh(), timer(NEWS_MS)));
        const found = this._slips.map(slip => [slip, this._ticketOf(slip)] as const);
        const unnumbered = found.filter(([{ head }]) => !head.order);
        const tickets = new Set(unnumbered.flatMap(([, ticket]) => ticket ?? []));
        const unknown = new Set(unnumbered.flatMap(([slip, ticket]) => (ticket ? [] : slip.ticket)));
        await Promise.all([
            ...[...tickets].map(ticket => this._number(ticket)),
            ...[...unknown].map(ref => this._ask(ref)),
        ]);
        this._sendAll();
    }

    /** Orders are called out by their number, which the server gives. Without a network nobody waits for it. */
    private async _number(ticket: Ticket): Promise<void> {
        if (!ticket.orderno) {
            this._unnumbered.add(ticket);
            await ticket.Numbered;
            const isNumbered = ticket.OnRefresh.pipe(filter(() => ticket.orderno !== null));
            if (!ticket.orderno && this._view.IsOnline) await firstValueFrom(race(isNumbered, timer(NUMBER_MS)));
            this._unnumbered.delete(ticket);
        }
        const { orderno, objref } = ticket;
        if (orderno) this._name(slip => this._ticketOf(slip) === ticket, objref, orderno);
    }

    /**
     * The same for an order that an earlier page took, when it is not here under that name: its venue is not open now, or
     * somebody else has sent it, and heard its id.
     */
    private async _ask(ref: string): Promise<void> {
        if (this._unnumbered.has(ref)) return;
        this._unnumbered.add(ref);
        const isSent = this._sync.OnIdentity.pipe(filter(({ _uuid }) => _uuid === ref));
        if (!isServerId(ref)) await firstValueFrom(race(isSent, timer(NUMBER_MS)));
        const objid = this._sync.IdOf(ref) ?? ref;
        this._unnumbered.add(objid);
        const answer = await this._data.FetchByObjid('TICKET', objid).catch(() => null);
        const { info } = answer ?? {};
        const order = info?.['orderno'] as string | undefined;
        if (order) this._name(({ ticket }) => ticket === ref || ticket === objid, info!.objid!, order);
        for (const known of [ref, objid]) this._unnumbered.delete(known);
    }

    private _name(isIts: (slip: StoredSlip) => boolean, ticket: string, order: string): void {
        const isNews = (slip: StoredSlip) => !slip.head.order && isIts(slip);
        const named = (slip: StoredSlip) => ({ ...slip, ticket, head: { ...slip.head, order } });
        if (this._slips.some(isNews)) this._keep(this._slips.map(slip => (isNews(slip) ? named(slip) : slip)));
    }

    /** An earlier page may have left the slip. */
    private _ticketOf({ id, ticket: ref }: StoredSlip): Ticket | null {
        const objid = this._sync.IdOf(ref) ?? ref;
        const ticket = this._tickets.get(id) ?? (this._data.GetByRef('TICKET', objid, ref) as Ticket | null);
        if (!ticket) return null;
        this._tickets.set(id, ticket);
        ticket.istold = true;
        return ticket;
    }

    /** The next page knows the ticket by its id alone. */
    private _identify({ _uuid, objid }: UpdateRow): void {
        const isIts = ({ ticket }: StoredSlip) => ticket === _uuid;
        if (!this._slips.some(isIts)) return;
        this._keep(this._slips.map(slip => (isIts(slip) ? { ...slip, ticket: objid } : slip)));
    }

    private _keep(slips: readonly StoredSlip[], isStoring = false): void {
        this._slips = slips;
        if (isStoring && this._isRestored) this._store.StageSlips(slips);
        else void this._restored?.then(() => this._store.SetSlips(this._slips));
    }

    /** Whoever has switched printing off waits for no slip, and wants to hear of none. */
    private _isPrinting({ place }: StoredSlip): boolean {
        const venue = this._venue(place);
        return !venue || (venue.printsvc?.IsOnline ?? false);
    }

    /** One that has been opened here, so that its printers are known. */
    private _venue(objid: string): Place | undefined {
        return [...this._places].find(place => place.objid === objid);
    }

    /** The printer that a slip goes to by now. Those of a venue that this page has not opened the server knows. */
    private _printerOf(slip: StoredSlip): Printer | undefined {
        const { place, printer } = slip;
        const venue = this._venue(place);
        if (!venue) return this._data.GetByRef('PLACE', place) ? printer : undefined;
        const printers = this._isPrinting(slip) ? printersOf(venue) : [];
        const isSame = ({ device, type }: Printer) => device === printer.device && type === printer.type;
        return printers.find(({ objid }: Printer) => objid && objid === printer.objid) ?? printers.find(isSame);
    }

    private _lineOf(slip: StoredSlip): string | null {
        const printer = this._printerOf(slip);
        return printer ? `${slip.place} ${printer.device} ${printer.type}` : null;
    }

    private _sendAll(): void {
        for (const line of new Set(this._slips.map(slip => this._lineOf(slip)))) if (line) void this._sendLine(line);
    }

    /** One slip after the other: a change must not be read before the order. */
    private async _sendLine(line: string): Promise<void> {
        if (this._busy.has(line)) return;
        this._busy.add(line);
        try {
            for (let slip = this._next(line); slip; slip = this._next(line)) {
                if (!(await this._send(slip))) return this._wait(line);
                const { id } = slip;
                this._tickets.delete(id);
                this._new.delete(id);
                this._keep(this._slips.filter(other => other.id !== id));
            }
        } finally {
            this._busy.delete(line);
        }
    }

    /** Whoever hears that nothing was printed orders by word of mouth, and the slip still comes. */
    private _wait(line: string): void {
        const late = this._slips.filter(slip => this._lineOf(slip) === line && !this._awaited.has(slip.made));
        if (late.length) this._toast.ShowAlert('warning', this._lang.tr('@print_change_waits'));
        for (const { made } of late) this._awaited.add(made);
        clearTimeout(this._again);
        this._again = setTimeout(() => void (this._view.IsOnline && this._resume()), AGAIN_MS);
    }

    private _next(line: string): StoredSlip | null {
        const next = this._slips.find(slip => this._lineOf(slip) === line);
        return next && !this._unnumbered.has(this._ticketOf(next) ?? next.ticket) ? next : null;
    }

    private async _send(slip: StoredSlip): Promise<boolean> {
        const { id, ticket: objref } = slip;
        const ticket = this._ticketOf(slip);
        // The dishes go to where the guests sit by now. Just after a restart the order may be only a name yet.
        const isThere = ticket?.IsLoaded && (ticket.qrcode?.IsLoaded ?? true);
        const head = isThere ? { ...slip.head, table: ticket.qrcode?.number ?? null } : slip.head;
        const block = isThere ? this._blockNow(slip, ticket) : slip.block;
        const place = this._data.GetByRef('PLACE', slip.place) as Place | null;
        const page = this._document.createElement('div');
        // Two equal rounds are two slips, and one whose answer was lost is the same one.
        page.innerHTML = slipMarkup(id, head, block, key => this._lang.tr(key));
        const job = { objref, orderno: head.order, place };
        if (!(await this._print.SendChange(SOURCE, job, this._printerOf(slip)!, page))) return false;
        if (ticket && !ticket.printed) {
            ticket.printed = true;
            // A device that dies before that is safe has its slip again: else nobody would know that the order was told.
            await firstValueFrom(race(this._commit(ticket), timer(STORED_MS)));
        }
        return true;
    }

    /** Colleagues told what they have ordered since for the table that was left: it moves too. */
    private _blockNow(slip: StoredSlip, ticket: Ticket): SlipBlock {
        const { block, head } = slip;
        if (head.left === undefined) return block;
        const printer = printersOf(ticket.place).find(other => other === this._printerOf(slip));
        const line = this._lineOf(slip);
        const inLine = this._slips.filter(other => this._lineOf(other) === line && this._ticketOf(other) === ticket);
        // What an earlier page has left in line names no records.
        if (!printer || !inLine.every(({ id }) => this._new.has(id))) return block;
        const toInsert = inLine.flatMap(({ id }) => this._new.get(id)!);
        const changes = { toInsert, toDelete: [], modified: true, left: head.left };
        return { ...block, moved: slipBlocks(ticket, [printer], changes).get(printer)?.moved };
    }

    private _commit(ticket: Ticket): Promise<boolean> {
        if (ticket.place === this._data.place) return ticket.DoCommit(false);
        // A whole commit could draw a number, and this device counts for the venue that is open now.
        ticket.data.PushChange(ticket.Commit);
        return ticket.data.CommitChanges();
    }
}

const printersOf = (place: Place | null) => place?.printsvc?.ActivePrinters.filter(({ device }) => device) ?? [];

/** An earlier version has stored the name and the type alone. */
function withPrinter(slip: StoredSlip): StoredSlip {
    const [, device, type] = /^(.*) (\w+)$/.exec(String(slip.printer)) ?? [];
    return typeof slip.printer === 'string' ? { ...slip, printer: { device, type } } : slip;
}
