/*
 * Asks the server how a payment stands, again and again until it is completed or an error code or
 * HTTP status ends the rounds. The base class constructor starts _open, which loads the texts,
 * takes the payment from the query and passes it to _ask. The answer lands in details, from which
 * amount is formatted.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { ErrorCode } from '@wire/errors';
import { firstValueFrom } from 'rxjs';
import { AppConstants } from '../../app-constants';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { httpService } from '../../modules/common/http-service';
import { toastService } from '../../modules/common/toast-service';
import { httpStatus } from '../../modules/sync/requests';
import { PaymentReturn } from './payment-return';

const DETAILS = 'paypal/payment.php';
const AGAIN_MS = 3000;

interface PaymentDetails {
    readonly concept: string;
    readonly destination: string;
    readonly source: string;
    readonly amount: number;
    readonly currency: string;
    readonly transaction: string;
    readonly completed: boolean;
}

/** Where an online payment returns to when the guest went through with it. Only the server knows whether it is done. */
@Component({
    selector: 'on-payment-success',
    imports: [UiEntryFrame],
    templateUrl: './on-payment-success.html',
    styleUrls: ['../../components/common/ui-entry-frame/outcome.css', './payment-return.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnPaymentSuccess extends PaymentReturn {
    protected readonly details = signal<PaymentDetails | null>(null);
    private readonly _http = inject(httpService);
    private readonly _toast = inject(toastService);

    protected get amount(): string {
        // Needs details to be set, so the template may read it only after a first successful
        // answer. 12.5 with EUR gives €12.50.
        const { amount, currency } = this.details()!;
        return new Intl.NumberFormat('en-US', { style: 'currency', currency }).format(amount);
    }

    protected override async _open(): Promise<void> {
        // The base constructor calls this before the fields above are initialised. After this
        // await they are there, so details, _http and _toast must not be touched earlier.
        await super._open();
        const payment = this._query.get('payment');
        if (payment) await this._ask(payment);
    }

    /** PayPal may take its time to confirm. */
    private async _ask(payment: string): Promise<void> {
        const address = `${AppConstants.baseURL}${DETAILS}?payment=${encodeURIComponent(payment)}`;
        try {
            const answer = await firstValueFrom(
                this._http.get<{ errorcode: number; payment: PaymentDetails }>(address),
            );
            // An error code ends the rounds without a new timer; details keeps what an earlier
            // answer left there.
            if (answer.errorcode !== ErrorCode.Success) return;
            this.details.set(answer.payment);
            if (!answer.payment.completed) this.Later(AGAIN_MS, () => this._ask(payment));
        } catch (error) {
            const status = httpStatus(error);
            // A status such as 500 is an answer, so it is shown and the asking ends; 0 falls
            // through to another try after 3000 ms.
            if (status) return this._toast.ShowAlert('danger', this.tr('@http_request_error', [status]));
            // A phone that comes back from another page may have no network yet.
            console.error('[HTTP] status = 0');
            this.Later(AGAIN_MS, () => this._ask(payment));
        }
    }
}
