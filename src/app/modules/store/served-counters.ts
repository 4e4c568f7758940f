import { INVOICE_LETTERS, InvoiceLetter, invoiceNumber } from '@wire/invoice-numbers';
import type { LastInvoice } from '../model/surroundings';
import type { SmallStore } from './database';
import { parse } from './key-values';

/** The last number used in each series. */
export interface LastServed extends Record<InvoiceLetter, number> {
    last: LastInvoice | null;
}

const isGiven = ({ invoice }: LastInvoice, served: LastServed): boolean =>
    Number(invoice.slice(1)) <= served[invoice.charAt(0) as InvoiceLetter];

/** The invoice counters of one venue and device serial. Each step reads and writes at once: no number comes twice. */
export class ServedCounters {
    /** What a full disk refused, which holds until the page ends. */
    private _unwritten: LastServed | null = null;

    constructor(
        private readonly _store: SmallStore,
        private readonly _key: string,
    ) {}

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
        if (this._unwritten) return this._unwritten;
        return { T: 0, R: 0, A: 0, F: 0, last: null, ...parse<LastServed>(this._store.getItem(this._key)) };
    }

    private _write(served: LastServed): void {
        try {
            this._store.setItem(this._key, JSON.stringify(served));
            this._unwritten = null;
        } catch (error) {
            console.error(`[DEVICE TICKET] could not write '${this._key}'`, error);
            this._unwritten = served;
        }
    }
}
