import { paymentOf } from '@wire/payments';
import type { ChangeRecord } from '@wire/records';
import type { Row } from '../base/surroundings';

/** The payment of a ticket that whoever made a change knew of then. Beside its own changes it may hold newer rows. */
export function knownPayment({ entrynfo, changed, seen }: ChangeRecord): string {
    const isWritten = !changed || ['payment', 'payid', 'paidon', 'account'].some(name => changed.includes(name));
    return isWritten || !seen ? paymentOf(entrynfo) : seen.at(-1)!;
}

/** The payment that this device has noted for a ticket, until the server has answered whether it was the first. */
export class TakenPayment {
    private _taken: Readonly<Record<string, unknown>> | null = null;
    /** Payments of before, whose news may still be on their way. */
    private readonly _earlier = new Set<string>();

    /** Which field tells of it: when the money was taken, or on which account it is owed. */
    constructor(private readonly _field: 'paidon' | 'account' = 'paidon') {}

    /** The payment goes to the server, or waits for that since the device ran last. */
    Sent({ entrynfo, changed, seen = [] }: ChangeRecord): void {
        if (changed?.includes(this._field) === false) return;
        for (const payment of seen) this._earlier.add(payment);
        // None when the order was opened again: the money has gone back.
        this._taken = entrynfo[this._field] ? entrynfo : null;
    }

    /** The payment of this device, when the server's row says that another one came before it. It is said once. */
    Overruled(row: Row): string | null {
        const standing = row.paidon || row.account ? paymentOf(row) : '';
        if (!this._taken || !standing) return null;
        const own = paymentOf(this._taken);
        // Whoever takes an update back has a server that knows no ids: there a payment is known by its time.
        const name = 'payid' in row ? own : paymentOf({ ...this._taken, payid: null });
        // An order that is sent once more names its own payment among those that were known.
        if (standing !== name && this._earlier.has(standing)) return null;
        this._earlier.add(own).add(name);
        this._taken = null;
        return standing === name ? null : own;
    }
}
