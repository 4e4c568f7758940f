import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import { TicketBaiCalc } from './tax/ticket-bai-calc';
import type { TicketChange } from './ticket-change';

export interface TicketBAIData {
    change: TicketChange | null;
    /** None for a cancellation, as is the address. */
    id: string | null;
    /** The address where a customer checks the invoice. */
    qr: string | null;
    /** What the server calls the document. */
    xmlfile: string | null;
    /** The part of the signature that the next document names. */
    sign: string | null;
    error: string | null;
    valid: string | null;
}

export class TicketBAIData extends DataObject {
    /** The signed document, when it was made here. */
    xmldata: string | null = null;

    static {
        describe(this, 'TICKETBAI', { names: { tckchg: 'change', xml: 'xmlfile' } });
    }

    override get Change(): Record<string, unknown> {
        return { ...super.Change, xml: this.xmldata ?? this.xmlfile };
    }
}

/** The signed document of a change of a ticket, for the tax offices of the Basque provinces. */
export class TicketBAI extends TicketBAIData {
    private _calc: TicketBaiCalc | null = null;

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETBAI', objid, data, options);
    }

    get TbaiCalc(): TicketBaiCalc {
        return (this._calc ??= new TicketBaiCalc(this.change!, this.data));
    }

    get IsAvailable(): boolean {
        return this.TbaiCalc.IsAvailable;
    }

    /** A tax office has accepted it. */
    get IsValid(): boolean {
        return this.valid !== null;
    }

    /** Makes the document where there is none yet; answers what the receipt shows of it. */
    async Refresh(): Promise<{ info: string | null; code: string | null } | null> {
        const { change } = this;
        if (!change?.invoice) return { info: null, code: null };
        if (!change.ToCommit && !change.IsLoaded) return null;
        if (!this.sign) {
            console.log(`[TICKETBAI] Generating XML data (change reason '${change.reason}')`);
            const calc = this.TbaiCalc;
            this.xmldata = await calc.xml();
            this.sign = await calc.sign();
            if (change.reason !== 'C') [this.id, this.qr] = [await calc.id(), await calc.qr()];
        }
        return { info: this.id, code: this.qr };
    }
}
