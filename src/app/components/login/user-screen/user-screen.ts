/*
 * Lists the venues a user owns or serves, and opens one of them or a new one. `Places` is built by
 * `_list` when first read and then kept; `_followUser` throws it away and subscribes anew to the
 * records it was made from. `SelectPlace` sets the venue before it changes the view. The user
 * editor takes turns with the list through `_view`, while `_edited` stays true once it has been
 * opened.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { Subscription, merge } from 'rxjs';
import { GenericUtils } from '../../../modules/common/generic-utils';
import { languageSupport } from '../../../modules/common/language-support';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { dataService } from '../../../modules/data-service';
import { Place } from '../../../modules/model/place';
import { viewService } from '../../../modules/view-service';
import { IonIcon } from '../../common/staff-icons';
import { UiImage } from '../../common/ui-image/ui-image';
import { UiLate } from '../../common/ui-late/ui-late';
import { UiTitleBar } from '../../common/ui-title-bar/ui-title-bar';
import { confirmedLogout } from '../confirmed-logout';
import { loadUserEdit } from '../load-user-edit';
import { SidePanel } from '../../common/side-panel';

/** The venues in which the user works, and the way to a new one. */
@Component({
    selector: 'ui-user',
    imports: [IonIcon, UiImage, UiLate, UiTitleBar, SidePanel],
    templateUrl: './user-screen.html',
    styleUrls: ['../../common/side-panel.css', './user-screen.css'],
    host: { '[class.bare]': '!view.Scrollbar', '[class.mobile]': 'view.Mobile' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UserScreen extends languageSupport {
    protected readonly data = inject(dataService);
    protected readonly view = inject(viewService);

    protected readonly editor = { load: loadUserEdit, outputs: { onClose: () => this.CloseEdit() } };
    protected readonly doExit = confirmedLogout();
    protected readonly normalize = GenericUtils.Normalize;
    protected readonly _view = signal<'START' | 'USER'>('START');
    /** The editor is made when it is first opened, and keeps what was typed into it. */
    protected readonly _edited = signal(false);
    /**
     * Null means that the list has to be built again. An empty list is a valid result and is kept.
     */
    private _places: readonly Place[] | null = null;
    private _objects?: Subscription;
    private readonly _visits = new OneAtATime();

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged, () => this._followUser());
        this.Follow(this.view.OnOnline);
        // The streams above tell only of later changes, so the first round is started by hand.
        this._followUser();
    }

    get Places(): readonly Place[] {
        return (this._places ??= this._list());
    }

    /**
     * Each read makes another unsaved venue, so read it once and keep the result.
     */
    get NewPlace(): Place {
        const place = new Place(null, this.data);
        place.user = this.data.user;
        place.status = 'AC';
        return place;
    }

    SelectPlace(place: Place | null): Promise<void> {
        // A second tap while the first is still at work starts nothing. `NewPlace` is read inside,
        // so no venue is made for a tap that doesn't count.
        return this._visits.Do(async () => {
            await this.data.SetPlace(place ?? this.NewPlace);
            this.view.View = 'PLACE';
        });
    }

    DoUserEdit(): void {
        this._edited.set(true);
        this._view.set('USER');
    }

    CloseEdit(): void {
        this._view.set('START');
    }

    OnStartView(): void {
        this._view.set('START');
    }

    private _list(): readonly Place[] {
        // Without a user both lists are empty.
        const { places = [], waiters = [] } = this.data.user ?? {};
        // An inactive record, or one without a venue, becomes `[]`, which `flatMap` drops.
        const served = waiters.flatMap(waiter => (waiter.IsActive && waiter.place) || []);
        // The Set keeps a venue once if the person both owns it and works there, and owned ones
        // stay in front. Owned 10 and 11 and served 12 give 10, 11, 12; if 11 is inactive, 10 and
        // 12 remain.
        return [...new Set([...places, ...served])].filter(place => place.IsActive);
    }

    /** Which venues there are, and what they look like, changes with the user, the staff records and the venues. */
    private _followUser(): void {
        this._places = null;
        // This method runs again after every change; without this line the old subscriptions would
        // pile up.
        this._objects?.unsubscribe();
        const { user } = this.data;
        if (!user) return;
        // Wider than `_list` on purpose: inactive venues and staff records are followed too, since
        // one that becomes active has to appear.
        const places = new Set([...user.places, ...user.waiters.flatMap(({ place }) => place ?? [])]);
        const changes = merge(
            user.OnRefresh,
            ...[...places].map(place => place.OnTargetRefresh('PLACE')),
            ...user.waiters.map(waiter => waiter.OnRefresh),
        );
        // The whole method runs again, not just the reset, because the change may have brought
        // records that nobody follows yet.
        this._objects = this.Follow(changes, () => this._followUser());
    }
}
