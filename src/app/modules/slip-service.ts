import { DOCUMENT, Injectable, OnDestroy, inject } from '@angular/core';
import type { UpdateRow } from '@wire/records';
import { RECENT_MS } from '@wire/time';
import { uuidv4 } from '@wire/uuid';
import { Subscription, filter, firstValueFrom, map, merge, race, timer } from 'rxjs';
import { alertService } from './common/alert-service';
import { languageService } from './common/language-service';
import { dataService } from './data-service';
import { slipBlocks, slipHead, slipLog, slipMarkup, takeChanges } from './model/order-slip';
import type { Place } from './model/place';
import type { Printer } from './model/printed-page';
import { sharedTime } from './model/shared-clock';
import type { Ticket } from './model/ticket';
import { printService } from './print-service';
import { StoredSlip, storeService } from './store-service';
import { syncService } from './sync-service';
import { viewService } from './view-service';

const SOURCE = 'orders';
/** So long those who cook wait for the number of an order. */
const NUMBER_MS = 3_000;

/** A printer gets a new record whenever one of its products is saved anew: the device stays. */
const keyOf = ({ device, type }: Printer): string => `${device} ${type}`;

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
    private readonly _view = inject(viewService);

    private _slips: readonly StoredSlip[] = [];
    /** What an earlier page has left behind stands in the line: before that nothing may be stored over it. */
    private _restored: Promise<void> | null = null;
    /** The tickets of the slips in line, and those among them whose number is still to come. */
    private readonly _tickets = new Map<string, Ticket>();
    private readonly _unnumbered = new Set<Ticket>();
    private readonly _busy = new Set<string>();
    private readonly _places = new WeakSet<Place>();
    private readonly _followed = new Subscription();

    constructor() {
        const isOnline = merge(this._view.OnOnline, this._data.Clock.OnOneMinuteTick.pipe(map(() => true)));
        const again = isOnline.pipe(filter(online => online && this._view.IsOnline));
        this._followed.add(again.subscribe(() => void this._resume()));
        this._followed.add(this._sync.OnIdentity.subscribe(row => this._identify(row)));
    }

    /** Prints what is ordered at a venue from now on, also what was sent just before somebody left it. */
    Follow(place: Place): void {
        if (!this._places.has(place)) {
            this._places.add(place);
            const followed = place.OnTicket.subscribe(({ ticket, event, isauto }) => {
                if (event === 'OnCommit') this._tell(ticket, isauto);
            });
            this._followed.add(followed);
        }
        this._restored ??= this._restore();
        void this._resume();
    }

    ngOnDestroy(): void {
        this._followed.unsubscribe();
    }

    private async _restore(): Promise<void> {
        this._slips = [...(await this._store.GetSlips()), ...this._slips];
    }

    /** What was ordered so long ago has been cooked by word of mouth, or never. */
    private _giveUp(place: Place): void {
        const late = this._slips.filter(({ made }) => made < Date.now() - RECENT_MS);
        if (!late.length) return;
        this._keep(this._slips.filter(slip => !late.includes(slip)));
        if (!isPrinting(place)) return;
        const orders = [...new Set(late.map(({ head }) => head.order.replace(/^.*-/, '#')))].join(', ');
        void this._alert.Tell(this._lang.tr('@print_change_error'), this._lang.tr('@print_change_late', [orders]));
    }

    private _tell(ticket: Ticket, isPaidHere: boolean): void {
        const printers = printersOf(ticket.place);
        const changes = takeChanges(ticket, isPaidHere);
        if (!changes || !printers.length) return;
        const isKnown = ticket.printed || ticket.istold;
        const head = { ...slipHead(ticket, (!isKnown && ticket.created) || new Date(sharedTime())), isnew: !isKnown };
        const common = { place: ticket.place!.objid!, ticket: ticket.objref, made: Date.now(), head };
        const added = [...slipBlocks(ticket, printers, changes)].map(([printer, block]) => {
            return { ...common, id: uuidv4(), printer: keyOf(printer), block };
        });
        if (!added.length) return;
        ticket.istold = true;
        for (const { id } of added) this._tickets.set(id, ticket);
        this._keep([...this._slips, ...added]);
        void this._number(ticket).then(() => {
            console.log(slipLog({ ...head, order: ticket.orderno ?? '' }, SOURCE, added));
            this._sendAll(ticket.place!);
        });
    }

    /** The printers are there again, or the network, or the venue. */
    private async _resume(): Promise<void> {
        const { place } = this._data;
        if (!place) return;
        await this._restored;
        this._giveUp(place);
        const tickets = new Set(this._slips.flatMap(slip => this._ticketOf(slip) ?? []));
        await Promise.all([...tickets].map(ticket => this._number(ticket)));
        this._sendAll(place);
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
        if (!orderno) return;
        const isNews = (slip: StoredSlip) => !slip.head.order && this._ticketOf(slip) === ticket;
        const named = (slip: StoredSlip) => ({ ...slip, ticket: objref, head: { ...slip.head, order: orderno } });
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

    private _keep(slips: readonly StoredSlip[]): void {
        this._slips = slips;
        void this._restored?.then(() => this._store.SetSlips(this._slips));
    }

    private _sendAll(place: Place): void {
        if (!isPrinting(place)) return;
        for (const printer of printersOf(place)) void this._sendTo(printer, place);
    }

    /** One slip after the other: a change must not be read before the order. */
    private async _sendTo(printer: Printer, place: Place): Promise<void> {
        const key = keyOf(printer);
        if (this._busy.has(key)) return;
        this._busy.add(key);
        try {
            for (let slip = this._next(key, place); slip; slip = this._next(key, place)) {
                if (!(await this._send(slip, printer, place))) return;
                const { id } = slip;
                this._tickets.delete(id);
                this._keep(this._slips.filter(other => other.id !== id));
            }
        } finally {
            this._busy.delete(key);
        }
    }

    private _next(key: string, place: Place): StoredSlip | null {
        const next = this._slips.find(slip => slip.printer === key && slip.place === place.objid);
        const ticket = next && this._ticketOf(next);
        return next && !(ticket && this._unnumbered.has(ticket)) ? next : null;
    }

    private async _send(slip: StoredSlip, printer: Printer, place: Place): Promise<boolean> {
        const { id, ticket: objref, head, block } = slip;
        const page = this._document.createElement('div');
        // Two equal rounds are two slips, and one whose answer was lost is the same one.
        page.innerHTML = slipMarkup(id, head, block, key => this._lang.tr(key));
        const job = { objref, orderno: head.order, place };
        if (!(await this._print.SendChange(SOURCE, job, printer, page))) return false;
        const ticket = this._ticketOf(slip);
        if (ticket && !ticket.printed) {
            ticket.printed = true;
            void ticket.DoCommit(false);
        }
        return true;
    }
}

/** Whoever has switched printing off waits for no slip, and wants to hear of none. */
const isPrinting = (place: Place) => place.printsvc?.IsOnline ?? false;

const printersOf = (place: Place | null) => place?.printsvc?.ActivePrinters.filter(({ device }) => device) ?? [];
