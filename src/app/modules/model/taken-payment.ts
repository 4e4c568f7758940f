import type { ChangeRecord } from '@wire/records';
import type { Row } from './surroundings';

/** The money that this device has taken for a ticket, until the server has answered whether it was the first. */
export class TakenPayment {
    private _paidon: unknown = null;
    /** Payments of before, whose news may still be on their way. */
    private readonly _earlier = new Set<unknown>();

    /** The payment goes to the server, on a ticket of which `known` was heard last. */
    Sent({ entrynfo: { paidon }, changed }: ChangeRecord, known?: string): void {
        if (changed?.includes('paidon') === false) return;
        if (known) this._earlier.add(known);
        // None when the order was opened again: the money has gone back.
        this._paidon = paidon;
    }

    /** Whether the server's row says that another device was paid first. It is said once. */
    IsOverruled({ paidon }: Row): boolean {
        if (!this._paidon || !paidon || this._earlier.has(paidon)) return false;
        const isOverruled = paidon !== this._paidon;
        this._earlier.add(this._paidon);
        this._paidon = null;
        return isOverruled;
    }
}
