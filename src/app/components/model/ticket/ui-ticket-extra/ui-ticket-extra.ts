/*
 * Shows one supplement of a sent order with either its charge or its refund, without any buttons.
 * A single getter decides between the two, and the template uses it both for the amounts and for
 * the note that a refund is pending, so they cannot disagree. The name falls back to an empty text
 * when the extra has no entry behind it, and an entry with status DE gets the warning look.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketExtra } from '../../../../modules/model/ticket-extra';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';

/** What the table added to an order that was sent, or what of it is to be given back. */
@Component({
    selector: 'ui-ticket-extra',
    imports: [IonIcon, UiAmount, UiImage],
    template: `
        @let name = extra.extra?.name ?? '';
        @let amount = HasRefund ? extra.refund : extra.charge;
        <article class="zb-offer" [class.warning]="extra.extra?.status === 'DE'">
            <span class="photo">
                <ui-image
                    data-id="extraticket-image-photo"
                    [src]="extra.extra?.avatar"
                    spare="assets/image/extra.png"
                />
            </span>
            <h3 data-id="extraticket-brief-title">
                1 x {{ tr('@place_extra_literal') }} <span>{{ name }}</span>
            </h3>
            <ul>
                <li data-id="extraticket-brief-name">
                    <ion-icon class="zb-icon" name="star" aria-hidden="true" />1 x {{ name }}
                    <ui-amount [amount]="amount" />
                </li>
            </ul>
            <p data-id="extraticket-brief-price">{{ tr('@place_total_extra_price') }}<ui-amount [amount]="amount" /></p>
            @if (HasRefund) {
                <p class="waiting" data-id="extraticket-refund-info">{{ tr('@place_extra_refund_pending') }}</p>
            }
        </article>
    `,
    styleUrl: '../applied.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketExtra extends languageSupport {
    @Input({ required: true }) ticket!: Ticket;
    @Input({ required: true }) extra!: TicketExtra;
    /**
     * Asks for the refund view; it takes effect only if there is something to give back.
     */
    @Input() refund = false;

    constructor() {
        super();
        // Follows the ticket, not the extra, and reads it late because inputs are unset in the
        // constructor.
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
    }

    get HasRefund(): boolean {
        // A missing refund counts as zero. With the input set, a refund of 1.5 shows 1.5 and the
        // note, while a refund of 0 or null shows the charge and no note.
        return this.refund && (this.extra.refund ?? 0) > 0;
    }
}
