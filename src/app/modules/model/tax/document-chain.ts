import { OWN_SIGNING_MS } from '@wire/ticketbai';
import { firstValueFrom, race, timer } from 'rxjs';
import { fromBase64 } from '../values/base64';
import { dayAndTime } from '../values/local-time';
import { pemBlocks, validity } from './pem';
import type { Place } from '../place';
import type { PlaceLink } from '../place-link';
import { sharedTime } from '../values/shared-clock';
import type { LastInvoice, ModelSurroundings } from '../base/surroundings';
import type { TicketChange } from '../ticket-change';

const CERTIFICATE_LIMIT_MS = 4000;
/** After that an order is stored without its document: until then a reload or an empty battery would take the payment along. */
const PATIENCE_MS = 200;
const MOST_FAILURES = 3;
/** What one window has written reaches the others a moment later. */
const SEEN_MS = 50;
const HOUR = 3600_000;
const DAY = 24 * HOUR;
/** Somewhat earlier than the server begins, so that they don't both sign it. */
const OWN_MS = OWN_SIGNING_MS - HOUR;
/** How long before the certificate ends the owner hears of that: a new one takes days. */
const NOTICE_MS = 30 * DAY;

/**
 * Makes the signed documents of this device one after the other, for each names the one before it. What can't be signed
 * now is signed later, before anything newer.
 */
export class DocumentChain {
    private readonly _missing = new Set<TicketChange>();
    private _searched: Place | null = null;
    private _turn: Promise<void> = Promise.resolve();
    private _making: Promise<boolean> | null = null;
    /** A device that has read the certificate once goes on signing while the network is down. */
    private _certificate: { readonly url: string; readonly pem: string } | null = null;
    private _reading: Promise<void> | null = null;
    /** When the user was told of what, and at which venue. */
    private readonly _told = new Map<string, number>();

    constructor(private readonly _data: ModelSurroundings) {}

    /**
     * Gives the record its document where the venue has to send one. It never fails: the ticket is sent all the same. And it
     * never takes long: a document that has to wait for others, or for the certificate, follows by itself.
     */
    async Issue(change: TicketChange): Promise<void> {
        const place = change.ticket?.place;
        if (!place?.SendBAIEnabled) return;
        const issued = this._inTurn(async () => {
            // Meanwhile it may have been signed with others that were late, or the user has left: then that waits until somebody is
            // back.
            const isDue = !isStored(change) || (this._data.place === place && !change.ticketbai);
            if (isDue) await this._issue(place, change);
        });
        await firstValueFrom(race(issued, timer(PATIENCE_MS)));
    }

    /** Ends when the documents that were asked for until now are made, or can't be. */
    get Issued(): Promise<void> {
        return this._turn;
    }

    /** Signs what could not be signed before, and has the certificate at hand for when the network is down. */
    Repair(place: Place): Promise<void> {
        return this._inTurn(async () => {
            if (this._data.place !== place) return;
            this._findMissing(place);
            await this._issue(place, null);
        });
    }

    /** No record is known that still waits for its document. */
    get IsComplete(): boolean {
        return this._missing.size === 0;
    }

    /** The user leaves the venue: the document that is being made is kept, and what still waits is signed later. */
    async Leave(): Promise<void> {
        this._searched = null;
        this._missing.clear();
        // Its turn reports what goes wrong.
        await this._making?.catch(() => false);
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

    /** The invoice that the document of a record names. One without a signature is no part of the chain. */
    async LastSigned(place: Place, change: TicketChange): Promise<LastInvoice | null> {
        const known = await this._data.GetLastInvoice(place);
        const isKnown = ({ reason, series, invoice }: TicketChange) =>
            reason !== 'C' && series === known?.series && invoice === known?.invoice;
        // Its document was lost with the device that made it: it is signed again, now or after others.
        const last = [change, ...this._missing].some(isKnown) ? known?.before : known;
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
        const exclusive = () => {
            if (!locks) return work();
            return new Promise<void>((resolve, reject) => {
                const held = async () => {
                    await work().then(resolve, reject);
                    await firstValueFrom(timer(SEEN_MS));
                };
                locks.request(`zbo-documents-${this._data.serial}`, held).catch(reject);
            });
        };
        this._turn = this._turn.then(exclusive).catch(error => console.error('[TICKETBAI]', error));
        return this._turn;
    }

    private async _issue(place: Place, change: TicketChange | null): Promise<void> {
        if (this._searched !== place) this._findMissing(place);
        if (change) this._missing.delete(change);
        for (const late of this._missing) if (late.ticketbai || !this._IsOwn(late)) this._missing.delete(late);
        const waiting = [...this._missing];
        if (change) this._missing.add(change);
        const obstacle = await this._obstacle(place);
        if (obstacle) {
            if (change) this._tell(obstacle);
            return;
        }
        let failures = 0;
        for (const late of waiting) {
            // The user has left the venue.
            if (!this._missing.has(late)) break;
            this._making = this._make(late);
            // A certificate that signs nothing must not hold up the sale for each document that waits.
            if (!(await this._making) && ++failures === MOST_FAILURES) break;
        }
        if (change && this._missing.has(change)) await (this._making = this._make(change));
        this._announceEnd(place);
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
        this._data.SetLastInvoice(change);
        if (isStored(change)) await change.ticketbai.DoCommit();
        return true;
    }

    private async _obstacle(place: Place): Promise<string | null> {
        // Browsers hand out their cryptography only to pages that came safely.
        if (!globalThis.crypto?.subtle) return '@ticketbai_insecure_page';
        return (await this.ReadUserCert(place)) ? null : '@ticketbai_certificate_missing';
    }

    /** Once a day: a message at each sale would only be in the way. */
    private _tell(text: string, values?: readonly string[]): void {
        const now = Date.now();
        const key = `${this._data.place?.objid} ${text}`;
        if (now - (this._told.get(key) ?? 0) < DAY) return;
        this._told.set(key, now);
        this._data.Warn(text, values);
    }

    private _announceEnd(place: Place): void {
        if (!this._certificate || !place.IsOwner(this._data.session?.user ?? null)) return;
        // Those of its issuers may stand beside it, and last longer.
        const ends = pemBlocks(this._certificate.pem, 'CERTIFICATE').map(block => Number(validity(block)?.until));
        const [end, now] = [Math.min(...ends), Date.now()];
        if (end < now) this._tell('@ticketbai_certificate_invalid');
        else if (end < now + NOTICE_MS) this._tell('@ticketbai_certificate_ends', [dayAndTime(end).date]);
    }

    /** Whether the document of a record is made here. */
    protected _IsOwn({ series, updated }: TicketChange): boolean {
        return series === `S${this._data.serial}` && sharedTime() - (updated?.getTime() ?? Infinity) < OWN_MS;
    }

    /** Its venue had its invoices signed when it was made. Older records don't say that, and go by the last switching on. */
    protected _IsMissing({ IsLoaded, reason, ticketbai, tbai, created, ticket }: TicketChange): boolean {
        if (!IsLoaded || reason === 'T' || ticketbai) return false;
        const since = ticket?.place?.OptionsMap.get('optionBaiEnabled')?.updated;
        return tbai || Boolean(since && (created ?? since) >= since);
    }

    /** What this device has left unsigned in an earlier run. */
    private _findMissing(place: Place): void {
        if (this._searched !== place) this._missing.clear();
        this._searched = place;
        const isOwn = (change: TicketChange) => this._IsMissing(change) && this._IsOwn(change);
        const missing = place.tickets.flatMap(({ changes }) => changes.filter(isOwn));
        missing.sort((one, other) => one.created!.getTime() - other.created!.getTime());
        for (const change of missing) this._missing.add(change);
    }
}

/** Its record has gone out, and takes no document along any more. */
const isStored = ({ InCommit, IsLoaded }: TicketChange): boolean => InCommit || IsLoaded;

/** What was uploaded on this device, as bare base64 or as a data address. */
function contentOf({ base64 }: PlaceLink): string | null {
    if (!base64) return null;
    const content = base64.startsWith('data:') ? base64.slice(base64.indexOf(',') + 1) : base64;
    return new TextDecoder().decode(fromBase64(content));
}
