import { setTimeout as wait } from 'node:timers/promises';
import type { Transport } from '../../common/transport';
import type { CheckoutPage } from '../../guest/guest-service';
import type { Dice } from '../../sync/testing/dice';
import { AppConstants } from '../../../app-constants';

/** What a guest does on the page that stands in for PayPal. */
export class OnlinePayment {
    constructor(private readonly _page: CheckoutPage) {}

    /** The guest pays or thinks better of it, may send the page twice or late, or closes it. */
    async End(network: Transport, dice: Dice): Promise<void> {
        if (dice.Chance(0.1)) return;
        if (dice.Chance(0.3)) await wait(dice.Below(500));
        const { post, data } = this._page;
        const body = new URLSearchParams({ ...data, end: dice.Chance(0.85) ? 'pay' : 'cancel' });
        const send = () => network(post.replace(/sandbox$/, 'return'), { method: 'POST', redirect: 'manual', body });
        await Promise.allSettled(dice.Chance(0.3) ? [send(), send()] : [send()]);
    }

    /** The money that was taken, whatever the guest was told of it. */
    async Taken(server: Transport): Promise<number> {
        const address = `${AppConstants.baseURL}paypal/payment.php?payment=${this._page.data.checkout}`;
        for (;;) {
            const answer = await server(address).catch(() => null);
            const { payment } = ((await answer?.json()) ?? {}) as { payment?: { amount: number; completed: boolean } };
            if (payment) return payment.completed ? payment.amount : 0;
            // It starts again.
            await wait(100);
        }
    }
}
