/*
 * Shows one group of offers of an order and asks the host to open the panel with its options. The
 * row follows the refreshes of the group it was given, not those of the ticket, and changes
 * nothing itself: a tap only leaves as an event.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { CartOffer } from '../../../../modules/model/orders/cart-offers';
import type { Ticket } from '../../../../modules/model/ticket';
import type { PanelRequest } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';

/** Like offers or menus of the order being taken, as one. */
@Component({
    selector: 'ui-cart-offer',
    imports: [IonIcon, UiAmount, UiImage],
    templateUrl: './ui-cart-offer.html',
    styleUrls: ['../applied.css', './ui-cart-offer.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCartOffer extends languageSupport {
    @Input() ticket: Ticket | null = null;
    @Input({ required: true }) offer!: CartOffer;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    constructor() {
        super();
        // Read through a function, since the input has no value yet in the constructor.
        this.FollowHeld(
            () => this.offer,
            offer => offer.onRefresh,
        );
    }

    OnShowOffer(): void {
        // The first requested offer stands for the whole group.
        this.onPanel.emit({ scnd: 'opts', args: { ticketoffer: this.offer.requested[0] } });
    }
}
