/*
 * Draws the tickets tab of a place: a chooser with filter options, the recent orders, older ones
 * with something left to do, and one ticket opened over the list. Ticket changes, sync progress
 * and the minute tick end in _refresh, which has TicketLists sort the tickets and then runs
 * _filter; a changed filter runs _filter alone. The result lies in _visible, from which cards and
 * oldCards cut as many as _cards allows. ShowMore raises that number step by step, so nothing is
 * drawn before its first call.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    SimpleChanges,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { Subscription } from 'rxjs';
import { backCloses } from '../../../../../modules/common/back-service';
import { languageSupport } from '../../../../../modules/common/language-support';
import { dataService } from '../../../../../modules/data-service';
import type { Place } from '../../../../../modules/model/place';
import { type QrCode, byNumber } from '../../../../../modules/model/qr-code';
import type { Ticket } from '../../../../../modules/model/ticket';
import type { User } from '../../../../../modules/model/user';
import { syncService } from '../../../../../modules/sync-service';
import { PanelRequest, viewService } from '../../../../../modules/view-service';
import { IonIcon } from '../../../../common/staff-icons';
import { UiHidden } from '../../../../common/ui-hidden/ui-hidden';
import { UiMore } from '../../../../common/ui-more/ui-more';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import { PickerOption, PickerValue } from '../../../../common/ui-picker/picker-option';
import { UiPicker } from '../../../../common/ui-picker/ui-picker';
import { UiTicketThumbnail } from '../../../../model/ticket/ui-ticket-thumbnail/ui-ticket-thumbnail';
import { UiTicketView } from '../../../../model/ticket/ui-ticket-view/ui-ticket-view';
import { TicketLists } from './ticket-lists';

type Chooser = 'all' | 'opn' | 'cls';

/** An order with its place in the whole list. */
interface Card {
    readonly ticket: Ticket;
    /**
     * The index before filtering: if the second of three tickets is filtered out, the others keep
     * 0 and 2.
     */
    readonly at: number;
}

/** So many cards are drawn in one step, the first after the frame around them. More follow while their end is in view. */
const CARDS = 2;
/** While thousands of older tickets arrive. */
const LOADING_MS = 1_000;

/**
 * These go through patchValue, so the table and the box for cancelled orders, which are not named
 * here, stay as the person left them. "opn" sets rdy and pay too, because opn alone lets open
 * orders through only where IsDirect holds; elsewhere rdy and pay decide.
 */
const CHOICES: Readonly<Record<Chooser, object>> = {
    all: { all: true, opn: false, rdy: false, pay: false, cls: false },
    opn: { all: false, opn: true, rdy: true, pay: true, cls: false },
    cls: { all: false, opn: false, rdy: false, pay: false, cls: true },
};

/** The orders of the last hours, and whichever older ones are still open. One of them may lie over the list. */
@Component({
    selector: 'ui-tab-tickets',
    imports: [IonIcon, ReactiveFormsModule, UiHidden, UiMore, UiPanelBar, UiPicker, UiTicketThumbnail, UiTicketView],
    templateUrl: './tab-tickets.html',
    styleUrl: './tab-tickets.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabTickets extends languageSupport implements OnChanges {
    @Input() active = false;
    @Input() user: User | null = null;
    @Input({ required: true }) place!: Place;
    @Input() ticket: Ticket | null = null;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    private readonly _sync = inject(syncService);
    private readonly _scroll = viewChild.required<ElementRef<HTMLElement>>('scroll');

    protected readonly selected = signal<Ticket | null>(null);
    /**
     * Carries the plain input active as a signal. While the tab is hidden, going back must not
     * close its ticket.
     */
    private readonly _isShown = signal(false);
    protected readonly Chooser = signal<Chooser>('opn');
    protected readonly ShowOptions = signal(false);
    protected readonly choosers = ['all', 'opn', 'cls'] as const;
    protected readonly filterForm = new FormGroup({
        tbl: new FormControl<PickerValue | null>(null),
        all: new FormControl(false, { nonNullable: true }),
        opn: new FormControl(true, { nonNullable: true }),
        rdy: new FormControl(true, { nonNullable: true }),
        pay: new FormControl(true, { nonNullable: true }),
        ccl: new FormControl(false, { nonNullable: true }),
        cls: new FormControl(false, { nonNullable: true }),
    });
    protected TableFilter: PickerOption[] = [];

    /**
     * Called when a watched ticket reports a change. Its stored facts are gone by then, and the
     * next Update reads them anew.
     */
    private readonly _lists = new TicketLists(() => this._refreshSoon());
    /** What the filter lets through, recent and old. */
    private _visible: { recent: readonly Card[]; old: readonly Card[] } = { recent: [], old: [] };
    /**
     * The limit for recent and old cards together.
     */
    private _cards = 0;
    /**
     * The refresh that is planned, or null when there is none.
     */
    private _waiting: Subscription | null = null;

    constructor() {
        super();
        backCloses(
            () => this._isShown() && this.selected() !== null,
            () => this.SelectTicket(null),
        );
        this.Follow(this._sync.OnRefreshPercent, () => this._refreshSoon());
        // Time alone turns a recent order into an old one, without any event from the ticket.
        this.Follow(inject(dataService).Clock.OnOneMinuteTick, () => this._refresh());
        // The facts about the tickets do not depend on the filter, so they need not be read again.
        this.Follow(this.filterForm.valueChanges, () => this._filter());
        // Inputs are not set yet while the constructor runs, hence the function that reads the
        // place later.
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('TICKET'),
            () => this._refreshSoon(),
        );
        let place: Place | null = null;
        this.FollowHeld(
            () => this.place,
            held => held.OnCart,
            held => {
                // The first call for a place only notes it; a later one for the same place closes
                // the open ticket. Changing to another place therefore closes nothing by itself.
                if (place === held) this.SelectTicket(null);
                place = held;
            },
        );
    }

    ngOnChanges({ ticket }: SimpleChanges): void {
        this._isShown.set(this.active);
        // Only a change of this input counts. Otherwise a new value of active would throw away the
        // ticket that the person has opened.
        if (ticket) this.selected.set(this.ticket);
    }

    override OnDestroy(): void {
        super.OnDestroy();
        // The watches on single tickets belong to the lists and would go on calling this
        // component.
        this._lists.OnDestroy();
    }

    // What is shown

    /** Where nobody pays later and nobody follows the preparation, there is nothing to choose from. */
    get CanApplyFilters(): boolean {
        return !(this.place.IsPrepay && this.place.IsDirect);
    }

    get IsLoading(): boolean {
        return !this._sync.IsStageReady || this._sync.LoadPercent.pst < 1;
    }

    get Loaded(): number {
        // A share of 0.426 gives 43. With 0.996 this already reads 100 while IsLoading is still
        // true.
        return Math.round(this._sync.LoadPercent.pst * 100);
    }

    protected get title(): string {
        const { ActiveLength } = this;
        return ActiveLength ? this.tr('@place_tickets_title', [ActiveLength]) : this.tr('@place_tickets_empty_title');
    }

    get ActiveLength(): number {
        // Counts the recent orders that passed the filter, drawn or not. Old ones do not enter the
        // title.
        return this._visible.recent.length;
    }

    protected get cards(): readonly Card[] {
        return this._visible.recent.slice(0, this._cards);
    }

    protected get oldCards(): readonly Card[] {
        if (this.IsLoading || this.Chooser() !== 'opn' || !this.CanApplyFilters) return [];
        // With 6 cards allowed and 5 recent ones, 1 old card follows. Math.max matters when fewer
        // are allowed: 2 - 5 is -3, and slice(0, -3) would draw all old ones but the last three.
        return this._visible.old.slice(0, Math.max(0, this._cards - this.ActiveLength));
    }

    // What a person does

    SelectTicket(ticket: Ticket | null): void {
        if (ticket === this.selected()) return;
        this.selected.set(ticket);
        // The venue could not ask for the same ticket again.
        if (!ticket && this.ticket) this.onPanel.emit({ scnd: null, args: null });
    }

    OnChooseTickets(option: Chooser): void {
        // Has to come before patchValue, which runs _filter at once, and _filter reads Chooser to
        // pick the order of the list.
        this.Chooser.set(option);
        this.filterForm.patchValue(CHOICES[option]);
        // The new list starts empty and at its top; ShowMore fills it again.
        this._cards = 0;
        this._scroll().nativeElement.scrollTop = 0;
    }

    OnFilterOptions(): void {
        // The tables are gathered on opening and stay the same until the options are opened again.
        if (!this.ShowOptions()) this.TableFilter = this._tables();
        this.ShowOptions.update(isOpen => !isOpen);
    }

    protected get HasMore(): boolean {
        return this._cards < this.ActiveLength + this._visible.old.length;
    }

    protected ShowMore(): void {
        this._cards += CARDS;
        this.Redraw();
    }

    /** The tables that have tickets, after the bar. */
    private _tables(): PickerOption[] {
        const tables = new Set(this.place.tickets.map(({ qrcode }) => qrcode));
        // A ticket without a qrcode counts for the bar. The value 0 is also what IsIn looks for
        // with such a ticket.
        const bar = tables.has(null) ? [{ value: 0, text: this.tr('@place_ticket_filter_table_bar') }] : [];
        const numbered = [...tables].filter(table => table !== null).sort(byNumber);
        const text = ({ number }: QrCode) => this.tr('@place_ticket_filter_table_number', [number ?? '']);
        return [...bar, ...numbered.map(table => ({ value: table.objid, text: text(table) }))];
    }

    // Keeping up

    /** Many tickets may change in one step. */
    private _refreshSoon(): void {
        // A planned refresh is kept and not put off: a hundred changes in a row cause one refresh,
        // and a steady stream of them while loading cannot push it further away.
        this._waiting ??= this.Later(this.IsLoading ? LOADING_MS : 0, () => this._refresh());
    }

    private _refresh(): void {
        // The minute tick comes here directly, so a refresh still planned is dropped, as this one
        // does its work.
        this._waiting?.unsubscribe();
        this._waiting = null;
        // Update stops reading after a few milliseconds when many tickets are new. The rest
        // follows in a later step, and what is known so far is shown meanwhile.
        if (!this._lists.Update(this.place.tickets)) this._waiting = this.Later(0, () => this._refresh());
        this._filter();
    }

    private _filter(): void {
        const { tbl, ...filter } = this.filterForm.getRawValue();
        // Null means no limit by table.
        const tables = (tbl?.value as unknown[] | undefined) ?? null;
        const { place, CanApplyFilters } = this;
        // Without a choice of states all that is recent is shown.
        const given = { ...filter, tables, ...(CanApplyFilters ? {} : { opn: false, all: true, ccl: true }) };
        // A ticket whose facts were dropped by a change counts as out until the planned refresh
        // has read it again.
        const isIn = (ticket: Ticket) => this._lists.IsIn(ticket, given, place.IsDirect);
        const cards = (tickets: readonly Ticket[]) =>
            tickets.flatMap((ticket, at) => (isIn(ticket) ? [{ ticket, at }] : []));
        const { recent, closed, old } = this._lists;
        // closed holds the same tickets as recent, sorted by the time of payment or, without one,
        // of the last update.
        this._visible = { recent: cards(this.Chooser() === 'cls' ? closed : recent), old: cards(old) };
        // _visible is a plain field, so OnPush does not notice its new value by itself.
        this.Redraw();
    }
}
