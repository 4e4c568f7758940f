/*
 * Takes carts through the round trip of keepCart and refillCart and compares what comes back. Each
 * test composes a cart in a fresh bar with two products; reload then keeps it, drops the live
 * cart, lets the test change products or tickets, and composes it again.
 */
import { beforeEach, expect, it } from 'vitest';
import { keepCart, refillCart } from './kept-cart';
import type { Product } from '../product';
import type { Ticket } from '../ticket';
import { openBar } from '../testing/test-bar';

let bar: ReturnType<typeof openBar>;
let beer: Product;
let fish: Product;
beforeEach(() => {
    bar = openBar();
    [beer, fish] = [bar.sell(2.5, 0.4), bar.sell(14)];
    fish.name = 'Merluza';
    bar.data.Apply({ table: 'PLACE', objid: '1', status: 'AC', products: [beer.objid!, fish.objid!] });
});

/** What is in the cart after the page has begun anew, and what is said to be missing. */
function reload(cart: Ticket, meanwhile: () => void = () => undefined) {
    // Through JSON only plain values survive, so refillCart has to find every product, option and
    // ticket by its reference.
    const kept = JSON.parse(JSON.stringify(keepCart(cart)));
    bar.place.DelCart(cart);
    meanwhile();
    const missing = refillCart(bar.place, kept);
    return { missing, cart: bar.place.cart.at(-1) };
}

it('an order that was not sent is composed again with its options, notes and prices of its own', () => {
    const cart = bar.order([beer, beer.categories[0].options[0]]);
    cart.CartAdd(cart.ToCart(fish, [], { fixedp: 12 }, 'sin sal'));
    cart.comments = 'alergia: nueces';
    const { price } = cart;
    const found = reload(cart).cart!;
    expect(found).not.toBe(cart);
    expect([found.price, found.comments, found.qrcode?.objid]).toEqual([price, 'alergia: nueces', '1']);
    // 2.9 is the beer at 2.5 with its option at 0.4. The fish stays at 12, not 14, because a fixed
    // charge is kept as fixedp.
    expect(found.products.map(({ charge, comments }) => [charge, comments])).toEqual([
        [2.9, null],
        [12, 'sin sal'],
    ]);
});

it('what has run out since is left out and named; the rest costs what it costs now', () => {
    const { missing, cart } = reload(bar.order(beer, fish), () => {
        fish.status = 'UN';
        beer.price = 3;
    });
    expect(missing).toEqual(['Merluza']);
    expect(cart!.products.map(({ charge }) => charge)).toEqual([3]);
});

it('a change of an order that was sent goes on as one, unless the order has been paid', async () => {
    const ticket = bar.order(beer, fish);
    ticket.status = 'AC';
    bar.place.DelCart(ticket);
    await bar.send(ticket);
    const edit = () => {
        const copy = ticket.Copy();
        bar.place.AddCart(copy);
        copy.isopen = true;
        copy.CartDel(copy.products[1]);
        copy.CartAdd(copy.ToCart(beer, []));
        return copy;
    };
    const { cart } = reload(edit());
    expect(cart!.CopyOf).toBe(ticket);
    expect(cart!.products.filter(({ IsValid }) => IsValid).map(({ charge }) => charge)).toEqual([2.5, 2.5]);
    // The payment falls between keeping and refilling, so the kept changes go onto a new ticket:
    // only the added beer, 2.5, and no link to the paid one.
    const paid = reload(edit(), () => (ticket.payment = 'PAYCASH')).cart!;
    expect([paid.CopyOf, paid.price]).toEqual([null, 2.5]);
});
