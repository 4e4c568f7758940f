/*
 * Writes a venue's catalogue into a zip with one catalog.json, and sends a catalogue file to the
 * server in packets. An export first counts the products before each group, then turns groups,
 * products, categories and choices into plain records, which refer to parents and options by name,
 * with the pictures inside as base64. An import does not look into the file: it passes the bytes
 * on as base64, one packet after another, and stops at the first without an answer. Both take
 * their wait toast away in a finally block, however they end.
 */
import { Injectable, inject } from '@angular/core';
import { uuidv4 } from '@wire/uuid';
import { alertService } from '../common/alert-service';
import { languageService } from '../common/language-service';
import { toastService } from '../common/toast-service';
import { toBase64 } from '../model/values/base64';
import type { Place } from '../model/place';
import type { Product } from '../model/product';
import type { ProductCategory } from '../model/product-category';
import { inOrder } from '../model/catalogue/in-order';
import type { ProductSelect } from '../model/product-select';
import { offerFile } from '../data/files';
import { ServiceRequests } from '../data/service-requests';

const IMPORT = 'catalog/import.php';
/** A multiple of four: each packet can be decoded by itself. */
const PACKET = 2_621_440;
const WAIT_MS = 60_000;
/** A packet takes its time on a slow line. */
const PACKET_LIMIT_MS = 10 * 60_000;

/** A group with what lies in it, in their order; the top has no group. */
export interface CatalogueGroup {
    readonly group: Product | null;
    readonly products: readonly Product[];
}

interface Pictured {
    readonly photo: string | null;
    readonly base64: string | null;
}

/** In whole cents. */
const cents = (price: number | null) => String(Math.floor((price ?? 0) * 100 + 0.5 + 1e-7));

/** The whole catalogue of a venue as one file, to keep or to take into another venue. */
@Injectable({ providedIn: 'root' })
export class catalogueFile {
    private readonly _lang = inject(languageService);
    private readonly _toast = inject(toastService);
    private readonly _alert = inject(alertService);
    private readonly _requests = inject(ServiceRequests);

    /** Offers the file. Without an answer for a picture there is none: it would lose the picture unnoticed. */
    async Export(place: Place, groups: readonly CatalogueGroup[]): Promise<void> {
        this._toast.ShowWait('@loading_wait', WAIT_MS);
        const name = `${place.name} - catalog.zip`;
        try {
            const list = [];
            // Counted over all levels first, because a group stands among the products of one
            // entry while its own record comes from another.
            const before = productsBefore(groups);
            for (const { group, products } of groups) {
                // Only where it holds, as with the marks of products below.
                const count = group && before.get(group);
                list.push({ ...(await groupRecord(group, products)), ...(count && { before: count }) });
            }
            // Loaded only when somebody exports, and inside the try, so that a failed load is told
            // like any other error.
            const { strToU8, zipSync } = await import('fflate');
            const archive = zipSync({ 'catalog.json': strToU8(JSON.stringify(list)) });
            offerFile(new Blob([archive], { type: 'application/zip' }), name, true, null);
        } catch (error) {
            console.error('[PRODUCTS] the catalogue could not be exported', error);
            this._tell('danger', '@login_connection_error');
            return;
        } finally {
            this._toast.HideWait();
        }
        // Reached only after success, since the catch has returned, and by then the wait toast is
        // gone.
        await this._alert.Tell(
            this._lang.tr('@place_download_tittle'),
            this._lang.tr('@place_download_message', [name]),
            true,
        );
    }

    /** Sends the file to the server, whose changes come back as any others do. */
    async Import(place: Place, file: File): Promise<void> {
        this._toast.ShowWait('@loading_wait', WAIT_MS);
        try {
            // A file that cannot be read counts as one of zero bytes, so both end in the same
            // message instead of an exception.
            const text = toBase64(new Uint8Array(await file.arrayBuffer().catch(() => new ArrayBuffer(0))));
            if (!text) return this._tell('danger', '@place_import_unreadable');
            if (await this._send(place, text)) this._tell('success', '@place_import_done');
        } finally {
            this._toast.HideWait();
        }
    }

    private async _send(place: Place, text: string): Promise<boolean> {
        // One id for all packets of a file; with index and total it tells which belong together
        // and in what order.
        const id = uuidv4();
        // 6,000,000 characters make 3 packets: two of 2,621,440 and a last one of 757,120.
        const total = Math.ceil(text.length / PACKET);
        for (let index = 0; index < total; index++) {
            const base64 = text.slice(index * PACKET, (index + 1) * PACKET);
            const answer = await this._requests.AskOrTell(IMPORT, {
                params: { place: place.objid },
                body: { uuidv4: id, index, total, psize: PACKET, base64 },
                limit: PACKET_LIMIT_MS,
                unreached: '@login_connection_error',
            });
            // No later packet is sent, and Import then shows no success.
            if (!answer) return false;
        }
        return true;
    }

    private _tell(color: 'success' | 'danger', text: string): void {
        this._toast.ShowAlert(color, this._lang.tr(text));
    }
}

/**
 * What the file lists as a product: no groups, nothing still in the shared catalogue (CT) and
 * nothing removed (DE). Counting and writing both use this test, so before matches positions in
 * the written list.
 */
const isOwn = ({ isgroup, status }: Product) => !isgroup && status !== 'CT' && status !== 'DE';

/** How many products stand before each group at its place of the menu: the file holds the two apart. */
function productsBefore(groups: readonly CatalogueGroup[]): ReadonlyMap<Product, number> {
    const before = new Map<Product, number>();
    for (const { products } of groups) {
        let passed = 0;
        // For a group, two products and another group, the first group gets 0 and the second 2; a
        // product that is not written does not count.
        for (const product of products) {
            if (product.isgroup) before.set(product, passed);
            else if (isOwn(product)) passed++;
        }
    }
    return before;
}

async function groupRecord(group: Product | null, products: readonly Product[]) {
    const records = [];
    for (const product of products.filter(isOwn)) records.push(await productRecord(product));
    return {
        parent: group?.parent?.name ?? null,
        name: group?.name ?? null,
        photo: group && (await pictureOf(group)),
        description: group?.description ?? null,
        products: records,
    };
}

async function productRecord(product: Product) {
    const { name, code, description, price, type, categories, selects, Direct } = product;
    const { MarketPrice, IsWeighted, IsGeneric, HideApp, HideWeb, HidePdf } = product;
    const choices = [];
    const photo = await pictureOf(product);
    // The choices keep their owner's order, and Direct, where there is one, comes last. Pictures
    // are fetched one at a time.
    for (const choice of [...inOrder(selects), ...(Direct ? [Direct] : [])]) choices.push(await choiceRecord(choice));
    return {
        name,
        code,
        photo,
        description,
        price: cents(price),
        type,
        categories: inOrder(categories).map(categoryRecord),
        directs: choices,
        // Only where they hold, so that all other products read as they always have.
        ...(MarketPrice && { market: true }),
        ...(IsWeighted && { weight: true }),
        ...(IsGeneric && { generic: true }),
        ...(HideApp && { hideapp: true }),
        ...(HideWeb && { hideweb: true }),
        ...(HidePdf && { hidepdf: true }),
    };
}

/**
 * Conditions are written as names of category and option; one whose option is absent keeps its
 * entry, but without the names, as JSON drops undefined fields.
 */
function categoryRecord({ name, type, options, depends, fxmin, fxmax }: ProductCategory) {
    return {
        name,
        type,
        options: inOrder(options).map(({ name, description, price }) => ({ name, description, price: cents(price) })),
        depends: depends.map(({ option }) => ({ category: option?.category?.name, option: option?.name })),
        ...(type === 'FIXED' && { min: fxmin, max: fxmax }),
    };
}

async function choiceRecord(choice: ProductSelect) {
    // Options that are not valid are left out, while the choice itself is still written.
    const chosen = choice.options.filter(({ IsValid }) => IsValid);
    const options = chosen.map(({ option }) => ({ category: option?.category?.name, option: option?.name }));
    return { name: choice.name, code: choice.code, photo: await pictureOf(choice), options };
}

/**
 * A picture already held as base64 needs no request. Otherwise an HTTP error gives null and the
 * export goes on, while a fetch that rejects ends the whole export in its catch.
 */
async function pictureOf({ photo, base64 }: Pictured): Promise<string | null> {
    if (base64 || !photo) return base64;
    const answer = await fetch(photo);
    return answer.ok ? toBase64(new Uint8Array(await answer.arrayBuffer())) : null;
}
