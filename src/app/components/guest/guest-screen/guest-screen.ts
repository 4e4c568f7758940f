/*
 * Shows a guest the house and opens the panels for ordering, paying and calling. The data must be
 * complete first: _load follows the percentage and does its start once, and from then on each
 * refresh of the table or the place goes through _refresh to the calls and the news of ready
 * orders. Panels are loaded through `screens`, report back through `ends`, and share the one
 * `panel` signal, so two of them are not open together; the news of a ready order has a signal of
 * its own. Most getters take a table and a place for granted.
 */
import { ChangeDetectionStrategy, Component, Type, inject, signal } from '@angular/core';
import { dataService } from '../../../modules/data-service';
import { backCloses } from '../../../modules/common/back-service';
import { insist } from '../../../modules/common/insist';
import { languageSupport } from '../../../modules/common/language-support';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { overlayService } from '../../../modules/common/overlay-service';
import { platformService } from '../../../modules/common/platform-service';
import { toastService } from '../../../modules/common/toast-service';
import { guestService } from '../../../modules/guest/guest-service';
import { nearByControl } from '../../../modules/guest/near-by-control';
import type { AskWaiter } from '../../../modules/model/ask-waiter';
import { DataList } from '../../../modules/model/base/data-list';
import {
    hasReceipt,
    isOwnCall,
    isReadyNews,
    openBills,
    pendingOrder,
    sumOfCalls,
} from '../../../modules/model/orders/guest-actions';
import type { Place } from '../../../modules/model/place';
import type { QrCode } from '../../../modules/model/qr-code';
import type { Ticket } from '../../../modules/model/ticket';
import { syncService } from '../../../modules/sync-service';
import { viewService } from '../../../modules/view-service';
import { UiDrawnIcon } from '../../common/first-icons';
import { UiHeard } from '../../common/ui-heard/ui-heard';
import { UiHidden } from '../../common/ui-hidden/ui-hidden';
import { UiLate } from '../../common/ui-late/ui-late';
import { Fact, factsOf } from './guest-facts';

type PanelName = 'order' | 'payment' | 'receipt' | 'waiter' | 'actions';
type Load = () => Promise<Type<unknown>>;

const LINKS = [
    ['homepage', 'home-outline'],
    ['facebook', 'people-outline'],
    ['twitter', 'chatbubble-outline'],
    ['instagram', 'camera-outline'],
    ['tripadvisor', 'compass-outline'],
] as const;

/** The house as a guest at a table sees it, and the ways to order, to call somebody and to pay. */
@Component({
    selector: 'ui-guest',
    imports: [UiDrawnIcon, UiHeard, UiHidden, UiLate],
    templateUrl: './guest-screen.html',
    styleUrl: './guest-screen.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GuestScreen extends languageSupport {
    protected readonly view = inject(viewService);
    private readonly _data = inject(dataService);
    private readonly _sync = inject(syncService);
    private readonly _toast = inject(toastService);
    private readonly _guest = inject(guestService);
    private readonly _near = inject(nearByControl);
    private readonly _overlays = inject(overlayService);

    protected readonly links = LINKS;
    protected readonly panel = signal<PanelName | null>(null);
    protected readonly ShowReady = signal(false);
    protected readonly DownloadWait = signal(false);
    protected readonly percent = signal(0);
    /**
     * Lets one run of OnCallWaiter go at a time, and tells the template through `calling` that it
     * is busy.
     */
    private readonly _calls = new OneAtATime();
    protected readonly calling = this._calls.isBusy;
    protected ticket: Ticket | null = null;
    /** The order panel stays once it was opened. */
    protected hasOrdered = false;

    protected readonly photo = () => import('../../common/ui-image/ui-image').then(file => file.UiImage);
    /**
     * Each entry loads its code when it is called. _load calls them all ahead of time, so that a
     * panel can open later without the network.
     */
    protected readonly screens: Record<PanelName | 'ready', Load> = {
        order: () => import('../panel-order/ui-order').then(file => file.UiOrder),
        payment: () => import('../panel-payment/ui-payment').then(file => file.UiPayment),
        receipt: () => import('../panel-receipt/ui-receipt').then(file => file.UiReceipt),
        waiter: () => import('../panel-waiter/ui-waiter').then(file => file.UiWaiter),
        actions: () => import('../panel-nowaiter/ui-nowaiter').then(file => file.UiNoWaiter),
        ready: () => import('../panel-ready/ui-isready').then(file => file.UiIsReady),
    };
    /**
     * What each panel's close leads to. The receipt just closes, while the others may take back
     * calls, mark requests as seen or go on to the actions.
     */
    protected readonly ends = {
        order: { onClose: (done: boolean) => this.OnEndOrder(done) },
        payment: { onClose: (done: boolean) => this.OnEndPayment(done) },
        receipt: { onClose: () => this.panel.set(null) },
        waiter: { onClose: (cancel: boolean) => void this.OnEndWaiter(cancel) },
        actions: { onClose: () => this.OnEndActions() },
        ready: { onClose: () => this.ShowReady.set(false) },
    };

    /** The calls at the bar that the guest has been shown. */
    private readonly _seen = new Set<AskWaiter>();
    /**
     * The open calls as this screen last knew them. Calls that are taken back leave this list
     * before the table has told of it.
     */
    private _requests: readonly AskWaiter[] = [];
    /**
     * Stays true once set, so a later run of the percentage up to 1 does not start everything
     * again.
     */
    private _isLoaded = false;
    /**
     * True while CheckAskWaiter waits for ControlNearBy, so that refreshes in between do not start
     * it a second time.
     */
    private _isChecking = false;

    constructor() {
        super();
        const platform = inject(platformService);
        void platform.ready().then(() => (platform._isKiosk = false));
        this.Follow(this.view.OnViewChanged);
        this.Follow(this._sync.OnRefreshCompleted);
        // Takes the percentage as it stands, so that data which is already complete does not have
        // to wait for another event.
        this._load(this._sync.LoadPercent.act);
        this.Follow(this._sync.OnRefreshPercent, ({ act }) => this._load(act));
        // The table and the place are handed over as functions, because either may still be null
        // here.
        this.FollowHeld(
            () => this.qrcode,
            table => table.OnRefresh,
            () => this._refresh(),
        );
        this.FollowHeld(
            () => this.place,
            place => place.OnRefresh,
            () => this._refresh(),
        );
        // An order that is left this way waits for its guest.
        backCloses(
            () => this.panel() !== null,
            () => this.panel.set(null),
        );
        // This takes back the guest's own calls. The waiter panel closes at the next check that
        // finds no request left.
        this.Follow(this._near.OnLeft, () => void this.CancelAskWaiter());
    }

    override OnDestroy(): void {
        super.OnDestroy();
        this._near.End();
    }

    get qrcode(): QrCode | null {
        return this._data.qrcode;
    }

    get place(): Place | null {
        return this.qrcode?.place ?? null;
    }

    /**
     * The percentage is a share of one: 0.4 is still loading, 1 is done.
     */
    get IsLoading(): boolean {
        return this.percent() < 1;
    }

    // What is offered

    get Facts(): readonly Fact[] {
        return factsOf(this.place!, this.qrcode!, this.tr('@currency'));
    }

    get PendingTicket(): Ticket | null {
        return pendingOrder(this.qrcode!, this._data.session);
    }

    /** Something was chosen and not sent, or not paid yet. */
    get HasBegun(): boolean {
        // A cart that was opened and left empty does not count as begun.
        return this.PendingTicket !== null || this.place!.cart.some(({ Length }) => Length > 0);
    }

    get CanPayBill(): boolean {
        return openBills(this.qrcode!).length > 0;
    }

    get CanReceipt(): boolean {
        const { session } = this._data;
        return this.qrcode!.tickets.some(ticket => hasReceipt(ticket, session));
    }

    get CanCallWaiter(): boolean {
        return this.place!.TableService;
    }

    get WaiterReason() {
        return sumOfCalls(this._requests)?.reason ?? null;
    }

    /** Nobody comes yet: the server has not heard of the call. */
    get IsUnheard(): boolean {
        return this._guest.IsUnheard(this._requests);
    }

    /** What waits for the guest at the bar. */
    get UserActions(): readonly AskWaiter[] {
        // Empty where waiters come to the tables, since the calls then belong to the waiter panel.
        return this.CanCallWaiter ? [] : this._guest.OpenRequests(this.qrcode!);
    }

    get HasActions(): boolean {
        // Requests that were there at the start, or when the actions panel was closed, are in
        // _seen and do not open it again.
        return this.UserActions.some(request => !this._seen.has(request));
    }

    PlaceLink(key: string): string | null {
        // An empty link counts as none, too.
        return this.place!.GetPlaceLink(key) || null;
    }

    // What the guest does

    async OnViewMenu(): Promise<void> {
        const url = this.PlaceLink('pdfmenu');
        if (!url) return;
        const type = 'application/pdf';
        this.DownloadWait.set(true);
        try {
            const headers = { Accept: type, 'Content-Type': type };
            await this._data.Download(url, `${this.place!.name} -  menu.pdf`, headers, false);
        } catch {
            this._toast.ShowAlert('danger', this.tr('@file_not_found'));
        } finally {
            // Runs after a failed download as well, or the waiting sign would stay.
            this.DownloadWait.set(false);
        }
    }

    OnMakeOrder(): void {
        // The ticket is set before the panel opens, because the order panel works on it.
        this.ticket = this.CreateTicket();
        this.hasOrdered = true;
        this.panel.set('order');
    }

    CreateTicket(): Ticket {
        // An order that is still pending goes on; a new ticket is made when there is none.
        return this.PendingTicket ?? this.place!.CreateTicket(this.qrcode);
    }

    OnEndOrder(done: boolean): void {
        // The actions follow a finished order if something new waits at the bar. An order that was
        // given up leads straight back to the house.
        this.panel.set(done && this.HasActions ? 'actions' : null);
        this.ticket = null;
    }

    OnEndPayment(done: boolean): void {
        this.panel.set(done && this.HasActions ? 'actions' : null);
    }

    OnEndActions(): void {
        // Must come before the panel closes for good: what was on show now counts as seen, so
        // HasActions turns false until another request arrives.
        this._hideActions();
        this.panel.set(null);
    }

    /** Calls a waiter, or shows the call that is open. To find the guest takes a while, and one call is enough. */
    OnCallWaiter(): Promise<void> {
        return this._calls.Do(async () => {
            // The panel stays shut when the guest was not found near or the call was not made.
            if (await this._call()) this.panel.set('waiter');
        });
    }

    private async _call(): Promise<boolean> {
        // A function, because it is asked twice: a call may have arrived while ControlNearBy was
        // waiting, and a second one must not be added.
        const isOpen = () => this._guest.OpenRequests(this.qrcode!).length > 0;
        if (isOpen()) return true;
        if (!(await this.ControlNearBy(true))) return false;
        return isOpen() || this._guest.Call(this.qrcode!);
    }

    async OnEndWaiter(cancel: boolean): Promise<void> {
        this.panel.set(null);
        // Without `cancel` the panel closes and the call stays open.
        if (cancel) await this.ControlNearBy(false);
    }

    // The guest's calls

    /** Follows the guest while somebody is on the way, or takes the calls back when the guest is not there. */
    async ControlNearBy(enable: boolean): Promise<boolean> {
        // Just a yes from Enable ends here. Both a wish to stop and a refused Enable go on below,
        // where following ends and the calls are taken back.
        if (enable && (await this._near.Enable(this.place!))) return true;
        this._near.Disable();
        await this.CancelAskWaiter();
        return false;
    }

    async CheckAskWaiter(): Promise<void> {
        // Merges into a copy, so the list held so far is not changed itself. This is done for
        // venues without table service, too, since WaiterReason and IsUnheard read it.
        this._requests = new DataList([...this._requests]).merge(this._guest.OpenRequests(this.qrcode!));
        if (!this.CanCallWaiter || this._isChecking) return;
        // The last call is gone, answered or taken back, so the panel has nothing to show.
        if (!this._requests.length && this.panel() === 'waiter') this.panel.set(null);
        // Money that staff owe comes to the table, wherever the guest is.
        if (!this._requests.some(isOwnCall)) return this._near.Disable();
        // From here to the end of the wait, further refreshes still update _requests and then
        // return above.
        this._isChecking = true;
        await this.ControlNearBy(true);
        this._isChecking = false;
    }

    async CancelAskWaiter(): Promise<void> {
        // The table tells of a new call a moment later.
        const own = this._guest.OpenRequests(this.qrcode!).filter(isOwnCall);
        // Taken out before the wait for Withdraw, so what the getters tell is right at once.
        // Requests that are not the guest's own stay, such as money that staff owe.
        this._requests = this._requests.filter(request => !own.includes(request));
        if (own.length) await this._guest.Withdraw(own);
        this.Redraw();
    }

    /** Where orders are followed, the guest hears once that one is ready. */
    CheckTicketReady(): void {
        const { session } = this._data;
        // Does nothing for a direct venue, or before there is a session to tell whose tickets
        // these are.
        if (this.place!.IsDirect || !session) return;
        if (this.qrcode!.tickets.some(ticket => isReadyNews(ticket, session))) this.ShowReady.set(true);
    }

    private _refresh(): void {
        // Half-loaded data would look like missing calls, so nothing is checked before the
        // percentage reaches 1.
        if (!this.place || this.IsLoading) return;
        void this.CheckAskWaiter();
        this.CheckTicketReady();
    }

    private _load(part: number): void {
        // Set first, because _refresh below asks IsLoading. At 0.5 this is all that happens. At 1
        // without a place it is too, and since _isLoaded stays false, a later event can still do
        // the start.
        this.percent.set(part);
        if (this._isLoaded || part < 1 || !this.place) return;
        this._isLoaded = true;
        // What was there before is offered in the menu, and does not open by itself.
        this._hideActions();
        this._refresh();
        void this.view.LoadTexts();
        // The phone may lose its network before the first order.
        void insist(this.screens.order)
            .then(() => this._overlays.LoadAhead('modal-away'))
            .then(() => Promise.all(Object.values(this.screens).map(insist)));
    }

    private _hideActions(): void {
        // Adding a request twice does no harm, as _seen is a set.
        for (const request of this.UserActions) this._seen.add(request);
    }
}
