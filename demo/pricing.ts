import type { Choice, Offer, Product } from './catalogue';
import type { LocalTime } from './local-time';
import type { MenuPeriod } from './menu';

/** One ordered unit. All amounts are whole cents. */
export interface Line {
    readonly product: Product;
    readonly options: readonly Choice[];
    /** Grams of a weighed product. */
    readonly weight: number | null;
    /** Charged as somebody typed it. */
    fixed: boolean;
    readonly comments: string | null;
    readonly price: number;
    charge: number;
    /** Its place in the list of applied offers. */
    offer: number | null;
}

export interface AppliedOffer {
    readonly offer: Offer;
    readonly charge: number;
}

export interface Bill {
    readonly lines: readonly Line[];
    readonly offers: readonly AppliedOffer[];
    /** What the lines and offers come to, before supplements. */
    readonly total: number;
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

export function newLine(
    product: Product,
    options: readonly Choice[],
    weight: number | null = null,
    comments: string | null = null,
): Line {
    const own = product.item.price ?? 0;
    const price =
        (weight === null ? own : Math.round((own * weight) / 1000)) + sum(options.map(option => option.price));
    return { product, options, weight, fixed: false, comments, price, charge: price, offer: null };
}

export function isOpen(periods: readonly MenuPeriod[], { weekday, minutes }: LocalTime): boolean {
    const toMinutes = (text: string): number => Number(text.slice(0, 2)) * 60 + Number(text.slice(3));
    const covers = ({ weekdays, ini, end }: MenuPeriod): boolean =>
        weekdays[weekday] === '1' && minutes >= toMinutes(ini) && minutes <= toMinutes(end);
    return periods.length === 0 || periods.some(covers);
}

/** Options that cost extra although the product is part of an offer. */
function surcharge({ options }: Line, offer: Offer): number {
    return sum(options.filter(({ id }) => !offer.included.has(id)).map(({ price }) => Math.max(0, price)));
}

/** The lines that the offer would take, dearest first for each course, or null when a course stays empty. */
function match(offer: Offer, lines: readonly Line[]): { taken: Line[]; savings: number } | null {
    const taken: (Line | undefined)[] = offer.courses.map(() => undefined);
    for (const line of lines) {
        const { id, group } = line.product;
        const free = offer.courses.findIndex((course, at) => {
            return !taken[at] && (course.has(id) || (group !== null && course.has(group)));
        });
        if (free >= 0) taken[free] = line;
    }
    const found = taken.filter(line => line !== undefined);
    if (found.length < taken.length) return null;
    return { taken: found, savings: sum(found.map(line => line.charge - surcharge(line, offer))) - offer.price };
}

/** Applies the offers that save the customer most, as the till does, and adds up. */
export function priceOrder(ordered: readonly Line[], offers: readonly Offer[], time: LocalTime): Bill {
    const lines: Line[] = ordered.map(line => ({ ...line }));
    const applied: AppliedOffer[] = [];
    const active = offers.filter(offer => isOpen(offer.periods, time));
    let left: Line[] = [...lines].sort((a, b) => b.charge - a.charge);
    for (;;) {
        const found = active
            .map(offer => ({ offer, match: match(offer, left) }))
            .filter(({ match }) => match !== null && match.savings >= 0)
            .sort((a, b) => b.match!.savings - a.match!.savings || b.offer.price - a.offer.price)[0];
        if (!found) break;
        const { taken } = found.match!;
        share(taken, found.offer, applied.length);
        applied.push({ offer: found.offer, charge: sum(taken.map(line => line.charge)) });
        left = left.filter(line => !taken.includes(line));
    }
    return { lines, offers: applied, total: sum(lines.map(line => line.charge)) };
}

/** Gives one line of a priced order to the guest, unless an offer counts on it. */
export function giveAway(bill: Bill): Bill {
    const line = bill.lines.find(({ offer }) => offer === null);
    if (!line || bill.lines.length < 2) return bill;
    const total = bill.total - line.charge;
    Object.assign(line, { fixed: true, charge: 0 });
    return { ...bill, total };
}

/** Spreads the offer's price over its lines by their list price; the last takes what rounding leaves. */
function share(lines: readonly Line[], offer: Offer, index: number): void {
    const weights = lines.map(line => line.product.item.price ?? 0);
    const whole = sum(weights);
    let left = offer.price;
    lines.forEach((line, at) => {
        const part = at === lines.length - 1 ? left : Math.round((offer.price * weights[at]) / whole);
        left -= part;
        line.charge = part + surcharge(line, offer);
        line.offer = index;
    });
}
