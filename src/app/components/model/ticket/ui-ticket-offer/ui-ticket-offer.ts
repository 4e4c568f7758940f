/*
 * Shows a group of like offers of a sent order, either with what is charged or, when `refund` is
 * set, with what is to be given back. `HasRefund` makes that choice, and the lines take both their
 * units and their price from it. The card redraws when the ticket refreshes.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { CartOffer } from '../../../../modules/model/orders/cart-offers';
import type { Ticket } from '../../../../modules/model/ticket';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';

/** Like offers or menus of an order that was sent, as one, or what of them is to be given back. */
@Component({
    selector: 'ui-ticket-offer',
    imports: [IonIcon, UiAmount, UiImage],
    templateUrl: './ui-ticket-offer.html',
    styleUrl: '../applied.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketOffer extends languageSupport {
    @Input({ required: true }) ticket!: Ticket;
    @Input({ required: true }) offer!: CartOffer;
    @Input() refund = false;

    constructor() {
        super();
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
    }

    /**
     * Asking for the refund is not enough: with a refund price of 0 the card falls back to the
     * charged units.
     */
    get HasRefund(): boolean {
        return this.refund && this.offer.refundprice > 0;
    }

    protected get lines() {
        const lines = this.offer.products.map(({ product, active, refund, chargeprice, refundprice }) => {
            // Units and price change together. With two active units and one to refund, the line
            // shows 1 at `refundprice` or 2 at `chargeprice`, never a mixture.
            const [units, price] = this.HasRefund ? [refund, refundprice] : [active, chargeprice];
            return { name: product?.name ?? '', count: units.length, price };
        });
        // A product with no units on the chosen side gets no line.
        return lines.filter(({ count }) => count > 0);
    }
}
