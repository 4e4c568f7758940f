import { ErrorCode } from '@wire/errors';
import { ProductFlags } from '@wire/flags';
import type { TableName } from '@wire/tables';
import { unzip, type AsyncUnzipOptions, type Unzipped } from 'fflate';
import { setImmediate as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { Refusal } from '../http/answer';
import { hasMoreValues } from '../http/body';
import { storeUpload } from '../files';
import type { DataFolder } from '../folder';
import type { PlantedRow } from '../store/planting';
import type { Store, Values } from '../store/store';

/** Pictures hardly get smaller when they are packed, and the words of a large menu are few. */
const LARGEST = { words: 10 * 1024 * 1024, ratio: 2 };
/** The largest menus have some thousands. */
const MOST_ROWS = 30_000;
const MOST_VALUES = 1_000_000;
/** Others are served after so many rows. */
const PORTION = 1000;

type Entry = Readonly<Record<string, unknown>>;

const bad = (): never => {
    throw new Refusal(ErrorCode.Invalid);
};
const entry = (value: unknown): Entry =>
    typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Entry) : bad();
const list = (value: unknown): readonly Entry[] =>
    Array.isArray(value) ? value.map(entry) : value == null ? [] : bad();
const words = (value: unknown): string | null =>
    value == null ? null : typeof value === 'string' && value.length < 10_000 ? value : bad();

/** How many products stand before a group; where the file doesn't say, groups come first. */
const count = (value: unknown): number =>
    value == null
        ? 0
        : Number.isInteger(value) && Number(value) >= 0 && Number(value) <= MOST_ROWS
          ? Number(value)
          : bad();

function euros(value: unknown): string {
    const cents = String(value ?? '0');
    return /^-?\d{1,9}$/.test(cents) ? (Number(cents) / 100).toFixed(2) : bad();
}

/** What nobody could find in a menu, or order, is not taken in. */
const title = (value: unknown): string => words(value)?.trim() || bad();
const charged = (value: unknown): string => (String(value ?? '').startsWith('-') ? bad() : euros(value));
const kind = (value: unknown): string =>
    value === 'SINGLE' || value === 'MULTIPLE' || value === 'FIXED' ? value : bad();
/** Where it is prepared: no kitchen hears of any other place. Only what is named with the order may leave it open. */
const maker = ({ type, generic }: Entry): string =>
    type === 'BAR' || type === 'KIT' || (type === 'UNK' && generic === true) ? type : type == null ? 'BAR' : bad();

const unpack = promisify<Uint8Array, AsyncUnzipOptions, Unzipped>(unzip);

/** The groups of an exported catalogue; any other file is refused, and one for which there is no room. */
export async function readCatalogue(zip: Uint8Array, hasRoom: (bytes: number) => boolean): Promise<readonly Entry[]> {
    const most = LARGEST.words + LARGEST.ratio * zip.length;
    let isFound = false;
    try {
        // Whoever unpacked it to change a price has packed its folder, and their editor may have put a mark before the text.
        const files = await unpack(zip, {
            filter: ({ name, originalSize }) =>
                !isFound && (isFound = /(^|\/)catalog\.json$/.test(name) && originalSize < most),
        });
        const words = Buffer.from(Object.values(files)[0]);
        return hasMoreValues(words, MOST_VALUES) || !hasRoom(words.length)
            ? bad()
            : list(JSON.parse(new TextDecoder().decode(words)));
    } catch {
        return bad();
    }
}

/** Adds the products of a catalogue to a venue. What the venue has already stays as it is. */
export class CatalogueImport {
    private readonly _groups = new Map<string, string>();
    private readonly _rows: PlantedRow[] = [];

    constructor(
        private readonly _store: Store,
        private readonly _folder: DataFolder,
        private readonly _place: string,
    ) {}

    async add(groups: readonly Entry[]): Promise<void> {
        // Between two products all groups have room, in the order of the file.
        const step = groups.length + 1;
        const first = this._end;
        for (const [index, group] of groups.entries()) {
            const parent = this._group(group, first + count(group.before) * step + index);
            const start = parent === null ? first : 0;
            for (const [at, product] of list(group.products).entries()) {
                this._product(product, parent, start + (at + 1) * step);
                // Each may bring a photo, which waits for the disk.
                await pause();
            }
        }
        while (this._rows.length > 0) {
            const rows = this._rows.splice(0, this._wholeProducts());
            // The venue's row names those of its products that have come since the last answer: both go out together.
            this._store.write(() => {
                this._store.plant(rows);
                this._store.touch('PLACE', this._place);
            });
            await pause();
        }
    }

    /** How many rows to store next: a product comes with all of its parts. */
    private _wholeProducts(): number {
        const next = this._rows.findIndex(({ table }, at) => at >= PORTION && table === 'PRODUCT');
        return next < 0 ? this._rows.length : next;
    }

    /** The first place behind all that the venue has at the top of its menu. */
    private get _end(): number {
        const top = this._store.find('PRODUCT', { place: this._place, parent: null });
        return Math.max(-1, ...top.filter(({ status }) => status !== 'DE').map(({ sort }) => Number(sort))) + 1;
    }

    private _group(group: Entry, sort: number): string | null {
        const name = words(group.name);
        if (name === null) return null;
        const parent = this._groups.get(words(group.parent) ?? '') ?? null;
        const values = {
            ...this._looks(group),
            parent,
            sort,
            isgroup: true,
            generic: false,
            type: 'BAR',
            flags: '00000',
        };
        const objid = this._insert('PRODUCT', { ...values, status: 'AC', place: this._place });
        this._groups.set(name, objid);
        return objid;
    }

    private _product(product: Entry, parent: string | null, sort: number): void {
        const objid = this._insert('PRODUCT', {
            ...this._looks(product),
            name: title(product.name),
            status: 'AC',
            place: this._place,
            code: words(product.code),
            parent,
            sort,
            price: charged(product.price),
            type: maker(product),
            isgroup: false,
            generic: product.generic === true,
            flags: ProductFlags.with(null, {
                MarketPrice: product.market === true,
                Weighted: product.weight === true,
                HideApp: product.hideapp === true,
                HideWeb: product.hideweb === true,
                HidePdf: product.hidepdf === true,
            }),
        });
        const options = new Map<string, string>();
        const named = (value: Entry): string => `${words(value.category)}\n${words(value.option)}`;
        const categories = list(product.categories).map((category, index) => {
            const bounds = { fxmin: category.min ?? null, fxmax: category.max ?? null };
            const values = {
                product: objid,
                name: words(category.name),
                type: kind(category.type),
                sort: index,
                ...bounds,
            };
            const id = this._insert('CATEGORY', values);
            list(category.options).forEach((option, place) => {
                const values = {
                    product: objid,
                    category: id,
                    name: words(option.name),
                    sort: place,
                    catalog: false,
                };
                const more = { description: words(option.description), price: euros(option.price), status: 'AC' };
                const key = `${words(category.name)}\n${words(option.name)}`;
                options.set(key, this._insert('PRODUCTOPT', { ...values, ...more }));
            });
            return { id, depends: list(category.depends) };
        });
        for (const { id, depends } of categories) {
            for (const productopt of depends.map(condition => options.get(named(condition)))) {
                if (productopt) this._insert('CATEGORYDEP', { category: id, productopt });
            }
        }
        // One without options or a name of its own stands for the product itself, and every device makes it anew.
        const choices = list(product.directs).filter(
            ({ options, name, code }) => list(options).length > 0 || name !== product.name || code,
        );
        choices.forEach((choice, index) => {
            const values = { ...this._looks(choice), product: objid, code: words(choice.code), sort: index };
            const preselect = this._insert('PRESELECT', values);
            for (const prodopt of list(choice.options).map(option => options.get(named(option)))) {
                if (prodopt) this._insert('PRESELECTOPT', { status: 'AC', preselect, prodopt });
            }
        });
    }

    /** Answers the id that the row will have. */
    private _insert(table: TableName, values: Values): string {
        if (this._rows.length === MOST_ROWS) return bad();
        const objid = this._store.reserveId(table);
        this._rows.push({ table, objid, values });
        return objid;
    }

    private _looks({ name, description, photo }: Entry): Record<string, string | null> {
        const stored = typeof photo === 'string' && photo ? storeUpload(this._folder, photo) : null;
        return { name: words(name), description: words(description), photo: stored };
    }
}
