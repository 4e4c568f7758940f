import type { ItemInfo, Ticket } from '../../model/ticket';
import type { Dice } from '../../sync/testing/dice';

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
