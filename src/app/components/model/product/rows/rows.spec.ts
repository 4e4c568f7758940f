/*
 * Mounts the rows of a cart and of a placed order, and checks what they show and what a tap does
 * to the ticket. Each test sells products at a fresh bar, orders them and hands a row from
 * ProductsToPrepare to openScreen. Where products change while a row is open, the change comes
 * through data.Apply, and settle lets the row catch up before it is read.
 */
import { beforeEach, expect, it } from 'vitest';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { placeOrder } from '../../../../modules/model/orders/ticket-actions';
import { openScreen } from '../../../../../testing/screen';
import { UiCartProduct } from '../ui-cart-product/ui-cart-product';
import { UiTicketProduct } from '../ui-ticket-product/ui-ticket-product';

let bar: ReturnType<typeof openBar>;

beforeEach(() => {
    // The tests change products and tickets, so none may see the bar of another.
    bar = openBar();
});

it('one more in the cart is just like the others, and one less is the newest', async () => {
    const fish = bar.sell(12, 0.5);
    Object.assign(fish, { flags: '00001', name: 'Lubina' });
    const ticket = bar.order();
    const info = { weight: 250, fixedp: 2 };
    ticket.CartAdd(ticket.ToCart(fish, fish.categories[0].options, info, 'Sin sal'));
    const [{ product }] = ticket.ProductsToPrepare;
    const { tap, part, set } = await openScreen(UiCartProduct, { data: bar.data, inputs: { ticket, product } });
    await tap('productcart-add-button');
    // The second unit is the one just added: it has to carry weight, fixed price, comment and
    // option of the first.
    const { weight, charge, fixed, comments, options } = ticket.products[1];
    expect([weight, charge, fixed, comments, options.length]).toEqual([250, 2, true, 'Sin sal', 1]);
    // The row gets the product as grouped after the tap, now with two units.
    await set({ product: ticket.ProductsToPrepare[0].product });
    // Two units of 250 grams make half a kilogram.
    expect(part('productcart-photo-button')?.textContent).toContain('0.50kg');
    const text = (id: string) => part(`productcart-brief-${id}`)?.textContent;
    // A quarter of 12 is 3, plus 0.5 for the option makes 3.5, and two units make 7. The fixed
    // price of 2 counts twice as well.
    expect([text('price'), text('fixed')]).toEqual(['7,00€', '4,00€']);
    await tap('productcart-del-button');
    expect(ticket.products.map(({ status }) => status)).toEqual(['AC']);
});

it('says of what is in the cart that it has run out meanwhile, and offers no more of it', async () => {
    const salad = bar.sell(7.5);
    const ticket = bar.order(salad);
    const [{ product }] = ticket.ProductsToPrepare;
    const { part, settle } = await openScreen(UiCartProduct, { data: bar.data, inputs: { ticket, product } });
    // First whether the notice shows, then whether the button for one more is off.
    const state = () => [part('productcart-brief-title') !== null, part('productcart-add-button')!.matches('.off')];
    expect(state()).toEqual([false, false]);
    bar.data.Apply({ table: 'PRODUCT', objid: salad.objid!, place: '1', status: 'UN' });
    await settle();
    expect(state()).toEqual([true, true]);
});

it('offers one more of what was saved anew meanwhile, as the menu has it now, and does not say that it has run out', async () => {
    const [old, next] = [bar.sell(2, 0.5), bar.sell(2.2, 0.5)];
    // Both products and their options share their names, so only the prices tell which of them a
    // unit came from.
    for (const product of [old, next]) {
        product.name = 'Caña';
        product.categories[0].options[0].name = 'Limón';
        bar.place.AddProduct(product);
    }
    const ticket = bar.order([old, old.categories[0].options[0]]);
    // Set after ordering, so the ticket still holds a unit of the old product.
    old.status = 'DE';
    const [{ product }] = ticket.ProductsToPrepare;
    const { tap, part } = await openScreen(UiCartProduct, { data: bar.data, inputs: { ticket, product } });
    expect(part('productcart-brief-title')).toBeNull();
    await tap('productcart-add-button');
    // The first unit keeps 2 plus 0.5, and the one added costs what the new product asks: 2.2 plus
    // 0.5.
    expect(ticket.products.map(({ price }) => price)).toEqual([2.5, 2.7]);
});

it('says what has run out also of a dish that was saved anew since, until it is there again, and of an option that it has lost', async () => {
    // The old product has two options and the new one only the first, so Oat has no counterpart
    // there.
    const [old, now] = [bar.sell(2, 0.5, 0.4), bar.sell(2, 0.5)];
    const save = ({ objid }: typeof old, status: string) =>
        bar.data.Apply({ table: 'PRODUCT', objid: objid!, place: '1', name: 'Latte', price: '2.00', status });
    for (const product of [old, now]) {
        save(product, 'AC');
        product.categories[0].options.forEach((option, at) => (option.name = ['Soya', 'Oat'][at]));
        bar.place.AddProduct(product);
    }
    const [soya, oat] = old.categories[0].options;
    const ticket = bar.order([old, soya], [old, oat]);
    const rows = ticket.ProductsToPrepare.map(({ product }) => product!);
    // Looked up by their option, so the test does not depend on the order of the rows.
    const [kept, lost] = [soya, oat].map(option => rows.find(({ options }) => options[0] === option)!);
    const inputs = { ticket, product: kept };
    const { element, part, set, settle } = await openScreen(UiCartProduct, { data: bar.data, inputs });
    const state = () => [element.querySelectorAll('.missing').length, part('productcart-add-button')!.matches('.off')];
    save(old, 'DE');
    // Runs out and comes back, to show that the notice goes away again.
    for (const [status, missing] of [
        ['AC', 0],
        ['UN', 1],
        ['AC', 0],
    ] as const) {
        save(now, status);
        await settle();
        expect(state()).toEqual([missing, missing > 0]);
    }
    // The new product is available again after the loop, so what is missing here is the option
    // alone.
    await set({ product: lost });
    expect(state()).toEqual([1, true]);
});

it('tells two of one product apart before anything is unfolded', async () => {
    const cone = bar.sell(2.5, 0, 0.3);
    const [lemon, pistachio] = cone.categories[0].options;
    Object.assign(lemon, { name: 'Limón' });
    Object.assign(pistachio, { name: 'Pistacho' });
    const ticket = bar.order([cone, lemon], [cone, lemon, pistachio]);
    const [one, other] = ticket.ProductsToPrepare.map(({ product }) => product!);
    const { part, set } = await openScreen(UiCartProduct, { data: bar.data, inputs: { ticket, product: one } });
    const made = () => part('productcart-brief-made')?.textContent;
    const first = made();
    await set({ product: other });
    // Sorted, because it does not matter which of the two rows comes first.
    expect([first, made()].sort()).toEqual(['Limón', 'Limón, Pistacho']);
});

it('shows a unit whose product has not come yet, and nothing to tap on without its order', async () => {
    const ticket = bar.order(bar.sell(1));
    const [{ product }] = ticket.ProductsToPrepare;
    // A copy of the row with neither product nor option loaded. The ticket is left out of the
    // inputs below, which is why both buttons are absent.
    const row = { ...product!, product: null, options: [null] };
    const { part } = await openScreen(UiCartProduct, { data: bar.data, inputs: { product: row } });
    expect([part('productcart-add-button'), part('productcart-del-button')]).toEqual([null, null]);
    expect(part('productcart-brief-price')?.textContent).toBe('1,00€');
});

it('the box for all units stands ticked with one of them, takes back every tick, and so does the end of the choice', async () => {
    const beer = bar.sell(2);
    // Three beers that are alike make one row, which is unfolded to tick them singly.
    const ticket = placeOrder(bar.order(beer, beer, beer));
    const [{ product }] = ticket.ProductsToPrepare;
    const inputs = { ticket, product, expand: true };
    const { tap, part, set, element } = await openScreen(UiTicketProduct, { data: bar.data, inputs });
    const ticked = () => ticket.products.filter(({ isSelected }) => isSelected).length;
    const all = `productticket-expand_${beer.name}_selectall-check`;
    await tap('productticket-expand-product-check');
    // One of three is enough for the box to stand ticked.
    expect([ticked(), part<HTMLInputElement>(all)!.checked]).toEqual([1, true]);
    // With something ticked, a tap clears instead of ticking the rest; only from none does it tick
    // all three.
    await tap(all);
    expect(ticked()).toBe(0);
    await tap(all);
    expect(ticked()).toBe(3);
    // Folding the row ends the choice: the ticks on the ticket go together with the boxes.
    await set({ expand: false });
    expect([ticked(), element.querySelector('fieldset')]).toEqual([0, null]);
});
