/*
 * Shows one amount with a title and a note that fit its sign. Above zero the guest pays and the
 * note names cash or card; zero or less takes the texts of a refund, whatever the method is.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import type { WaiterPayment } from '../../../modules/model/orders/guest-actions';
import { UiAmount } from '../../common/ui-amount/ui-amount';

/** What a guest's calls come to, and how it is paid. */
@Component({
    selector: 'guest-sum',
    imports: [UiAmount],
    template: `
        @if (amount > 0) {
            <b>{{ tr(texts + 'payment_pending_title') }}</b>
            <span>{{ tr(texts + 'payment_pending_' + (method === 'PAYCASH' ? 'cash' : 'card')) }}</span>
        } @else {
            <b>{{ tr(texts + 'refund_pending_title') }}</b>
            <span>{{ tr(texts + 'refund_pending_message') }}</span>
        }
        <ui-amount class="total" [amount]="abs(amount)" />
    `,
    styles: `
        :host {
            display: grid;
            grid-template-columns: 1fr auto;
            align-items: center;
            margin-top: var(--zb-space-4);
        }
        b {
            align-self: end;
            font-size: var(--zb-size-name);
            font-weight: var(--zb-weight-strong);
        }
        span {
            grid-column: 1;
            align-self: start;
            color: var(--zb-text-2);
        }
        ui-amount {
            grid-area: 1 / 2 / span 2;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GuestSum extends languageSupport {
    /** To be paid, or below zero what staff owe. */
    @Input({ required: true }) amount = 0;
    /**
     * PAYCASH picks the cash text, and any other method the card text.
     */
    @Input({ required: true }) method!: WaiterPayment;
    /** How the keys of its texts begin. */
    @Input({ required: true }) texts = '';

    /**
     * Templates cannot reach the global Math, hence this field. The sign is told in words: -3.5 is
     * shown as 3.5 under the refund title.
     */
    protected readonly abs = Math.abs;
}
