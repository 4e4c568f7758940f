import type { ChangeRecord } from '@wire/records';
import type { Row } from '../base/surroundings';
import { TakenPayment } from './taken-payment';

/** The customer's account on which this device has put a ticket, until the server has answered where that stands. */
export class ChargedAccount {
    private readonly _payment = new TakenPayment('account');
    private _account: unknown = null;

    Sent(change: ChangeRecord): void {
        this._payment.Sent(change);
        if (change.changed?.includes('account') !== false) this._account = change.entrynfo.account;
    }

    /** That account, when the ticket stands on another one by the server's row. It is said once. */
    Overruled(row: Row): string | null {
        const isOther = this._payment.Overruled(row) && row.account && row.account !== this._account;
        return isOther ? (this._account as string) : null;
    }
}
