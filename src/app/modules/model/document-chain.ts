import { firstValueFrom, race, timer } from 'rxjs';
import { fromBase64 } from './base64';
import type { Place } from './place';
import type { PlaceLink } from './place-link';
import type { LastInvoice, ModelSurroundings } from './surroundings';
import type { TicketChange } from './ticket-change';

const CERTIFICATE_LIMIT_MS = 4000;
const MOST_FAILURES = 3;

/**
 * Makes the signed documents of this device one after the other, for each names the one before it. What can't be signed
 * now is signed later, before anything newer.
 */
export class DocumentChain {
    private readonly _missing = new Set<TicketChange>();
    private _searched: Place | null = null;
    private _turn: Promise<void> = Promise.resolve();
    /** A device that has read the certificate once goes on signing while the network is down. */
    private _certificate: { readonly url: string; readonly pem: string } | null = null;
    private _reading: Promise<void> | null = null;
    private _isTold = false;

    constructor(private readonly _data: ModelSurroundings) {}

    /** Gives the record its document where the venue has to send one. It never fails: the ticket is sent all the same. */
    Issue(change: TicketChange): Promise<void> {
        const place = change.ticket?.place;
        if (!place?.SendBAIEnabled) return Promise.resolve();
        return this._inTurn(() => this._issue(place, change));
    }

    /** Signs what could not be signed before, and has the certificate at hand for when the network is down. */
    Repair(place: Place): Promise<void> {
        return this._inTurn(() => {
            this._findMissing(place);
            return this._issue(place, null);
        });
    }

    /** No record is known that still waits for its document. */
    get IsComplete(): boolean {
        return this._missing.size === 0;
    }

    /** The user leaves: the key must not stay for the next one. */
    Forget(): void {
        this._certificate = this._searched = null;
        this._missing.clear();
    }

    /** The certificate and the key that sign the venue's documents, as PEM text; null when they can't be had. */
    async ReadUserCert({ PemCert }: Place): Promise<string | null> {
        if (!PemCert) return null;
        const { url } = PemCert;
        // One receipt waits for this, and not for ever. What comes later serves the next ones.
        if (url && this._certificate?.url !== url && !this._reading) {
            this._reading = this._read(url).finally(() => (this._reading = null));
            await firstValueFrom(race(this._reading, timer(CERTIFICATE_LIMIT_MS)));
        }
        return url && this._certificate?.url === url ? this._certificate.pem : contentOf(PemCert);
    }

    /** The invoice that the next document names. One without a signature is no part of the chain. */
    async LastSigned(): Promise<LastInvoice | null> {
        const last = await this._data.GetLastInvoice();
        return last?.tbai ? last : null;
    }

    private async _read(url: string): Promise<void> {
        const bytes = await this._data.FetchFile(url);
        if (bytes) this._certificate = { url, pem: new TextDecoder().decode(bytes) };
        else console.error(`Could not read certificate @ '${url}'`);
    }

    private _inTurn(work: () => Promise<void>): Promise<void> {
        // Other windows of this device count in the same series.
        const locks = globalThis.navigator?.locks as LockManager | undefined;
        const exclusive = async () => {
            await (locks ? locks.request(`zbo-documents-${this._data.serial}`, work) : work());
        };
        this._turn = this._turn.then(exclusive).catch(error => console.error('[TICKETBAI]', error));
        return this._turn;
    }

    private async _issue(place: Place, change: TicketChange | null): Promise<void> {
        if (this._searched !== place) this._findMissing(place);
        if (change) this._missing.delete(change);
        const waiting = [...this._missing];
        if (change) this._missing.add(change);
        const obstacle = await this._obstacle(place);
        if (obstacle) {
            if (change) this._tell(obstacle);
            return;
        }
        let failures = 0;
        for (const late of waiting) {
            if (await this._make(late)) await late.ticketbai!.DoCommit();
            // A certificate that signs nothing must not hold up the sale for each document that waits.
            else if (++failures === MOST_FAILURES) break;
        }
        if (change) await this._make(change);
    }

    private async _make(change: TicketChange): Promise<boolean> {
        try {
            await change.AddTicketBAI();
        } catch (error) {
            console.error(`[TICKETBAI] Could not sign ${change.series} ${change.invoice}`, error);
            this._tell('@ticketbai_certificate_invalid');
        }
        if (!change.ticketbai) return false;
        this._missing.delete(change);
        this._isTold = false;
        this._data.SetLastInvoice(change);
        return true;
    }

    private async _obstacle(place: Place): Promise<string | null> {
        // Browsers hand out their cryptography only to pages that came safely.
        if (!globalThis.crypto?.subtle) return '@ticketbai_insecure_page';
        return (await this.ReadUserCert(place)) ? null : '@ticketbai_certificate_missing';
    }

    /** Once, until a document can be signed again: a message at each sale would only be in the way. */
    private _tell(text: string): void {
        if (!this._isTold) this._data.Warn(text);
        this._isTold = true;
    }

    /** Whether the document of a record is made here. */
    protected _IsOwn({ series }: TicketChange, _isMissing: (change: TicketChange) => boolean): boolean {
        return series === `S${this._data.serial}`;
    }

    /** What this device has left unsigned in an earlier run, since documents were asked for. */
    private _findMissing(place: Place): void {
        if (this._searched !== place) this._missing.clear();
        this._searched = place;
        const since = place.OptionsMap.get('optionBaiEnabled')?.updated;
        if (!since) return;
        const isMissing = (change: TicketChange) =>
            change.IsLoaded && change.reason !== 'T' && change.ticketbai === null && (change.created ?? since) >= since;
        const isOwn = (change: TicketChange) => isMissing(change) && this._IsOwn(change, isMissing);
        const missing = place.tickets.flatMap(({ changes }) => changes.filter(isOwn));
        missing.sort((one, other) => one.created!.getTime() - other.created!.getTime());
        for (const change of missing) this._missing.add(change);
    }
}

/** What was uploaded on this device, as bare base64 or as a data address. */
function contentOf({ base64 }: PlaceLink): string | null {
    if (!base64) return null;
    const content = base64.startsWith('data:') ? base64.slice(base64.indexOf(',') + 1) : base64;
    return new TextDecoder().decode(fromBase64(content));
}
