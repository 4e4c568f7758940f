import type { ChangeRecord } from '@wire/records';
import type { Row } from '../base/surroundings';

/** The customer's account on which this device has put a ticket, until the server has answered where that stands. */
export class ChargedAccount {
    private _sent: string | null = null;

    Sent({ entrynfo, changed }: ChangeRecord): void {
        if (changed?.includes('account') !== false) this._sent = (entrynfo.account as string | undefined) ?? null;
    }

    /** That account, when the ticket stands on another one by the server's row. It is said once. */
    Overruled({ account, paidon }: Row): string | null {
        if (!account && !paidon) return null;
        const sent = this._sent;
        this._sent = null;
        return account && account !== sent ? sent : null;
    }
}
