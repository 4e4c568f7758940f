import { NgTemplateOutlet } from '@angular/common';
import {
    ChangeDetectionStrategy,
    Component,
    Injector,
    OnDestroy,
    afterNextRender,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { distinctUntilChanged, map, merge, startWith, type Subscription } from 'rxjs';
import { alertService } from '../../../../modules/common/alert-service';
import { backService } from '../../../../modules/common/back-service';
import { insist } from '../../../../modules/common/insist';
import { languageSupport } from '../../../../modules/common/language-support';
import { toastService } from '../../../../modules/common/toast-service';
import { IonMenu, IonMenuButton } from '../../../../modules/common/toolkit';
import { dataService } from '../../../../modules/data-service';
import type { Place } from '../../../../modules/model/place';
import type { PayAccount } from '../../../../modules/model/pay-account';
import { priceParts, toCents } from '../../../../modules/model/values/price-parts';
import type { Ticket } from '../../../../modules/model/ticket';
import { isEdited } from '../../../../modules/model/orders/ticket-copy';
import type { User } from '../../../../modules/model/user';
import { printService } from '../../../../modules/print-service';
import { syncService } from '../../../../modules/sync-service';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { askToLose } from '../../../common/ask-to-lose';
import { clockText } from '../../../common/date-texts';
import { IonIcon } from '../../../common/staff-icons';
import { UiHidden } from '../../../common/ui-hidden/ui-hidden';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiLate } from '../../../common/ui-late/ui-late';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import { loadCashDialog } from '../../../model/ticket/cash-asking';
import { UserMenu } from '../../user-menu/user-menu';
import { grantedReload } from '../../granted-reload';
import { loadUserEdit } from '../../load-user-edit';
import { SidePanel } from '../../../common/side-panel';
import { deletedVenue } from './deleted-venue';
import { printOrders } from './late-printing';
import { latePayments } from './late-payments';
import { LoadingGate } from './loading-gate';
import { PanelLayers } from './panel-layers';
import { PanelState } from './panel-state';
import type { PanelName } from './panels';
import { UiPanel } from './ui-panel/ui-panel';
import { undecidedOrders } from './undecided-orders';
import { UnsentOrders } from './unsent-orders';

const RENDERED_MS = 1_000;
/** The order screens are made before the first order, but not while somebody already taps on the tables. */
const CART_MS = 5_000;
const MENU_MS = 500;
/** The second column has its new width by then. */
const COLUMN_MS = 500;
const LAST_STAGE = 7;
/** A load that takes longer offers the way out. */
const LATE_MS = 3_000;

/** The venue: it holds every panel, and shows those that the panels ask for. */
@Component({
    selector: 'ui-place',
    imports: [
        IonIcon,
        IonMenu,
        IonMenuButton,
        NgTemplateOutlet,
        UiHidden,
        UiImage,
        UiLate,
        UiPanel,
        UiTitleBar,
        SidePanel,
        UserMenu,
    ],
    templateUrl: './place-screen.html',
    styleUrls: ['../../../common/side-panel.css', './place-screen.css'],
    host: { '[class.mobile]': 'view.Mobile' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PlaceScreen extends languageSupport implements OnDestroy {
    private readonly _sync = inject(syncService);
    /** The printing gets ready when it is created: the venue comes first. */
    private readonly _injector = inject(Injector);
    /** What was paid here for accounts that another device had settled already. */
    private readonly _settled = new Map<PayAccount, number>();
    private readonly _printing = insist(() => import('../../../model/ticket/ticket-printing'));
    private readonly _toast = inject(toastService);
    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    protected readonly view = inject(viewService);
    private readonly _mayReload = grantedReload();
    private readonly _decideOrders = undecidedOrders();
    private readonly _tellLate = latePayments();

    protected readonly panels = new PanelState();
    private readonly _layers = new PanelLayers(inject(backService), () => this._onBack());
    private readonly _unsent = new UnsentOrders(inject(backService), this._alert, this);
    protected readonly editor = { load: loadUserEdit, outputs: { onClose: () => this.CloseUser() } };
    protected readonly _edituser = signal(false);
    protected readonly _late = signal(false);
    private readonly _gate = new LoadingGate(this._sync, () => this._onLoaded());
    private readonly _visible = new Set<string>();
    private readonly _menu = viewChild(IonMenu);
    private readonly _ready = new Set<PanelName>();
    private _tab: { panel: PanelName; name: string } | null = null;
    private _rendered = false;
    private _menuEnd?: Subscription;
    /** Something lay over the ticket list when the request under way came. */
    private _covered = false;

    constructor() {
        super();
        const { place, user } = this;
        this.Follow(merge(this._sync.OnRefreshStage, this._sync.OnRefreshPercent), () => this._gate.Check());
        this.Follow(merge(this.view.OnViewChanged, this.view.OnOnline, this.view.OnTheme));
        for (const shown of [place, user]) if (shown) this.Follow(shown.OnRefresh);
        if (place) {
            const leaveDeleted = deletedVenue();
            this.Follow(place.OnRefresh.pipe(startWith(null)), () => void leaveDeleted(place));
            this.Follow(place.OnCartChange.pipe(startWith(null)), () => this._unsent.Check(place));
            this.Follow(place.OnPaidTwice, news => this._tellPaidTwice(news));
            this.Follow(place.OnBackTwice, news => this._tellBackTwice(news));
            this.Follow(place.OnOtherAccount, news => this._tellOtherAccount(news));
            // Somebody who has left the staff may have sent what they had sold.
            this.Follow(place.OnTargetRefresh('STAFF'), () => {
                if (!this.IsLoading) void this._decideOrders(place, user);
            });
            // Another sum of an old closing follows from a ticket, and is not told as news of the till.
            this.Follow(merge(place.OnTargetRefresh('TILL'), place.OnTargetRefresh('TICKET')), () => {
                if (!this.IsLoading) void this._tellLate(place, user);
            });
        }
        this.Follow(
            this._data.Clock.OnOneSecondTick.pipe(
                map(() => this._time),
                distinctUntilChanged(),
            ),
        );
        this.Follow(this.view.OnRightChanged, () => this.Later(COLUMN_MS, () => this.view.Refresh()));
        this._gate.Check();
        this.Later(LATE_MS, () => this._late.set(true));
        void this.OnPanel({ main: place?.ToInsert ? 'edit' : 'view', scnd: null, args: null });
    }

    ngOnDestroy(): void {
        this._gate.OnDestroy();
        this._layers.Show(0);
        this._unsent.End();
        console.log('[INITIALIZING] Place has been released');
    }

    get user(): User | null {
        return this._data.user;
    }

    get place(): Place | null {
        return this._data.place;
    }

    // Loading

    get IsLoading(): boolean {
        return this._gate.IsLoading;
    }

    get IsRendered(): boolean {
        return this._rendered;
    }

    get LoadStage(): number {
        return this._sync.LoadStage;
    }

    get loadPercent(): number {
        return this._sync.LoadPercent.act;
    }

    protected get stageText(): string {
        // What this device keeps of the venue takes a moment to come.
        if (!this.view.IsOnline && !this.LoadStage && this._late()) return this.tr('@place_load_needs_network');
        return this.tr(`@load_stage_${Math.min(this.LoadStage, LAST_STAGE)}`);
    }

    get View(): 'LOADING' | 'VIEW' | 'EDIT' | 'CART' | null {
        return this.IsLoading ? 'LOADING' : this.view.Mode;
    }

    /** The money has to go back, and only who took it can give it back. */
    private _tellPaidTwice({ ticket, order }: { ticket: Ticket; order: Ticket | null }): Promise<void> {
        const { account, paidon, price } = ticket;
        if (account && paidon) return this._tellSettledTwice(account, price);
        const amount = [order?.ToRefund?.replace('.', ',') ?? '', this.tr('@currency')];
        return this._alert.Tell(
            this.tr('@ticket_paid_meanwhile_title'),
            order
                ? this.tr('@ticket_paid_partly', [ticket.OrderNo ?? '', ...amount, order.OrderNo ?? ''])
                : this.tr('@ticket_paid_twice', [ticket.OrderNo ?? '']),
        );
    }

    /** All orders of the account are told at once, by what they cost together. */
    private async _tellSettledTwice(account: PayAccount, price: number | null): Promise<void> {
        const isFirst = !this._settled.has(account);
        this._settled.set(account, toCents((this._settled.get(account) ?? 0) + (price ?? 0)));
        if (!isFirst) return;
        await Promise.resolve();
        const amount = priceParts(this._settled.get(account)!).Str;
        this._settled.delete(account);
        const values = [account.name ?? '', amount, this.tr('@currency')];
        await this._alert.Tell(this.tr('@ticket_paid_meanwhile_title'), this.tr('@account_paid_twice', values));
    }

    private _tellBackTwice({ ticket, amount }: { ticket: Ticket; amount: number }): Promise<void> {
        const values = [ticket.OrderNo ?? '', priceParts(amount).Str, this.tr('@currency')];
        return this._alert.Tell(this.tr('@ticket_back_twice_title'), this.tr('@ticket_back_twice', values));
    }

    /** Nobody else knows that two customers were meant: one of them would pay for the other. */
    private _tellOtherAccount({ ticket, meant }: { ticket: Ticket; meant: PayAccount }): Promise<void> {
        const values = [ticket.OrderNo ?? '', ticket.account?.name ?? '', meant.name ?? ''];
        return this._alert.Tell(this.tr('@account_other_title'), this.tr('@account_other_message', values));
    }

    private _onLoaded(): void {
        console.log('[PLACE] is now loaded!');
        const place = this.place!;
        const printing = this._printing.then(({ ticketPrinting }) => this._injector.get(ticketPrinting));
        void printOrders(place, printing, () => this._toast.ShowAlert('danger', this.tr('@print_waiting')));
        this.Redraw();
        this.Later(RENDERED_MS, () => this.OnRendered());
        void this._decideOrders(place, this.user).then(() => this._tellLate(place, this.user));
    }

    OnRendered(): void {
        if (!this._rendered) console.log('[PLACE] is now rendered!');
        this._rendered = true;
        this.Redraw();
        this.Later(0, () => this.SetVisible('ui-tab-tickets'));
        // Every order needs it, and the device may be without a network by then.
        void insist(loadCashDialog);
        // Somebody was changing an order when the page ended.
        const ticket = this.place?.cart.find(({ CopyOf }) => CopyOf);
        if (ticket && !this.panels.Depth) void this.OnPanel({ main: 'cart', scnd: null, args: { ticket } });
        this.Later(CART_MS, () => this.SetVisible('_cart_visible'));
    }

    // Panels

    /** Every request of a panel comes here. False when an editor keeps its unsaved changes. */
    async OnPanel(request: PanelRequest): Promise<boolean> {
        if (this.panels.IsOvertaken(request)) return true;
        const isGranted = (await this.view.GrantViewChange()) && (await this._mayLeaveCopy(request));
        if (isGranted) this._OnPanel(request);
        else console.log('[ON-PANEL] Operation cancelled by user');
        return isGranted;
    }

    /** What was changed on an order that was sent waits for nobody: left without being sent, it is lost. */
    private async _mayLeaveCopy({ main }: PanelRequest): Promise<boolean> {
        const copy = this.panels.Cart;
        if (!main || main === 'cart' || !copy?.CopyOf || !this.place?.cart.includes(copy)) return true;
        if (isEdited(copy) && !(await askToLose(this._alert, this))) return false;
        this.place.DelCart(copy);
        return true;
    }

    _OnPanel(request: PanelRequest): void {
        this._covered = this.panels.IsOpen;
        this.panels.Apply(request);
        this._layers.Show(this.panels.Depth);
        if (request.main && this.panels.Mode) this.view.Mode = this.panels.Mode;
        this.view.Panel = this.panels.Published;
        this.Redraw();
        request.sync?.();
        this._covered = false;
        // The column stays when its panel closes: the ticket list then shows there.
        if (this.view.Desktop && this.panels.NeedsRight) this.view.RightPanel = true;
    }

    /** An order that is left stays in the cart of its table; a venue that was never saved has nothing behind it. */
    private _onBack(): Promise<unknown> {
        return this.place?.ToInsert ? this.OnClose() : this.OnPanel(this.panels.Behind);
    }

    /** The ticket list was asked for: it opens from behind what covered it, and closes when it was in view. */
    OnRight(): void {
        this.view.RightPanel = this._covered || !this.view.RightPanel;
    }

    get ShowRight(): boolean {
        return this.view.RightPanel || this.panels.NeedsRight;
    }

    /** Costly parts are made when they are first shown, and then only hidden. */
    IsVisible(key: string, isShown = false): boolean {
        if (isShown) this._visible.add(key);
        return this._visible.has(key);
    }

    SetVisible(key: string): void {
        this._visible.add(key);
        this.Redraw();
    }

    protected OnReady(panel: PanelName): void {
        this._ready.add(panel);
        this._publishTab();
    }

    /** A tab is published once its panel is there to hear of it. */
    private _openTab(panel: PanelName, name: string): void {
        this._tab = { panel, name };
        this._publishTab();
    }

    private _publishTab(): void {
        if (!this._tab || !this._ready.has(this._tab.panel)) return;
        this.view.Tab = this._tab.name;
        this._tab = null;
    }

    // The header and the menu

    get TopMessage(): 'SWUPDATE' | 'OFFLINE' | null {
        if (this.view.SwUpdate) return 'SWUPDATE';
        return this.view.IsOnline ? null : 'OFFLINE';
    }

    get Clock(): { Hours: string; Minutes: string } {
        const [Hours, Minutes] = clockText(new Date()).split(':');
        return { Hours, Minutes };
    }

    protected get _time(): string {
        return `${this.Clock.Hours}:${this.Clock.Minutes}`;
    }

    OnMenu(action: string): void {
        switch (action) {
            case 'edituser':
                return this.OpenUser();
            case 'editplace':
                return void this.EditMode('placeinfo');
            case 'viewtill':
                return void this.ViewTill();
            case 'placeaccounts':
                return void this.ViewAccounts();
            case 'opendrawer':
                return this.OpenDrawer();
            case 'placeorder':
            case 'placetickets':
            case 'placeproducts':
            case 'placeoffers':
            case 'placewaiters':
                return void this.ViewMode(action);
        }
    }

    ViewTill(): Promise<boolean> {
        return this.OnPanel({ main: 'view', scnd: 'cash', args: { cash: true } });
    }

    ViewAccounts(): Promise<boolean> {
        return this.OnPanel({ main: 'view', scnd: 'account', args: { account: true } });
    }

    async EditMode(tab: string): Promise<void> {
        if (await this.OnPanel({ main: 'edit', scnd: null, args: null })) this._openTab('ui-place-edit', tab);
    }

    async ViewMode(tab: string): Promise<void> {
        const isElsewhere = this.View !== 'VIEW';
        if (!(await this.OnPanel({ main: 'view', scnd: null, args: null }))) return;
        this._openTab('ui-place-view', tab);
        // The tab itself only turns the column over, which may have been open already.
        if (tab === 'placetickets' && this.view.Desktop && isElsewhere)
            this.Later(0, () => (this.view.RightPanel = true));
    }

    OpenDrawer(): void {
        const device = this.place?.printsvc?.MainPrinter;
        if (device) void this._injector.get(printService).OpenDrawer('place-menu', this.place!, device);
        else this._toast.ShowAlert('danger', this.tr('@no_printer_error'));
    }

    OpenUser(): void {
        this._edituser.set(true);
    }

    CloseUser(): void {
        this._edituser.set(false);
        // It was opened from the menu, which has closed since.
        afterNextRender(() => this.FocusMenuButton(), { injector: this._injector });
    }

    async OnClose(): Promise<void> {
        if (!(await this.view.GrantViewChange())) return;
        await this._data.SetPlace(null);
        this.view.Theme = 'dark';
        this.view.View = 'USER';
    }

    /** Loads the page anew under an address of its own, so that the version that waits starts. */
    async OnUpdate(): Promise<void> {
        if (!(await this._mayReload(this.place))) return;
        const address = new URL(location.href);
        address.searchParams.set('_', String(Date.now()));
        location.assign(address);
    }

    protected CloseMenu(): void {
        void this._menu()?.close();
        this.OnMenuClosed();
    }

    /** The keyboard goes on where it opened the menu. */
    protected FocusMenuButton(): void {
        const buttons = [...document.querySelectorAll('ion-menu-button')];
        // The tabs that rest are laid out as well.
        const shown = buttons.find(button => !button.closest('[hidden]') && button.getClientRects().length);
        shown?.shadowRoot?.querySelector('button')?.focus();
    }

    /** The toolkit ignores a menu that is told to close while it still opens. */
    OnMenuClosed(): void {
        this.KeepMenu();
        this._menuEnd = this.Later(MENU_MS, async () => {
            const menu = this._menu();
            if (await menu?.isOpen()) await menu!.close(false);
        });
    }

    /** Whoever opens the menu again meanwhile wants to see it. */
    protected KeepMenu(): void {
        this._menuEnd?.unsubscribe();
    }
}
