import { ticketbaiCrc8 } from '@wire/crc8';
import { officialTaxId } from '@wire/tax-id';
import { baiCheckAddress, type BaiProvince } from '@wire/ticketbai';
import { basqueProvince } from './basque-province';
import { issueTime } from '../values/local-time';
import type { Place } from '../place';
import type { LastInvoice, ModelSurroundings } from '../base/surroundings';
import { BaiDocument } from './ticket-bai-document';
import type { SignedDocument } from './ticket-bai-signature';
import type { TicketChange } from '../ticket-change';

/** Works out the signed document of a change of a ticket, and what follows from its signature. */
export class TicketBaiCalc {
    private _signed: SignedDocument | null = null;

    constructor(
        private readonly _change: TicketChange,
        private readonly _data: ModelSurroundings,
    ) {}

    get place(): Place | null {
        return this._change.ticket?.place ?? null;
    }

    get PlaceProvince(): BaiProvince | null {
        return basqueProvince(this.place?.fiscal?.formatted);
    }

    get IsAvailable(): boolean {
        return this.PlaceProvince !== null;
    }

    /** The signed document; none without a certificate. */
    async xml(): Promise<string | null> {
        return (await this._buildXML())?.text ?? null;
    }

    /** The part of the signature that the next document names. */
    async sign(): Promise<string | null> {
        return (await this._buildXML())?.value.slice(0, 100) ?? null;
    }

    async id(): Promise<string | null> {
        const signed = await this._buildXML();
        if (!signed) return null;
        const [day, month, year] = issueTime(this._change.created, this._change.ticket?.timezone)[0].split('-');
        const text = `${this._series}${day}${month}${year.slice(2)}-${signed.value.slice(0, 13)}-`;
        return text + ticketbaiCrc8(text);
    }

    /** With what the identifiers of one issuer begin. */
    private get _series(): string {
        return `TBAI-${officialTaxId(this.place?.IssuerOn(this._change.IssuedOn).taxid)}-`;
    }

    /** The address where a customer checks the invoice. */
    async qr(): Promise<string | null> {
        const id = await this.id();
        if (!id) return null;
        const { series, invoice, total } = this._change;
        const invoiced = `s=${series}&nf=${invoice}&i=${(total ?? 0).toFixed(2)}`;
        const text = `${baiCheckAddress(this.PlaceProvince!)}/?id=${encodeURIComponent(id)}&${invoiced}`;
        return `${text}&cr=${ticketbaiCrc8(text)}`;
    }

    /** The invoice that this one names. Another company begins a chain of its own. */
    private async _last(): Promise<LastInvoice | null> {
        const last = await this._data.documents.LastSigned(this.place!, this._change);
        return last?.id && !last.id.startsWith(this._series) ? null : last;
    }

    private async _buildXML(): Promise<SignedDocument | null> {
        const province = this.PlaceProvince;
        if (this._signed || !province) return this._signed;
        const pem = await this._data.documents.ReadUserCert(this.place!);
        if (!pem) return null;
        const document = new BaiDocument(this._change, province);
        const text = this._change.reason === 'C' ? document.Cancellation() : document.Invoice(await this._last());
        const { signXades } = await import('./ticket-bai-signature');
        return (this._signed = await signXades(text, pem, province));
    }
}
