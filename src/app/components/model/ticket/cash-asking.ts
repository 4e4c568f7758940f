import { Injectable, inject } from '@angular/core';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { overlayService } from '../../../modules/common/overlay-service';
import type { Ticket } from '../../../modules/model/ticket';

export const loadCashDialog = () => import('./ui-cash-pay-modal/ui-cash-pay-modal').then(file => file.UiCashPayModal);

/** Asks for the cash that staff take for an order, where the venue wants to know it. */
@Injectable({ providedIn: 'root' })
export class cashAsking {
    private readonly _overlays = inject(overlayService);
    private readonly _dialogs = new OneAtATime();

    /** What was handed over, if that was said; undefined when the payment was called off, or is being asked for already. */
    async Ask(ticket: Ticket): Promise<{ amount?: number | null } | undefined> {
        return ticket.IsRecent && ticket.place?.CashModal ? this.AskGuest([ticket]) : {};
    }

    /** Asks whatever the venue wants its staff to ask: the waiter who comes brings the change along. */
    AskGuest(tickets: readonly Ticket[]): Promise<{ amount?: number | null } | undefined> {
        const options = { cssClass: 'modal-cash', backdropDismiss: false };
        return this._dialogs.Do(() => this._overlays.Ask(loadCashDialog, { tickets }, options));
    }
}
