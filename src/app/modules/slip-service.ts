import { DOCUMENT, Injectable, inject } from '@angular/core';
import { RECENT_MS } from '@wire/time';
import { uuidv4 } from '@wire/uuid';
import { Subscription, delay, filter, merge } from 'rxjs';
import { languageService } from './common/language-service';
import { dataService } from './data-service';
import { slipBlocks, slipHead, slipMarkup, takeChanges } from './model/order-slip';
import type { Place } from './model/place';
import type { Printer } from './model/printed-page';
import type { Ticket } from './model/ticket';
import { printService } from './print-service';
import { StoredSlip, storeService } from './store-service';
import { viewService } from './view-service';

const SOURCE = 'orders';
const NUMBERED_MS = 1_500;

/** A printer gets a new record whenever one of its products is saved anew: the device stays. */
const keyOf = ({ device, type }: Printer): string => `${device} ${type}`;

/**
 * Tells those who prepare orders what was changed on this device, once and in the order in which it happened. What a
 * printer does not take stays in line for it, also when the page is closed meanwhile.
 */
@Injectable({ providedIn: 'root' })
export class slipService {
    private readonly _data = inject(dataService);
    private readonly _document = inject(DOCUMENT);
    private readonly _lang = inject(languageService);
    private readonly _print = inject(printService);
    private readonly _store = inject(storeService);
    private readonly _view = inject(viewService);

    private _slips: readonly StoredSlip[] = [];
    private _place: Place | null = null;
    /** What an earlier page has left behind stands in the line: before that nothing may be stored over it. */
    private _restored: Promise<void> | null = null;
    /** The tickets of the slips in line, and those that were paid on this device. */
    private readonly _tickets = new Map<string, Ticket>();
    private readonly _paid = new WeakSet<Ticket>();
    private readonly _busy = new Set<string>();

    /** Prints what is ordered at a venue for as long as it is open. */
    Follow(place: Place): Subscription {
        this._place = place;
        const followed = place.OnTicket.subscribe(({ ticket, event, isauto }) => {
            if (event === 'OnPrint' && isauto) this._paid.add(ticket);
            if (event === 'OnCommit') this._tell(ticket);
        });
        // Orders that were taken without a network get their numbers first.
        const isOnline = this._view.OnOnline.pipe(filter(Boolean), delay(NUMBERED_MS));
        const again = merge(isOnline, this._data.Clock.OnOneMinuteTick).pipe(filter(() => this._view.IsOnline));
        followed.add(again.subscribe(() => this._sendAll()));
        followed.add(() => (this._place = null));
        this._restored ??= this._restore();
        void this._restored.then(() => this._sendAll());
        return followed;
    }

    private async _restore(): Promise<void> {
        this._slips = [...(await this._store.GetSlips()), ...this._slips];
    }

    private _tell(ticket: Ticket): void {
        const printers = this._printers;
        const changes = takeChanges(ticket, this._paid.has(ticket));
        this._paid.delete(ticket);
        if (!changes || !printers.length) return;
        const isKnown = ticket.printed || [...this._tickets.values()].includes(ticket);
        const head = { ...slipHead(ticket, (!isKnown && ticket.created) || new Date()), isnew: !isKnown };
        const common = { place: ticket.place!.objid!, made: Date.now(), head };
        const added = [...slipBlocks(ticket, printers, changes)].map(([printer, block]) => {
            return { ...common, id: uuidv4(), printer: keyOf(printer), block };
        });
        if (!added.length) return;
        console.log(`[TICKET CHANGE] ${head.order}: ${added.length} slips`);
        for (const { id } of added) this._tickets.set(id, ticket);
        this._keep([...this._slips, ...added]);
        this._sendAll();
    }

    private get _printers() {
        return this._place?.printsvc?.ActivePrinters.filter(({ device }) => device) ?? [];
    }

    private _keep(slips: readonly StoredSlip[]): void {
        this._slips = slips.filter(({ made }) => made > Date.now() - RECENT_MS);
        void this._restored?.then(() => this._store.SetSlips(this._slips));
    }

    private _sendAll(): void {
        for (const printer of this._printers) void this._sendTo(printer);
    }

    /** One slip after the other: a change must not be read before the order. */
    private async _sendTo(printer: Printer): Promise<void> {
        const key = keyOf(printer);
        if (this._busy.has(key)) return;
        this._busy.add(key);
        try {
            for (let slip = this._next(key); slip; slip = this._next(key)) {
                if (!(await this._send(slip, printer))) return;
                this._keep(this._slips.filter(({ id }) => id !== slip!.id));
            }
        } finally {
            this._busy.delete(key);
        }
    }

    private _next(key: string): StoredSlip | undefined {
        const place = this._place?.objid;
        return this._slips.find(slip => slip.printer === key && slip.place === place);
    }

    private async _send({ id, head, block }: StoredSlip, printer: Printer): Promise<boolean> {
        const ticket = this._tickets.get(id) ?? null;
        // Without a network the order had no number yet.
        const order = ticket?.orderno ?? head.order;
        const page = this._document.createElement('div');
        page.innerHTML = slipMarkup({ ...head, order }, block, key => this._lang.tr(key));
        // Two equal rounds are two slips, and one whose answer was lost is the same one.
        page.firstElementChild!.id = id;
        const job = { objref: id, orderno: order, place: this._place };
        if (!(await this._print.SendChange(SOURCE, job, printer, page))) return false;
        this._tickets.delete(id);
        if (ticket && !ticket.printed) {
            ticket.printed = true;
            void ticket.DoCommit(false);
        }
        return true;
    }
}
