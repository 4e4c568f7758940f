import type { Product } from '../../model/product';
import type { ItemInfo, Ticket } from '../../model/ticket';
import type { Dice } from '../../sync/testing/dice';

/** What is typed with the order where the menu has no price, or one by weight. */
export function typedWith({ MarketPrice, IsWeighted }: Product, dice: Dice): ItemInfo | null {
    if (!MarketPrice && !IsWeighted) return null;
    return {
        market: MarketPrice ? 8 + dice.Below(2000) / 100 : null,
        weight: IsWeighted ? 50 + dice.Below(400) : null,
    };
}

/** Most things cost what the menu says; some are on the house, and some are so dear that they need an invoice. */
export function priceByHand(dice: Dice): ItemInfo | null {
    if (!dice.Chance(0.1)) return null;
    return { fixedp: dice.Chance(0.2) ? 3100 : dice.Pick([0, 1.5, 12]) };
}

/** What staff may change of an order in the cart: its notes, the price of an offer, and the supplements of its table. */
export function changeCart(cart: Ticket, dice: Dice): void {
    if (dice.Chance(0.2)) cart.comments = dice.Pick(['Sin sal', 'Alergia: nueces']);
    for (const applied of cart.offers.filter(({ IsValid }) => IsValid)) {
        if (!dice.Chance(0.2)) continue;
        Object.assign(applied, { fixed: true, price: dice.Pick([0, 4]) });
        cart.DoRefresh('OFFER', true);
    }
    for (const applied of cart.extras.filter(({ status }) => status === 'AC')) {
        if (!dice.Chance(0.2)) continue;
        applied.status = 'UN';
        cart.DoUpdate();
    }
}
