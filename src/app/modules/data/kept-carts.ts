import { inject } from '@angular/core';
import { Subscription, auditTime, filter, merge } from 'rxjs';
import { languageService } from '../common/language-service';
import { toastService } from '../common/toast-service';
import type { dataService } from '../data-service';
import { KeptCart, keepCart, refillCart } from '../model/orders/kept-cart';
import type { Place } from '../model/place';
import type { Ticket } from '../model/ticket';
import { StoredCart, storeService } from '../store-service';
import { syncService } from '../sync-service';

/** After this time nobody waits for it any more. */
const OLD_MS = 8 * 60 * 60 * 1000;
/** Somebody who taps fast is heard once. */
const PAUSE_MS = 100;

/**
 * Keeps orders that were not sent yet: phones end pages by themselves when they need memory, and people reload them. What was
 * left is in the carts again as soon as the venue has loaded.
 */
export class KeptCarts {
    private readonly _store = inject(storeService);
    private readonly _sync = inject(syncService);
    private readonly _lang = inject(languageService);
    private readonly _toast = inject(toastService);
    /** All that the device keeps, also for others. */
    private _stored: Promise<readonly StoredCart[]> | null = null;
    private _place: Place | null = null;
    private _own = new Map<Ticket, KeptCart>();
    /** Those whose changes are being stored. */
    private readonly _sent = new WeakSet<Ticket>();
    private _following: Subscription | null = null;
    private readonly _loading: Subscription;

    constructor(private readonly _data: dataService) {
        const isLoaded = ({ act }: { act: number }) => act === 1;
        this._loading = this._sync.OnRefreshPercent.pipe(filter(isLoaded)).subscribe(() => void this.Open());
    }

    /**
     * Before all objects go: the carts stay as they are until somebody is back. Leaving the venue is no reason, for an order
     * may still be on its way to the disk.
     */
    Leave(): void {
        this._following?.unsubscribe();
        this._following = this._place = null;
        this._own.clear();
    }

    OnDestroy(): void {
        this.Leave();
        this._loading.unsubscribe();
    }

    /** A person, or the visit of a guest. */
    private get _who(): string | null {
        const { qrcode, session, user } = this._data;
        if (qrcode) return session?.objid ? `SESSION@${session.objid}` : null;
        return user?.objid ? `USER@${user.objid}` : null;
    }

    /** Asked again once a venue that was made here has its id. */
    async Open(): Promise<void> {
        const { place } = this._data;
        const who = this._who;
        if (!place?.objid || !who || place === this._place) return;
        this.Leave();
        this._place = place;
        const stored = await (this._stored ??= this._store.GetCarts());
        if (this._place !== place) return;
        const isOwn = (cart: StoredCart) => cart.place === place.objid && cart.who === who;
        const isNew = ({ at }: StoredCart) => at > Date.now() - OLD_MS;
        this._refill(
            place,
            stored.filter(cart => isOwn(cart) && isNew(cart)),
        );
        const others = stored.filter(cart => !isOwn(cart) && isNew(cart));
        const save = () => void this._store.SetCarts(this._list(place, who, others));
        // Begins at once. And a disk that was full may still hold what was sent meanwhile: it would be sent twice.
        this._following = merge(this._store.OnUnsaved, place.OnCartChange.pipe(auditTime(PAUSE_MS))).subscribe(save);
        const storing = place.OnTicket.pipe(filter(({ event }) => event === 'OnStore')).subscribe(({ ticket }) => {
            this._end(ticket, place.cart);
            this._store.StageCarts(this._list(place, who, others));
        });
        this._following.add(storing);
    }

    /** Its changes are about to be stored, or those that were made on a copy of it. */
    private _end(ticket: Ticket, open: readonly Ticket[]): void {
        const isIts = (cart: Ticket) => cart.CopyOf === ticket && !open.includes(cart);
        for (const cart of [ticket, ...[...this._own.keys()].filter(isIts)]) this._sent.add(cart);
    }

    private _refill(place: Place, carts: readonly StoredCart[]): void {
        // The page may have ended just after an order was sent, or somebody has been at another venue.
        const isHere = (uuid: string) => this._isKnown(uuid) || place.cart.some(({ _uuid }) => _uuid === uuid);
        const missing = carts.filter(({ uuid }) => !isHere(uuid)).flatMap(cart => refillCart(place, cart));
        if (!missing.length) return;
        this._toast.ShowAlert('danger', this._lang.tr('@cart_products_gone', [[...new Set(missing)].join(', ')]));
    }

    /** An order that the server has, or will be sent, comes back by itself. */
    private _isKnown(uuid: string): boolean {
        return this._sync.IdOf(uuid) !== null || this._sync.Changes.some(({ relation }) => relation._uuid === uuid);
    }

    private _list(place: Place, who: string, others: readonly StoredCart[]): readonly StoredCart[] {
        // An order that was sent stays until its changes are stored, which may take as long as the server's answer.
        // Those of guests may be paid before they count; staff have given up what they left without sending it.
        const isSending = ({ CopyOf, isplaced, status }: Ticket) =>
            CopyOf ? isplaced : status !== 'DE' && (status !== 'PR' || !this._data.IsStaff);
        const sending = [...this._own].filter(([cart]) => isSending(cart) && !this._sent.has(cart));
        const open = place.cart.flatMap(cart => {
            const kept = this._isKnown(cart._uuid) ? null : keepCart(cart);
            return kept ? [[cart, kept] as const] : [];
        });
        this._own = new Map([...sending, ...open]);
        const at = Date.now();
        const own = [...this._own.values()].map(cart => ({ ...cart, place: place.objid!, who, at }));
        const all = [...others, ...own];
        this._stored = Promise.resolve(all);
        return all;
    }
}
