import { groupLike } from '../../../../modules/model/values/cart-rows';
import { sumCents } from '../../../../modules/model/values/price-parts';
import type { TicketProduct } from '../../../../modules/model/ticket-product';

/** The units of an applied offer that are alike, at the price that is being tried out. */
export interface OfferRow {
    readonly requested: readonly TicketProduct[];
    readonly TotalPrice: number;
    readonly ChargePrice: number;
    readonly savings: number;
    readonly percent: number;
}

/** Their shares of the offer's price may differ by a cent, and part nothing. */
const likeness = ({ product, market, weight, options }: TicketProduct) =>
    JSON.stringify([product?.objref, market, weight, options.map(({ option }) => option?.objref).sort()]);

export function offerRows(
    units: readonly TicketProduct[],
    charge: (unit: TicketProduct) => number,
): readonly OfferRow[] {
    return groupLike(units, likeness).map(requested => {
        const TotalPrice = sumCents(requested, unit => unit.TotalPrice);
        const ChargePrice = sumCents(requested, charge);
        const percent = TotalPrice ? Math.round((1 - ChargePrice / TotalPrice) * 100) : 0;
        return { requested, TotalPrice, ChargePrice, savings: TotalPrice - ChargePrice, percent };
    });
}
