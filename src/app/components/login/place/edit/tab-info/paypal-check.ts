import { signal } from '@angular/core';
import type { ServiceRequests } from '../../../../../modules/data/service-requests';
import type { PaypalAccount } from './save-venue';

/** "NAME" is an account that exists, "NONE" one that was not confirmed; "ERROR" is no answer. */
export type PaypalCriteria = 'FAIL' | 'RESET' | 'WAIT' | 'NAME' | 'NONE' | 'ERROR';

/** Whether the payment service knows the account that was typed. */
export class PaypalCheck {
    readonly Criteria = signal<PaypalCriteria>('FAIL');
    private _last: { readonly key: string; result: PaypalCriteria } | null = null;

    constructor(private readonly _requests: ServiceRequests) {}

    /** Something was typed, or written by the form: only another account than the one last checked is unknown. */
    Typed(account: PaypalAccount): void {
        if (!this._last) return;
        this.Criteria.set(keyOf(account) === this._last.key ? this._last.result : 'RESET');
    }

    async Check(account: PaypalAccount): Promise<void> {
        const key = keyOf(account);
        if (key === this._last?.key && this._last.result !== 'ERROR') {
            this.Criteria.set(this._last.result);
            return;
        }
        const check = (this._last = { key, result: 'WAIT' as PaypalCriteria });
        this.Criteria.set('WAIT');
        const { email, firstname, lastname } = account;
        const params = { email: email ?? '', firstname: firstname ?? '', lastname: lastname ?? '' };
        const answer = await this._requests.AskOrTell('paypal/checkuser.php', { params });
        check.result = answer ? (answer['criteria'] as PaypalCriteria) : 'ERROR';
        // What was typed meanwhile waits for a check of its own.
        if (check === this._last && this.Criteria() === 'WAIT') this.Criteria.set(check.result);
    }
}

const keyOf = ({ email, firstname, lastname }: PaypalAccount) => JSON.stringify([email, firstname, lastname]);
