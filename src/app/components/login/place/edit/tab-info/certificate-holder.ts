import { signal } from '@angular/core';
import { officialTaxId } from '@wire/tax-id';
import type { ServiceRequests } from '../../../../../modules/data/service-requests';
import type { VenueFile } from './venue-file';

interface Holder {
    readonly name: string | null;
    readonly taxid: string | null;
}
const NOBODY: Holder = { name: null, taxid: null };

/** Whom the certificate in the form names, as the server reads it. */
export class CertificateHolder {
    private readonly _holder = signal(NOBODY);
    /** What the server found out about the file; null without an answer. */
    readonly CanSign = signal<boolean | null>(null);
    /** The file that was asked about last, and the day: it may have expired since. */
    private _asked: string | null = null;
    private _askedOn = '';

    constructor(private readonly _requests: ServiceRequests) {}

    get PemName(): string | null {
        return this._holder().name;
    }

    get PemTaxid(): string | null {
        return this._holder().taxid;
    }

    /** Asks about another file than before, and once a day. Without an answer the next call asks again. */
    async Read(file: VenueFile | null): Promise<void> {
        const asked = file?.url ?? file?.base64 ?? null;
        const today = new Date().toDateString();
        if (asked === this._asked && today === this._askedOn) return;
        if (asked !== this._asked) {
            this._holder.set(NOBODY);
            this.CanSign.set(null);
        }
        this._asked = asked;
        this._askedOn = today;
        if (!asked) return;
        const stored = { params: { pemfile: asked.split('/').pop()! } };
        const answer = await this._requests.Ask('taxes/readcert.php', file?.url ? stored : { body: asked });
        if (asked !== this._asked) return;
        if (!answer) {
            this._askedOn = '';
            return;
        }
        const { errorcode } = answer;
        if (errorcode) console.warn('[ERROR]: Certificate file not found or invalid certificate file');
        this.CanSign.set(!errorcode);
        this._holder.set(errorcode ? NOBODY : { name: trimmed(answer['certnam']), taxid: trimmed(answer['certnif']) });
    }

    Matches(business: string | null, taxid: string | null): boolean {
        const { name, taxid: holder } = this._holder();
        const isBusiness = Boolean(name) && business?.trim() === name;
        return isBusiness && Boolean(holder) && officialTaxId(taxid) === officialTaxId(holder);
    }
}

const trimmed = (text: unknown): string | null => (typeof text === 'string' && text.trim()) || null;
