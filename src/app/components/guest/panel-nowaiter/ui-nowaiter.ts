/*
 * Shows the requests a guest has to settle at the bar and lets them be withdrawn; the requests
 * themselves, and the way to close, come from RequestsPanel.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonIcon } from '../../common/icons';
import { UiHeard } from '../../common/ui-heard/ui-heard';
import { GuestCalls } from '../guest-calls/guest-calls';
import { GuestReceipt } from '../guest-receipt/guest-receipt';
import { GuestSum } from '../guest-sum/guest-sum';
import { RequestsPanel } from '../requests-panel';

/** Where nobody comes to the tables: what the guest has to go to the bar for. */
@Component({
    selector: 'ui-nowaiter',
    imports: [GuestCalls, GuestReceipt, GuestSum, IonIcon, UiHeard],
    templateUrl: './ui-nowaiter.html',
    styleUrl: '../guest-panel.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiNoWaiter extends RequestsPanel {
    async OnCancel(): Promise<void> {
        // The panel closes after Withdraw has ended, so it stays in view while that runs.
        await this._guest.Withdraw(this.requests);
        this.onClose.emit(true);
    }
}
