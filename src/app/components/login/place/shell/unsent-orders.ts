/*
 * Keeps one entry in the Back handling for as long as the cart holds an edited order. Check opens
 * or closes that entry to match the cart, so it has to be called again after the cart changes.
 * Back then asks, and a refusal leaves the entry in place for the next time.
 */
import type { alertService } from '../../../../modules/common/alert-service';
import type { backService } from '../../../../modules/common/back-service';
import type { languageSupport } from '../../../../modules/common/language-support';
import type { Place } from '../../../../modules/model/place';
import { isEdited } from '../../../../modules/model/orders/ticket-copy';

/** While an order was not sent, Back asks before it leaves the application. */
export class UnsentOrders {
    private _close: (() => void) | null = null;

    constructor(
        private readonly _back: backService,
        private readonly _alert: alertService,
        private readonly _screen: Pick<languageSupport, 'tr'>,
    ) {}

    Check({ cart }: Place): void {
        // The `??=` below keeps an entry that is already open, so repeated checks do not stack a
        // second one.
        if (!cart.some(isEdited)) this.End();
        else this._close ??= this._back.OpenBelow(() => this._ask());
    }

    End(): void {
        this._close?.();
        this._close = null;
    }

    private async _ask(): Promise<void> {
        const [title, message] = ['@leave_unsent_title', '@leave_unsent_message'].map(text => this._screen.tr(text));
        if (!(await this._alert.Ask(title, message))) return;
        // The entry is closed first, so this question is no longer registered when Leave runs.
        this.End();
        this._back.Leave();
    }
}
