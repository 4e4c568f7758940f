import { ChangeDetectionStrategy, Component, EventEmitter, Output, inject } from '@angular/core';
import { guestService } from '../../../modules/guest/guest-service';
import { isReadyNews } from '../../../modules/model/orders/guest-actions';
import type { Session } from '../../../modules/model/session';
import type { Ticket } from '../../../modules/model/ticket';
import { IonIcon } from '../../common/icons';
import { UiHeard } from '../../common/ui-heard/ui-heard';
import { GuestReceipt } from '../guest-receipt/guest-receipt';
import { TicketsPanel } from '../tickets-panel';

/** Tells a guest that orders are ready, until the guest says to have heard it. */
@Component({
    selector: 'ui-isready',
    imports: [GuestReceipt, IonIcon, UiHeard],
    templateUrl: './ui-isready.html',
    styleUrls: ['../guest-panel.css', './ui-isready.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiIsReady extends TicketsPanel {
    @Output() readonly onClose = new EventEmitter<void>();

    protected ShowTicket: Ticket | null = null;
    private readonly _guest = inject(guestService);

    OnShowTicket(ticket: Ticket | null): void {
        this.ShowTicket = ticket;
    }

    /** What became ready meanwhile keeps the notice open. */
    async OnClose(): Promise<void> {
        await this._guest.Acknowledge(this.Tickets);
        this._refresh();
        this.Redraw();
    }

    protected _isListed(ticket: Ticket, session: Session): boolean {
        return isReadyNews(ticket, session);
    }

    protected override _refresh(): void {
        super._refresh();
        // The host may be making this panel at the moment.
        this.Later(0, () => this.Tickets.length || this.onClose.emit());
    }
}
