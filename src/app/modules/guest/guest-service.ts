import { Injectable, inject } from '@angular/core';
import { take } from 'rxjs';
import { ErrorCode } from '@wire/errors';
import { alertService } from '../common/alert-service';
import { languageService } from '../common/language-service';
import { toastService } from '../common/toast-service';
import { ServiceRequests } from '../data/service-requests';
import { dataService } from '../data-service';
import type { AskWaiter } from '../model/ask-waiter';
import type { DataObject } from '../model/base/data-object';
import {
    WaiterPayment,
    askPayment,
    callWaiter,
    dropGuestOrder,
    followMenu,
    isAskedFor,
    isOwnCall,
    missingUnits,
    placeGuestOrder,
    resumeGuestOrder,
    withdraw,
} from '../model/orders/guest-actions';
import { priceParts, toCents } from '../model/values/price-parts';
import type { QrCode } from '../model/qr-code';
import type { Ticket } from '../model/ticket';
import { RequestParams, syncService } from '../sync-service';
import { nearByControl } from './near-by-control';

/** What became of something that a guest sent: the server has it, refused it, or could not be reached yet. */
export type Outcome = 'sent' | 'refused' | 'waiting';

/** The form with which the browser leaves for the page of an online payment. */
export interface CheckoutPage {
    readonly post: string;
    readonly data: Readonly<Record<string, string>>;
}

const CHECKOUT = 'paypal/checkout.php';
const CHECKOUT_LIMIT_MS = 15_000;
const UNREACHED = `@service_request_error_${ErrorCode.NotConnected}`;
const SENT_MS = 2000;

/** Sends what guests at a table do, and tells them what became of it. */
@Injectable({ providedIn: 'root' })
export class guestService {
    private readonly _data = inject(dataService);
    private readonly _sync = inject(syncService);
    private readonly _requests = inject(ServiceRequests);
    private readonly _near = inject(nearByControl);
    private readonly _toast = inject(toastService);
    private readonly _alert = inject(alertService);
    private readonly _lang = inject(languageService);

    /** The calls of this guest and of the table that are still open. */
    OpenRequests(table: QrCode): readonly AskWaiter[] {
        const { session } = this._data;
        return session ? table.requests.filter(request => request.InSession(session)) : [];
    }

    /** True when the order is on its way; otherwise it is still the guest's, who has been told why. */
    async SendOrder(ticket: Ticket): Promise<boolean> {
        const { place, price: shown } = ticket;
        if (this._warn(this._whatIsMissing(ticket)) || !(await this._near.Check(place!))) return false;
        followMenu(ticket);
        if (this._warn(this._otherPrice(ticket.price, shown))) return false;
        placeGuestOrder(ticket);
        const { status } = ticket;
        this._toast.ShowWait('@sending_wait');
        const isTaken = await ticket.DoCommit().finally(() => this._toast.HideWait());
        const outcome = isTaken ? this._outcomeOf([ticket, ...ticket.products]) : 'refused';
        // The server gives an order back when something of it has just run out, or costs something else.
        if (outcome === 'refused' || (outcome === 'sent' && ticket.status !== status)) {
            const { price } = ticket;
            resumeGuestOrder(ticket);
            this._warn(this._whyBack(ticket, price, shown));
            return false;
        }
        if (outcome === 'waiting') {
            this._tell('primary', '@place_order_waiting');
            ticket.OnUpdated.pipe(take(1)).subscribe(() => {
                if (ticket.status !== 'PR' || status !== 'AC') return;
                // Who has put the phone away meanwhile would wait for nothing: this stays until it is read.
                const why = this._whyBack(ticket, ticket.price, shown);
                void this._alert.Tell(this._lang.tr('@place_make_order_continue'), why);
            });
        } else if (status === 'AC') this._tellSent();
        return true;
    }

    async DropOrder(ticket: Ticket): Promise<void> {
        dropGuestOrder(ticket);
        await ticket.DoCommit();
    }

    /** Whether the server doesn't know of some of these calls, so that nobody comes yet. */
    IsUnheard(requests: readonly AskWaiter[]): boolean {
        return requests.some(request => request.InCommit && this._isWaiting(request));
    }

    /** Calls a waiter to the table. True once the call is on its way; the guest hears what becomes of it. */
    async Call(table: QrCode): Promise<boolean> {
        const request = callWaiter(table, this._data.session);
        const isTaken = await table.DoCommit(false);
        if (isTaken) void this._deliver([request]);
        else this._settle([request]);
        return isTaken;
    }

    /** Asks a waiter to take the money for the tickets that nobody has asked for yet. True once that is on its way. */
    async AskPayment(tickets: readonly Ticket[], reason: WaiterPayment): Promise<boolean> {
        const requests: AskWaiter[] = [];
        const isTaken = await this._data.InTransaction(transaction => {
            for (const ticket of tickets) {
                const request = askPayment(ticket, this._data.session, reason);
                if (!request) continue;
                requests.push(request);
                transaction.SendCommit(ticket);
                transaction.SendCommit(request);
            }
        });
        if (!isTaken) return false;
        void this._deliver(requests).then(outcome => {
            // Where guests pay first, this is what sends the order.
            if (outcome === 'sent' && tickets.some(({ place }) => place?.IsPrepay)) this._tellSent();
        });
        return true;
    }

    /** Prepares the online payment of tickets; null when there can be none now, of which the guest has been told. */
    async Checkout(tickets: readonly Ticket[], params: RequestParams): Promise<CheckoutPage | null> {
        // The server asks for what it knows of an order, and nothing comes onto one that is paid.
        if (!(await this._sync.UploadChanges())) {
            this._requests.Warn(UNREACHED);
            return null;
        }
        const paid = { action: 'TICKET', tickets: tickets.map(({ objid }) => objid).join(',') };
        const { token } = this._sync.Session;
        const answer = await this._requests.AskOrTell(CHECKOUT, {
            params: { token, ...paid, ...params },
            limit: CHECKOUT_LIMIT_MS,
            unreached: UNREACHED,
        });
        return answer && (answer['redirect'] as CheckoutPage);
    }

    /** Ends calls of the guest. What staff owe stays. */
    async Withdraw(requests: readonly AskWaiter[]): Promise<void> {
        const { session } = this._data;
        await this._data.InTransaction(transaction => {
            // Staff may have settled some while another transaction was open.
            for (const request of requests.filter(request => request.IsValid && isOwnCall(request))) {
                const ticket = withdraw(request, session);
                if (ticket) transaction.SendCommit(ticket);
                transaction.SendCommit(request);
            }
        });
    }

    /** The guest has heard that these orders are ready. */
    async Acknowledge(tickets: readonly Ticket[]): Promise<void> {
        await this._data.InTransaction(transaction => {
            for (const ticket of tickets) {
                ticket.ready = true;
                transaction.SendCommit(ticket);
            }
        });
    }

    /** True when there was something to say. */
    private _warn(text: string | null): boolean {
        if (text !== null) this._toast.ShowAlert('danger', text);
        return text !== null;
    }

    private _whatIsMissing(ticket: Ticket): string | null {
        const names = new Set(missingUnits(ticket).map(({ product }) => product?.name ?? ''));
        return names.size ? this._lang.tr('@place_order_missing', [[...names].join(', ')]) : null;
    }

    /** Nobody is to pay more or less than the sum that was on the screen. */
    private _otherPrice(price: number | null, shown: number | null): string | null {
        if (toCents(price ?? 0) === toCents(shown ?? 0)) return null;
        return this._lang.tr('@place_order_price', [priceParts(price).Str + this._lang.tr('@currency')]);
    }

    private _whyBack(ticket: Ticket, price: number | null, shown: number | null): string {
        return this._whatIsMissing(ticket) ?? this._otherPrice(price, shown) ?? this._lang.tr('@place_order_refused');
    }

    private _tellSent(): void {
        this._toast.ShowAlert('primary', this._lang.tr('@place_ticket_sent_toast'), SENT_MS);
    }

    private _tell(color: string, text: string): void {
        this._toast.ShowAlert(color, this._lang.tr(text));
    }

    private async _deliver(requests: readonly AskWaiter[]): Promise<Outcome> {
        await this._sync.ForceRefresh();
        return this._settle(requests);
    }

    private _settle(requests: readonly AskWaiter[]): Outcome {
        const outcome = this._outcomeOf(requests);
        // Who has called it off meanwhile waits for nobody.
        const isWanted = requests.some(({ IsValid }) => IsValid);
        if (outcome === 'refused') void this._takeBack(requests.filter(({ InCommit }) => InCommit));
        if (outcome === 'refused' && isWanted) this._tell('danger', '@place_call_refused');
        if (outcome === 'waiting' && isWanted) this._tell('primary', '@place_call_waiting');
        return outcome;
    }

    /** Calls that the server refused must not look as if somebody came. What they were to pay can be paid again. */
    private async _takeBack(requests: readonly AskWaiter[]): Promise<void> {
        for (const request of requests) request.qrcode?.DelRequest(request);
        await this._data.InTransaction(transaction => {
            for (const request of requests) {
                const { ticket } = request;
                if (!ticket?.IsToPay || isAskedFor(ticket)) continue;
                if (withdraw(request, this._data.session)) transaction.SendCommit(ticket);
            }
        });
    }

    private _outcomeOf(objects: readonly DataObject[]): Outcome {
        const open = objects.filter(({ InCommit }) => InCommit);
        if (!open.length) return 'sent';
        return open.some(object => this._isWaiting(object)) ? 'waiting' : 'refused';
    }

    private _isWaiting(object: DataObject): boolean {
        const { table, objid } = object;
        const uuid = object.HasUuid ? object._uuid : null;
        return this._sync.Changes.some(
            ({ entrynfo }) =>
                entrynfo.table === table &&
                ((!!objid && entrynfo.objid === objid) || (!!uuid && entrynfo._uuid === uuid)),
        );
    }
}
