/*
 * Tells the guest how long the oldest open call has been waiting and whether the server knows of
 * it. The calls come from the base class, which renews them with the table; this class adds the
 * events that change the display while the table stays the same.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { merge } from 'rxjs';
import { elapsed } from '../../../modules/common/elapsed';
import { dataService } from '../../../modules/data-service';
import { sharedTime } from '../../../modules/model/values/shared-clock';
import { syncService } from '../../../modules/sync-service';
import { viewService } from '../../../modules/view-service';
import { IonIcon } from '../../common/icons';
import { UiHeard } from '../../common/ui-heard/ui-heard';
import { GuestCalls } from '../guest-calls/guest-calls';
import { GuestReceipt } from '../guest-receipt/guest-receipt';
import { GuestSum } from '../guest-sum/guest-sum';
import { RequestsPanel } from '../requests-panel';

/** A waiter is on the way: for how long, and what for. */
@Component({
    selector: 'ui-waiter',
    imports: [GuestCalls, GuestReceipt, GuestSum, IonIcon, UiHeard],
    templateUrl: './ui-waiter.html',
    styleUrl: '../guest-panel.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiWaiter extends RequestsPanel {
    protected readonly view = inject(viewService);

    constructor() {
        super();
        // The waiting time grows without any change in the data, so the minute tick has to renew
        // it.
        this.Follow(inject(dataService).Clock.OnOneMinuteTick);
        // Whether a call was heard can change with a finished sync or with the connection.
        this.Follow(merge(inject(syncService).OnRefreshCompleted, this.view.OnOnline));
    }

    /** Nobody comes yet: the server has not heard of the call. */
    get IsUnheard(): boolean {
        return this._guest.IsUnheard(this.requests);
    }

    /** Since the oldest call. */
    get elapsed(): string | null {
        // Without calls the minimum below would be Infinity, which makes no valid date.
        if (!this.requests.length) return null;
        // A call without a creation time counts as made now, so it never makes the wait look
        // longer. Calls from 12:00 and 12:05 give the time since 12:00.
        const times = this.requests.map(({ created }) => created?.getTime() ?? sharedTime());
        const [text, values] = elapsed('@elapsed_time_', new Date(Math.min(...times)));
        return this.tr(text, values).toLowerCase();
    }

    /**
     * Ends no call itself: it only reports true to the host, where closing reports false.
     */
    OnCancel(): void {
        this.onClose.emit(true);
    }
}
