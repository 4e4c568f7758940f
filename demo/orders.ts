/*
 * Turns the catalogue into order lines, drawn at random by moment of the day or asked for by name.
 * The constructor builds a weighted list of products for each moment, and random orders draw from
 * these lists; named orders search the catalogue and draw nothing. Both settle a product's options
 * category by category and finish in newLine, at list price, without applying offers. Random draws
 * share one generator, so adding or reordering a draw changes everything that follows from the
 * same seed.
 */
import type { Catalogue, Choice, Product } from './catalogue';
import type { Moment } from './menu';
import { newLine, type Line } from './pricing';
import type { Random } from './random';

const WISHES = ['Sin ajo, por favor', 'Para compartir', 'Muy caliente', 'Sin sal', 'Primero esto'];

/** Makes up what people order, from what sells at each moment of the day. */
export class Orders {
    /**
     * `until` is the running total of the weights. Two products that sell "b9" and "b3" get 9 and
     * 12 in the list of "b", so the first is picked three times as often.
     */
    private readonly _selling = new Map<Moment, { product: Product; until: number }[]>();

    constructor(
        private readonly _random: Random,
        private readonly _catalogue: Catalogue,
    ) {
        for (const product of _catalogue.products) {
            // This keeps it out of the picks by moment only: `named` and the courses of a set menu
            // still search the whole catalogue.
            if (product.item.unavailable) continue;
            for (const [, moment, often] of product.item.sells.matchAll(/([a-z])(\d)/g)) {
                const list = this._selling.get(moment as Moment) ?? [];
                this._selling.set(moment as Moment, list);
                list.push({ product, until: (list.at(-1)?.until ?? 0) + Number(often) });
            }
        }
    }

    /** What a few people take; some of them the set menu at lunch. */
    order(moment: Moment, people: number): Line[] {
        const lines: Line[] = [];
        const daily = this._catalogue.offers.find(({ isMenu, periods }) => isMenu && periods.length === 0);
        // Drawn once for the whole party, and only at lunch: either everybody takes the set menu
        // or nobody does.
        const menu = moment === 'l' && this._random.chance(0.4) ? daily : null;
        for (let person = 0; person < people; person++) {
            if (menu) {
                for (const course of menu.courses) lines.push(this._line(this._oneOf(course)));
            }
            lines.push(this._line(this._pick(moment)));
            if (!menu && this._random.chance(0.55)) lines.push(this._line(this._pick(moment)));
        }
        return lines;
    }

    /** A product by name, with the named options and the usual choice where one is needed. */
    named(name: string, ...options: string[]): Line {
        const product = this._catalogue.products.find(({ item }) => item.name === name);
        if (!product) throw new Error(`The menu has no ${name}`);
        const chosen: Choice[] = [];
        for (const category of product.categories) {
            // Only options chosen so far count, so a category must come after the one it depends
            // on.
            if (category.when.length > 0 && !chosen.some(({ id }) => category.when.includes(id))) continue;
            const wanted = category.options.filter(option => options.includes(option.name));
            const needed = category.type === 'SINGLE' ? 1 : category.least;
            chosen.push(...(wanted.length > 0 ? wanted : category.options.slice(0, needed)));
        }
        return newLine(product, chosen);
    }

    private _pick(moment: Moment): Product {
        const list = this._selling.get(moment) ?? [...this._selling.values()][0];
        const at = this._random.next() * list.at(-1)!.until;
        let [low, high] = [0, list.length - 1];
        // Finds the first entry whose total lies above `at`. With totals 9 and 12, 9.5 leads to
        // the second.
        while (low < high) {
            const middle = (low + high) >> 1;
            if (list[middle].until > at) high = middle;
            else low = middle + 1;
        }
        return list[low].product;
    }

    private _oneOf(ids: ReadonlySet<number>): Product {
        // A course may name products or whole groups. Row ids start at 1, so 0 matches nothing for
        // a product without a group.
        return this._random.pick(
            this._catalogue.products.filter(({ id, group }) => ids.has(id) || ids.has(group ?? 0)),
        );
    }

    private _line(product: Product): Line {
        const random = this._random;
        const chosen: Choice[] = [];
        for (const { type, least, most, options, when } of product.categories) {
            if (when.length > 0 && !chosen.some(({ id }) => when.includes(id))) continue;
            // The first option is the usual one: with four options it comes up in 0.6 + 0.4 / 4 =
            // 70% of cases.
            if (type === 'SINGLE') chosen.push(random.chance(0.6) ? options[0] : random.pick(options));
            if (type === 'MULTIPLE' && random.chance(0.2)) chosen.push(random.pick(options));
            if (type === 'FIXED') chosen.push(...options.slice(0, random.int(least, most)));
        }
        // From 800 to 1400 grams in steps of 50.
        const weight = product.item.weighed ? random.int(16, 28) * 50 : null;
        const wish = product.item.type !== 'BAR' && random.chance(0.03) ? random.pick(WISHES) : null;
        return newLine(product, chosen, weight, wish);
    }
}
