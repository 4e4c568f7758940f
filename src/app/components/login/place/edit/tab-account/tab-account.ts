/*
 * Lists the valid accounts of a place and opens one of them, or a new one, in the editor. What
 * shows hangs on the Selected signal alone: OnView sets it, OnCreate goes through OnView with a
 * fresh account, and null leads back to the list. The list is cached and dropped when the place
 * reports a change of its clients.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { merge } from 'rxjs';
import { languageSupport } from '../../../../../modules/common/language-support';
import { dataService } from '../../../../../modules/data-service';
import { PayAccount } from '../../../../../modules/model/pay-account';
import type { Place } from '../../../../../modules/model/place';
import type { User } from '../../../../../modules/model/user';
import { PanelRequest, viewService } from '../../../../../modules/view-service';
import { IonIcon } from '../../../../common/staff-icons';
import { UiHidden } from '../../../../common/ui-hidden/ui-hidden';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import { UiPayAccountEdit } from '../../../../model/payacc/ui-edit/ui-payaccount-edit';
import { UiPayAccountThumbnail } from '../../../../model/payacc/ui-thumb/ui-payaccount-thumb';

/** The customers who pay later, and the account of one of them. */
@Component({
    selector: 'ui-tab-account',
    imports: [IonIcon, UiHidden, UiPanelBar, UiPayAccountEdit, UiPayAccountThumbnail],
    templateUrl: './tab-account.html',
    styleUrl: './tab-account.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabAccount extends languageSupport {
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;

    /**
     * Templates bind it as onClose, while the code here calls it closed.
     */
    @Output('onClose') readonly closed = new EventEmitter<void>();
    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    /** The account that is open; without one the list shows. */
    readonly Selected = signal<PayAccount | null>(null);
    private readonly _data = inject(dataService);
    /**
     * Null when it has to be filtered anew; an empty array is a valid result and is kept.
     */
    private _accounts: readonly PayAccount[] | null = null;

    constructor() {
        super();
        const view = inject(viewService);
        this.Follow(merge(view.OnKiosk, view.OnTheme));
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('CLIENT'),
            () => (this._accounts = null),
        );
    }

    get Accounts(): readonly PayAccount[] {
        // Accounts out of use stay in the place's own list and are only left out here.
        return (this._accounts ??= this.place.payaccounts.filter(({ IsValid }) => IsValid));
    }

    OnView(account: PayAccount | null): void {
        this.Selected.set(account);
    }

    /** The editor adds it to the venue when it is saved. */
    OnCreate(): void {
        // Made from no server record, so it exists on this device only.
        const account = new PayAccount(null, this._data);
        // Only the account points to the place so far; the place doesn't list it, so giving up
        // leaves nothing to undo there.
        account.place = this.place;
        // Starts as an account in use, which the list will show once it is saved.
        account.status = 'AC';
        this.OnView(account);
    }

    OnClose(): void {
        this.closed.emit();
    }
}
