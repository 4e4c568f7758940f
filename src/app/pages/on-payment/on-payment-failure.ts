import { ChangeDetectionStrategy, Component } from '@angular/core';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { PaymentReturn } from './payment-return';

/** Where an online payment returns to when it failed or was cancelled. */
@Component({
    selector: 'on-payment-failure',
    imports: [UiEntryFrame],
    templateUrl: './on-payment-failure.html',
    styleUrls: ['../../components/common/ui-entry-frame/outcome.css', './payment-return.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnPaymentFailure extends PaymentReturn {}
