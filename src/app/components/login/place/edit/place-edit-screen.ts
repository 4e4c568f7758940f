/*
 * Switches between the settings pages of a venue, each loaded only when it is first visited. A
 * request for a page, from a button or from the view service, runs through OnTab, which checks
 * that the page may open, asks leave to change the view, and then marks it as current and visited.
 * Visited pages stay drawn, so what was entered in them is kept while another one shows. Closing
 * and panel requests of the pages go out through one output.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, OnInit, Output, Type, inject } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Place } from '../../../../modules/model/place';
import type { User } from '../../../../modules/model/user';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiHidden } from '../../../common/ui-hidden/ui-hidden';
import { UiLate } from '../../../common/ui-late/ui-late';
import { PANELS } from '../shell/panels';
import { UiActivation } from '../ui-activation/ui-activation';

/**
 * One page as PAGES describes it; the name is what OnTab and the view service go by.
 */
interface Page {
    readonly name: string;
    /** How its elements are named. */
    readonly id: string;
    /**
     * A function, so that the code of a page is fetched on demand and not along with this screen.
     */
    readonly load: () => Promise<Type<unknown>>;
    /** Without a button it is opened from another page. */
    readonly button?: { readonly title: string; readonly icon: string; readonly onlyMobile?: boolean };
}

const INFO = 'placeinfo';
/**
 * The order here is the order of the buttons and of the drawn pages.
 */
const PAGES: readonly Page[] = [
    {
        name: INFO,
        id: 'info',
        load: () => import('./tab-info/tab-info').then(file => file.TabInfo),
        button: { title: '@place_placeinfo_tab', icon: 'settings-outline' },
    },
    {
        name: 'accounts',
        id: 'account',
        load: () => import('./tab-account/tab-account').then(file => file.TabAccount),
    },
    {
        name: 'deviceinfo',
        id: 'device',
        load: () => import('./tab-device/tab-device').then(file => file.TabDevice),
        button: { title: '@place_deviceinfo_tab', icon: 'desktop-outline' },
    },
    {
        name: 'reports',
        id: 'reports',
        load: PANELS['ui-tab-reports'],
        // A wide screen has the reports beside the settings.
        button: { title: '@place_reports_tab', icon: 'bar-chart-outline', onlyMobile: true },
    },
];

/** The settings of a venue. One that was never saved has only the page that creates it. */
@Component({
    selector: 'ui-place-edit',
    imports: [IonIcon, UiActivation, UiHidden, UiLate],
    templateUrl: './place-edit-screen.html',
    styleUrl: '../place-tabs.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PlaceEditScreen extends languageSupport implements OnInit {
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    /**
     * Handed to whichever page is loaded late; arrow functions keep them bound to this screen.
     */
    protected readonly outputs = {
        onClose: () => this.OnClose(),
        onPanel: (request: PanelRequest) => this.OnPanel(request),
    };
    /**
     * Null until the first page is granted, so that the opening call for INFO isn't taken for a
     * repeat.
     */
    private _tab: string | null = null;
    /** Pages are made on their first visit, and then kept. */
    private readonly _view = new Set<string>();

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged);
        this.Follow(this.view.OnTabChanged, tab => void this.OnTab(tab));
        // User and place are inputs, unset in the constructor, hence the functions that fetch them
        // later.
        this.FollowHeld(
            () => this.user,
            user => user.OnRefresh,
        );
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PLACE'),
        );
    }

    ngOnInit(): void {
        // INFO opens for an unsaved venue too, where it is the only page that _exists lets
        // through.
        void this.OnTab(INFO);
    }

    protected get pages(): readonly Page[] {
        // Checked again for each drawing, so a visited page shows only while the venue is one that
        // can have it.
        return PAGES.filter(({ name }) => this._view.has(name) && this._exists(name));
    }

    protected get buttons(): readonly Page[] {
        // A narrow view gets three buttons, a wide one two: reports is for mobile only, and
        // accounts has no button at all.
        return PAGES.filter(({ button }) => button && (!button.onlyMobile || this.view.Mobile));
    }

    protected isCurrent({ name }: Page): boolean {
        return this._tab === name;
    }

    /** It is in view: a hidden report reckons nothing. */
    protected isActive(page: Page): boolean {
        return this.isCurrent(page) && this.view.Mode === 'EDIT';
    }

    async OnTab(tab: string): Promise<void> {
        // The cheap checks come first, so that nobody is asked about unsaved input for a page that
        // is already open, unknown or not yet to be had.
        if (tab === this._tab || !PAGES.some(({ name }) => name === tab) || !this._exists(tab)) return;
        // An open form may refuse here, and then the current page stays as it is.
        if (!(await this.view.GrantViewChange())) return;
        this._tab = tab;
        this._view.add(tab);
        // Neither the tab nor the set is a signal, so the change has to be drawn by hand.
        this.Redraw();
    }

    OnPanel(request: PanelRequest): void {
        this.onPanel.emit(request);
    }

    OnClose(): void {
        // Leaves the settings by asking for the plain view of the venue in the main column.
        this.OnPanel({ main: 'view' });
    }

    private _exists(tab: string): boolean {
        return tab === INFO || this.place.IsCommited;
    }
}
