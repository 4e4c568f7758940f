import type { ChangeRecord } from '@wire/records';
import { readRefunds, type Refund } from '@wire/refunds';
import { sumCents } from '../values/price-parts';
import type { Row } from '../base/surroundings';

const sumOf = ({ amounts }: Refund): number => sumCents(Object.values(amounts), amount => amount);

/** The money that this device has given back for a ticket, until the server has answered whether it was the first. */
export class GivenBack {
    private _sent: readonly Refund[] = [];

    Sent({ entrynfo, changed }: ChangeRecord): void {
        if (changed?.includes('refunds') !== false) this._sent = readRefunds(entrynfo['refunds']);
    }

    /** How much of it had been given back before, by the server's row. It is said once. */
    Overruled(row: Row): number {
        if (!this._sent.length) return 0;
        const known = new Map(readRefunds(row['refunds']).map(refund => [refund.id, refund]));
        const answered = this._sent.filter(({ id }) => known.has(id));
        this._sent = this._sent.filter(({ id }) => !known.has(id));
        return sumCents(answered, refund => sumOf(refund) - sumOf(known.get(refund.id)!));
    }
}
