import { setTimeout as wait } from 'node:timers/promises';
import type { Transport } from '../../common/transport';
import type { CheckoutPage } from '../../guest/guest-service';
import type { Dice } from '../../sync/testing/dice';
import { AppConstants } from '../../../app-constants';

const LATE_MS = 2000;

/** What a guest does on the page that stands in for PayPal. */
export class OnlinePayment {
    private _isSent = false;

    constructor(private readonly _page: CheckoutPage) {}

    /** The guest pays or thinks better of it, may send the page twice or late, or closes it. */
    async End(network: Transport, dice: Dice): Promise<void> {
        if (dice.Chance(0.1)) return;
        if (dice.Chance(0.3)) await wait(dice.Below(500));
        const { post, data } = this._page;
        this._isSent = dice.Chance(0.85);
        const body = new URLSearchParams({ ...data, end: this._isSent ? 'pay' : 'cancel' });
        const send = () => network(post.replace(/sandbox$/, 'return'), { method: 'POST', redirect: 'manual', body });
        await Promise.allSettled(dice.Chance(0.3) ? [send(), send()] : [send()]);
    }

    /** The money that was taken, whatever the guest was told of it. */
    async Taken(server: Transport): Promise<number> {
        const address = `${AppConstants.baseURL}paypal/payment.php?payment=${this._page.data.checkout}`;
        // A busy server may still be about to read what the guest has given up waiting for.
        const patience = Date.now() + (this._isSent ? LATE_MS : 0);
        for (;;) {
            const answer = await server(address).catch(() => null);
            const { payment } = ((await answer?.json()) ?? {}) as { payment?: { amount: number; completed: boolean } };
            if (payment?.completed) return payment.amount;
            if (payment && Date.now() >= patience) return 0;
            await wait(100);
        }
    }
}
