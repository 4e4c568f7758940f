import { INVOICE_LETTERS, InvoiceLetter, invoiceNumber } from '@wire/invoice-numbers';
import type { LastInvoice } from '../model/base/surroundings';
import type { SmallStore } from './database';
import { KeyValues, parse } from './key-values';

/** The last number used in each series. */
export interface LastServed extends Record<InvoiceLetter, number> {
    last: LastInvoice | null;
    /** How often these have been written. */
    turn: number;
}

const isGiven = ({ invoice }: LastInvoice, served: LastServed): boolean =>
    Number(invoice.slice(1)) <= served[invoice.charAt(0) as InvoiceLetter];

/**
 * The invoice counters of one venue and device serial. Each step reads and writes at once: no number comes twice. Browsers
 * write the small store to the disk seconds later, and a power cut would bring back numbers that stand on stored invoices:
 * a copy goes to the database, where it is safe before the invoice itself is.
 */
export class ServedCounters {
    /** Holds when a full disk refuses the counters, or somebody clears the browser's data. */
    private _known: LastServed = { T: 0, R: 0, A: 0, F: 0, last: null, turn: 0 };

    constructor(
        private readonly _store: SmallStore,
        private readonly _values: KeyValues,
        private readonly _key: string,
    ) {}

    /** Takes over what an earlier run has left in the database. */
    async Restore(): Promise<void> {
        const stored = await this._values._GetStorage<LastServed>(this._key);
        // Numbers may have been given meanwhile.
        this._known = newest(this._known, stored);
    }

    get Last(): LastInvoice | null {
        return this._read().last;
    }

    Next(letter: InvoiceLetter): string {
        const served = this._read();
        served[letter]++;
        this._write(served);
        return invoiceNumber(letter, served[letter]);
    }

    /** Counts a number that the server gave out as used here; false when this device may have used it already. */
    Claim(invceno: string): boolean {
        const [letter, count] = [invceno.charAt(0) as InvoiceLetter, Number(invceno.slice(1))];
        const served = this._read();
        if (!(count > served[letter])) return false;
        served[letter] = count;
        this._write(served);
        return true;
    }

    /**
     * Takes over what the values hold. A counter never falls: invoices written here while the network was down are not
     * yet known to the server, and their numbers must not be given again.
     */
    Take(values: Partial<Record<InvoiceLetter, number | string> & { last: LastInvoice | null }>): void {
        const served = this._read();
        // For the same reason the chain goes on from the invoice signed here last, which the server may not have seen: unless it
        // names one that was never written with these counters. Nor has it seen any when it names none.
        const isServer = INVOICE_LETTERS.some(letter => letter in values);
        if (values.last && !(isServer && served.last && isGiven(values.last, served))) served.last = values.last;
        for (const letter of INVOICE_LETTERS) {
            const count = Number(values[letter] ?? NaN);
            if (Number.isNaN(count)) continue;
            served[letter] = Math.max(served[letter], count);
            console.log(`[DEVICE TICKET] Last served: ${invoiceNumber(letter, served[letter])}`);
        }
        this._write(served);
    }

    private _read(): LastServed {
        return newest(this._known, parse<LastServed>(this._store.getItem(this._key)));
    }

    private _write(served: LastServed): void {
        served.turn++;
        this._known = served;
        const text = JSON.stringify(served);
        try {
            this._store.setItem(this._key, text);
        } catch (error) {
            console.error(`[DEVICE TICKET] could not write '${this._key}'`, error);
        }
        // Waits for no other write: the invoice that follows must not reach the disk before its number.
        void this._values.Write(this._key, [[this._key, text]], 'strict');
    }
}

/** No counter falls, and the chain is as whoever has written last knows it: other pages of the browser count here too. */
function newest(known: LastServed, stored: Partial<LastServed> | null): LastServed {
    if (!stored) return { ...known };
    const served = (stored.turn ?? 0) < known.turn ? { ...known } : { ...known, ...stored };
    for (const letter of INVOICE_LETTERS) served[letter] = Math.max(known[letter], stored[letter] ?? 0);
    return served;
}
