import type { CartOffer } from '../orders/cart-offers';
import { groupLike } from '../values/cart-rows';
import { sumCents, toCents } from '../values/price-parts';
import type { Ticket } from '../ticket';
import type { TicketProduct } from '../ticket-product';

/** What a price that was set by hand makes of an amount. */
interface Adjusted {
    readonly fixed: boolean;
    /** It costs nothing. */
    readonly house: boolean;
    readonly adjust: number;
}

/** Units of a ticket that are alike. */
export interface ReceiptLine extends Adjusted {
    /** For what is weighed the kilograms. */
    readonly count: number;
    readonly name: string;
    /** For one, or for a kilogram. */
    readonly price: number;
    readonly charge: number;
    readonly weight: boolean;
    /** Given back, or taken off. */
    readonly gone: boolean;
    /** An offer takes it in. */
    readonly offer: boolean;
    readonly options: readonly { readonly name: string; readonly price: number }[];
}

/** Applied offers that are alike. */
export interface ReceiptOffer extends Adjusted {
    readonly name: string;
    readonly count: number;
    readonly price: number;
    readonly total: number;
    readonly products: readonly OfferLine[];
}

interface OfferLine {
    readonly name: string;
    readonly size: number;
    /** What its options cost on top of the offer. */
    readonly price: number;
    readonly charge: number;
}

function likeness({ product, status, charge, market, weight, options }: TicketProduct): unknown[] {
    return [product?.objref, status, charge, market, weight, options.map(({ option }) => option?.objref).sort()];
}

const readyMadeOf = (item: TicketProduct) => item.product?.directs.find(direct => direct.IsChosen(item));

const nameOf = (item: TicketProduct): string => (readyMadeOf(item) ?? item.product)?.name ?? '';

/** The units that are not part of a menu, as they are listed: what is still to come first, what was cancelled last. */
export function receiptLines(ticket: Ticket): { BAR: ReceiptLine[]; KIT: ReceiptLine[] } {
    const { ProductsToPrepare, ProductsToRefund, ProductsDelivered, ProductsCancelled } = ticket;
    const rows = [...ProductsToPrepare, ...ProductsToRefund, ...ProductsDelivered, ...ProductsCancelled];
    const items = rows.flatMap(({ product }) => product!.requested).filter(item => !item.InOffer?.offer?.ismenu);
    const alike = groupLike(items, item => JSON.stringify([...likeness(item), item.InOffer !== null, item.fixed]));
    const isFood = ([{ product }]: readonly TicketProduct[]) => product?.type === 'KIT';
    const withOptions = ticket.place?.ExtendTicket ?? false;
    return {
        BAR: alike.filter(units => !isFood(units)).map(units => lineOf(units, withOptions)),
        KIT: alike.filter(isFood).map(units => lineOf(units, withOptions)),
    };
}

function lineOf(units: readonly TicketProduct[], withOptions: boolean): ReceiptLine {
    const [first] = units;
    const { product, fixed, market, status } = first;
    const weight = first.weight !== null;
    const charge = sumCents(units, fullPrice);
    const options = withOptions && !readyMadeOf(first) ? first.options : [];
    return {
        name: nameOf(first),
        count: weight ? units.reduce((grams, unit) => grams + (unit.weight ?? 0), 0) / 1000 : units.length,
        price: weight ? ((product?.MarketPrice ? market : product?.price) ?? 0) : fullPrice(first),
        charge,
        weight,
        gone: status === 'UN' || status === 'DE',
        offer: first.InOffer !== null,
        fixed,
        house: fixed && !first.charge,
        adjust: fixed ? toCents(sumCents(units, unit => unit.charge) - charge) : 0,
        options: options.map(({ option }) => ({ name: option?.name ?? '', price: option?.price ?? 0 })),
    };
}

/** What a unit costs without an offer, and without a price that was set by hand. */
function fullPrice(item: TicketProduct): number {
    const isOther = item.fixed || item.InOffer !== null;
    return (isOther ? item.price : item.charge) ?? item.TotalPrice;
}

export function receiptOffers(ticket: Ticket): { menus: ReceiptOffer[]; offers: ReceiptOffer[] } {
    const applied = ticket.OffersToDeliver.map(({ offer }) => offer!);
    const isMenu = ({ offer }: CartOffer) => offer?.ismenu ?? false;
    return {
        menus: applied.filter(isMenu).map(offerOf),
        offers: applied.filter(row => !isMenu(row)).map(offerOf),
    };
}

function offerOf({ offer, fixed, fixedprice, requested, products }: CartOffer): ReceiptOffer {
    const units = products.flatMap(({ active, refund }) => [...active, ...refund]);
    const lines = groupLike(units, item => JSON.stringify(likeness(item))).map(offerLine);
    const price = offer?.price ?? 0;
    const count = requested.length;
    // Not that of its units: one of them may have had a price of its own when the offer took it in.
    const charged = sumCents(requested, ({ charge }) => charge);
    const total = fixed ? toCents(count * price + sumCents(lines, ({ charge }) => charge)) : charged;
    const house = fixed && !fixedprice;
    const adjust = fixed ? toCents(charged - total) : 0;
    return { name: offer?.name ?? '', count, price, total, products: lines, fixed, house, adjust };
}

function offerLine(units: readonly TicketProduct[]): OfferLine {
    const [first] = units;
    const { OfferPrice } = first;
    return { name: nameOf(first), size: units.length, price: OfferPrice, charge: toCents(units.length * OfferPrice) };
}
