import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    OnInit,
    Output,
    SimpleChanges,
    inject,
} from '@angular/core';
import { merge } from 'rxjs';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Place } from '../../../../modules/model/place';
import type { Ticket } from '../../../../modules/model/ticket';
import type { User } from '../../../../modules/model/user';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiHidden } from '../../../common/ui-hidden/ui-hidden';
import { UiPanel } from '../shell/ui-panel/ui-panel';
import { UiActivation } from '../ui-activation/ui-activation';
import { TABS, Tab } from './tabs';

/** The ticket list stands beside the tabs on a wide screen, and is one of them on a phone. */
const TICKETS = 'placetickets';

/** What staff work with all day: the tables, the orders, and for the owner what the venue sells and who works there. */
@Component({
    selector: 'ui-place-view',
    imports: [IonIcon, UiActivation, UiHidden, UiPanel],
    templateUrl: './place-view-screen.html',
    styleUrl: '../place-tabs.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PlaceViewScreen extends languageSupport implements OnInit, OnChanges {
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;
    /** A ticket to show in the ticket list. */
    @Input() ticket: Ticket | null = null;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();
    /** The column with the ticket list is to open or close. */
    @Output() readonly onRight = new EventEmitter<void>();

    protected readonly view = inject(viewService);

    private _tab: string | null = null;
    /** Tabs are made on their first visit, and then kept. */
    private readonly _created = new Set([TICKETS]);

    constructor() {
        super();
        this.Follow(merge(this.view.OnViewChanged, this.view.OnTheme));
        this.Follow(this.view.OnTabChanged, tab => void this.OnTab(tab));
    }

    ngOnInit(): void {
        this.Follow(merge(this.user.OnRefresh, this.place.OnRefresh));
        if (!this.ticket) void this.OnTab('placeorder');
    }

    /** The shell has asked the open editors already when it hands over a ticket. */
    ngOnChanges({ ticket }: SimpleChanges): void {
        if (ticket && this.ticket) this._show(TICKETS);
    }

    protected get tabs(): readonly Tab[] {
        return this.view.Mobile ? TABS : TABS.filter(({ name }) => name !== TICKETS);
    }

    protected get buttons(): readonly Tab[] {
        const isOwner = this.place.IsOwner(this.user);
        return TABS.filter(({ button }) => button && (!button.onlyOwner || isOwner));
    }

    protected isCreated({ name }: Tab): boolean {
        return this._created.has(name);
    }

    protected isCurrent({ name }: Tab): boolean {
        return this._tab === name;
    }

    InTab(tab: string): boolean {
        return this.view.Mode === 'VIEW' && this._tab === tab;
    }

    async OnTab(tab: string): Promise<void> {
        if (!TABS.some(({ name }) => name === tab)) return;
        if (tab === this._tab && tab !== TICKETS) return;
        if (!(await this.view.GrantViewChange())) return;
        if (this._tab === TICKETS) this.onPanel.emit({ scnd: null, args: null });
        if (tab === TICKETS && this.view.Desktop) {
            this.onPanel.emit({ scnd: null, args: null, sync: () => this.onRight.emit() });
            return;
        }
        this._show(tab);
    }

    OnPanel(request: PanelRequest): void {
        this.onPanel.emit(request);
    }

    private _show(tab: string): void {
        this._created.add(tab);
        this._tab = tab;
        this.Redraw();
    }
}
