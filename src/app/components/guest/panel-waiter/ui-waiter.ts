import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { elapsed } from '../../../modules/common/elapsed';
import { dataService } from '../../../modules/data-service';
import { sharedTime } from '../../../modules/model/shared-clock';
import { IonIcon } from '../../common/icons';
import { GuestCalls } from '../guest-calls/guest-calls';
import { GuestReceipt } from '../guest-receipt/guest-receipt';
import { GuestSum } from '../guest-sum/guest-sum';
import { RequestsPanel } from '../requests-panel';

/** A waiter is on the way: for how long, and what for. */
@Component({
    selector: 'ui-waiter',
    imports: [GuestCalls, GuestReceipt, GuestSum, IonIcon],
    templateUrl: './ui-waiter.html',
    styleUrl: '../guest-panel.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiWaiter extends RequestsPanel {
    constructor() {
        super();
        this.Follow(inject(dataService).Clock.OnOneMinuteTick);
    }

    /** Since the oldest call. */
    get elapsed(): string | null {
        if (!this.requests.length) return null;
        const times = this.requests.map(({ created }) => created?.getTime() ?? sharedTime());
        const [text, values] = elapsed('@elapsed_time_', new Date(Math.min(...times)));
        return this.tr(text, values).toLowerCase();
    }

    OnCancel(): void {
        this.onClose.emit(true);
    }
}
