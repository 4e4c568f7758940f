/*
 * Shows the active staff of a place as tiles, with one more tile for the owner to invite somebody.
 * Each staff refresh of the place filters and sorts its waiters and merges them into Waiters,
 * which the template reads. Choosing a tile and inviting both end in OnSelect, which asks through
 * onPanel for the waiter editor. The tab itself saves nothing.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { compareTexts } from '../../../../../modules/common/compare-texts';
import { languageSupport } from '../../../../../modules/common/language-support';
import { dataService } from '../../../../../modules/data-service';
import { DataList } from '../../../../../modules/model/base/data-list';
import type { Place } from '../../../../../modules/model/place';
import { User } from '../../../../../modules/model/user';
import { Waiter } from '../../../../../modules/model/waiter';
import type { PanelRequest } from '../../../../../modules/view-service';
import { IonIcon } from '../../../../common/staff-icons';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import { UiWaiterThumbnail } from '../../../../model/waiter/ui-thumb/ui-waiter-thumb';

/** Who works in the venue. */
@Component({
    selector: 'ui-tab-waiters',
    imports: [IonIcon, UiPanelBar, UiWaiterThumbnail],
    template: `
        <ui-panel-bar [title]="tr('@place_waiters_title', [Waiters.length])">
            <ion-icon class="zb-icon sign" name="people-outline" aria-hidden="true" />
        </ui-panel-bar>
        @if (Waiters.length) {
            <div class="zb-scroll zb-grid">
                @for (waiter of Waiters; track waiter) {
                    <ui-waiter-thumbnail
                        data-id="tabwaiters-waiter-thumb"
                        [waiter]="waiter"
                        (onSelect)="OnSelect(waiter)"
                    />
                }
                @if (IsOwner) {
                    <ui-waiter-thumbnail data-id="tabwaiters-waiter-thumb" (onSelect)="OnCreate()" />
                }
            </div>
        } @else {
            <button
                type="button"
                class="zb-notice"
                data-id="tabwaiters-empty-warning"
                data-state="calling"
                [disabled]="!IsOwner"
                (click)="OnCreate()"
            >
                <ion-icon class="zb-icon" name="people-outline" aria-hidden="true" />
                <b>{{ tr('@place_waiters_empty_title') }}</b>
                <span>{{ tr('@place_waiters_empty_message') }}</span>
            </button>
        }
    `,
    styleUrl: '../card-tab.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabWaiter extends languageSupport {
    @Input() active = false;
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    private readonly _data = inject(dataService);
    /**
     * One array for the life of the component. The list below wraps it and merges into it, so it
     * must not be replaced: the template would then show an array that gets no more updates.
     */
    readonly Waiters: Waiter[] = [];
    private readonly _list = new DataList(this.Waiters);

    constructor() {
        super();
        // The place is read through a function because inputs are not set yet in the constructor.
        // Inactive people are dropped before merging, so somebody whose status changes leaves the
        // list with the next refresh.
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('STAFF'),
            ({ waiters }) =>
                this._list.merge(
                    waiters.filter(({ IsActive }) => IsActive),
                    byName,
                ),
        );
    }

    /**
     * Decides whether the tile for inviting is drawn and, with nobody on the list, whether the
     * notice can be pressed.
     */
    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    /** Nobody joins the venue before the editor has sent the invitation. */
    OnCreate(): void {
        // Both objects start with a null id and are not added to the waiters of the place here.
        // The user gets 'PA' while the waiter gets 'AC', and the user takes over the current
        // language.
        const user = Object.assign(new User(null, this._data), { lang: this._lang.GetLanguage(true), status: 'PA' });
        this.OnSelect(Object.assign(new Waiter(null, this._data), { user, place: this.place, status: 'AC' }));
    }

    OnSelect(waiter: Waiter): void {
        this.onPanel.emit({ scnd: 'waiter', args: { waiter } });
    }
}

/**
 * Equal names fall through to the date, the earlier one first: created at 1000 and 5000 gives
 * -4000. A null date counts as 0 and so comes before the others.
 */
function byName(one: Waiter, other: Waiter): number {
    return compareTexts(one.user?.fullname, other.user?.fullname) || Number(one.created) - Number(other.created);
}
