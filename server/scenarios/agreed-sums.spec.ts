/*
 * Plays an owner's till and a guest's phone against one shared bar, and checks which sum the guest
 * is held to when the menu changes between filling a cart and paying. The owner saves products,
 * extras or offers, the phone receives them through the server, and the tests compare the phone's
 * cart with the owner's copy of it. Changes arrive some time after they are saved, so the tests
 * poll with until before they go on. The cart is new for each test, but bar, till and phone are
 * shared, so what one test saves is what the next one finds.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { alertService } from '../../src/app/modules/common/alert-service';
import { ProductSaver } from '../../src/app/modules/jobs/save-product';
import { guestService } from '../../src/app/modules/guest/guest-service';
import { nearByControl } from '../../src/app/modules/guest/near-by-control';
import {
    askPayment,
    callWaiter,
    followMenu,
    openBills,
    resumeGuestOrder,
} from '../../src/app/modules/model/orders/guest-actions';
import type { Product } from '../../src/app/modules/model/product';
import { draftOf } from '../../src/app/modules/model/catalogue/product-draft';
import type { Ticket } from '../../src/app/modules/model/ticket';
import { openSharedBar, same, type SharedBar } from '../testing/shared-bar';
import { closeTill, openPhone, until, type Till } from '../testing/tills';

let bar: SharedBar;
let owner: Till;
let phone: Till;
/**
 * Destructuring an empty array leaves both undefined until beforeEach fills them, without the type
 * having to admit it.
 */
let [dish, side]: Product[] = [];
let cart: Ticket;

beforeAll(async () => {
    for (const way of ['log', 'warn'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    bar = await openSharedBar();
    [owner] = bar.tills;
    phone = await openPhone(bar.server, bar.table);
    vi.spyOn(phone.device.Run.injector.get(nearByControl), 'Check').mockResolvedValue(true);
});
afterAll(async () => {
    closeTill(phone);
    await bar.close();
});

/**
 * Finds the phone's own object for a product of the owner by its objid. There is none until the
 * record has arrived, so callers that poll for a new product use optional chaining.
 */
const onPhone = (product: Product) => phone.data.storage.GetByRef('PRODUCT', product.objid) as Product;
const send = () => phone.device.Run.injector.get(guestService).SendOrder(cart);

/**
 * The new sum goes onto a draft, which becomes the product on sale and is returned; the object
 * passed in keeps its old price. Callers have to go on with the returned one.
 */
async function price(product: Product, sum: number): Promise<Product> {
    const draft = draftOf(product);
    draft.price = sum;
    expect(await new ProductSaver(owner.data).SaveProduct(owner.place, product, draft)).toBe('saved');
    return draft;
}

beforeEach(async () => {
    // Looked up by name before each test, because a saved price leaves the earlier object behind
    // as no longer valid. The first name of the bar is the side, the second is skipped, the third
    // is the dish.
    [side, , dish] = bar.products.map(({ name }) =>
        owner.place.products.find(one => one.IsValid && one.name === name)!,
    );
    await until(() => expect(onPhone(dish)?.IsLoaded).toBe(true));
    cart = phone.place.CreateTicket(phone.data.qrcode);
    cart.isopen = true;
    cart.CartAdd(...[dish, side].map(product => cart.ToCart(onPhone(product), [])));
});

it('what lies in the cart of a guest costs what the menu says now, and so does the bill', async () => {
    expect(cart.price).toBe(12);
    // The dish goes from 9 to 10 while the rest of the cart stays at 3, so 12 becomes 13. The
    // replaced unit also moves behind the side, which the expected order below shows.
    const dearer = await price(dish, 10);
    await until(() => expect(onPhone(dearer)?.IsLoaded).toBe(true));
    followMenu(cart);
    expect([cart.price, cart.products.map(({ product }) => product!.objid)]).toEqual([
        13,
        [side, dearer].map(({ objid }) => objid),
    ]);
    expect([await send(), cart.price]).toEqual([true, 13]);
    await until(() => expect(same(owner, cart)?.price).toBe(13));
    // Back to 9, as the next test counts on a cart of 12 again.
    await price(dearer, 9);
});

it('an order that comes to another sum than its guest has seen goes back first, and is taken when it is sent again', async () => {
    const [extra] = owner.place.extras.filter(({ name, IsValid }) => IsValid && name === 'Table');
    const told = vi.spyOn(phone.device.Run.injector.get(alertService), 'Tell').mockResolvedValue();
    phone.network.Cut();
    extra.Data = { price: 2 };
    expect(await extra.DoCommit(true)).toBe(true);
    // The price is read before sending. Without a network the order still counts as sent, at the
    // 12 that the phone knows, and the new sum of 13 can show up once the network is back.
    expect([cart.price, await send()]).toEqual([12, true]);
    phone.network.Mend();
    await until(() => expect([cart.status, cart.price]).toEqual(['PR', 13]));
    expect(told).toHaveBeenCalledExactlyOnceWith('@place_make_order_continue', '@place_order_price 13,00@currency');
    await until(() => expect(same(owner, cart)?.status).toBe('PR'));
    resumeGuestOrder(cart);
    expect([await send(), cart.status, cart.price]).toEqual([true, 'AC', 13]);
});

it('a unit that the server has is not replaced by one of the new menu, for somebody may just be paid for it', async () => {
    expect(await send()).toBe(true);
    await until(() => expect(same(owner, cart)?.status).toBe('AC'));
    const dearer = await price(dish, dish.price! + 1);
    await until(() => expect(onPhone(dearer)?.IsLoaded).toBe(true));
    // A copy of the list, since followMenu may change the cart's own one before the comparison.
    const known = [...cart.products];
    resumeGuestOrder(cart);
    cart.CartAdd(cart.ToCart(onPhone(side), []));
    followMenu(cart);
    expect(cart.products.slice(0, 2)).toEqual(known);
    expect(cart.products.map(({ status }) => status)).toEqual(['AC', 'AC', 'AC']);
    expect(await send()).toBe(true);
    // The object in dish still carries the price from before this test, so it serves to restore
    // it.
    await price(dearer, dish.price!);
});

it('who asks for the bill of an offer whose hours are over pays what was ordered', async () => {
    cart.CartClear();
    // The first two products have not been saved anew by the tests above, so their first objids
    // still find them on the phone.
    cart.CartAdd(...bar.products.slice(0, 2).map(product => cart.ToCart(onPhone(product), [])));
    const agreed = cart.price!;
    expect(await send()).toBe(true);
    const offer = owner.place.offers.find(({ name, IsValid }) => IsValid && name === 'Both')!;
    offer.Data = { allday: false };
    expect(await offer.DoCommit(true)).toBe(true);
    askPayment(cart, phone.data.session, 'PAYCASH');
    expect(await cart.DoCommit(true)).toBe(true);
    await until(() => expect(same(owner, cart)?.IsToPay).toBe(true));
    expect([cart.price, same(owner, cart).price]).toEqual([agreed, agreed]);
});

it('a bill that nobody was asked for, as too many had called, can be asked for again', async () => {
    expect(await send()).toBe(true);
    const { session, qrcode } = phone.data;
    for (let calls = 0; calls < 60; calls++) callWaiter(qrcode!, session);
    expect(await qrcode!.DoCommit(false)).toBe(true);
    // True here does not mean that the bill was accepted: the refusal comes later as a message,
    // and the bill then stays open on the phone while the owner sees no request.
    expect(await phone.device.Run.injector.get(guestService).AskPayment([cart], 'PAYCASH')).toBe(true);
    await until(() => expect(phone.device.messages.at(-1)).toBe('@place_call_refused'));
    await until(() => expect([openBills(qrcode!).includes(cart), same(owner, cart).IsToPay]).toEqual([true, false]));
});

it('nobody orders a coffee with a milk that the owner has just taken off it, at its old price', async () => {
    const coffee = owner.place.products.find(one => one.IsValid && one.name === 'Café con leche')!;
    const milks = (product: Product) => product.categories.find(({ name }) => name === 'Leche')!.options;
    const oat = milks(onPhone(coffee)).find(({ name }) => name === 'Avena')!;
    cart.CartClear();
    cart.CartAdd(cart.ToCart(onPhone(coffee), [oat]));
    const draft = Object.assign(draftOf(coffee), { price: coffee.price! + 1 });
    milks(draft).find(({ name }) => name === oat.name)!.active = false;
    expect(await new ProductSaver(owner.data).SaveProduct(owner.place, coffee, draft)).toBe('saved');
    await until(() => expect(onPhone(draft)?.IsLoaded).toBe(true));
    expect([await send(), phone.device.messages.at(-1)]).toEqual([false, `@place_order_missing ${coffee.name}`]);
    cart.CartClear();
});

// Has to stay last: it removes the dish, which beforeEach would no longer find by name.
it('nobody orders a dish that the owner has just removed; one that was only renamed can be had', async () => {
    const saver = new ProductSaver(owner.data);
    const renamed = Object.assign(draftOf(side), { name: 'Other name' });
    await saver.SaveProduct(owner.place, side, renamed);
    await saver.Remove(owner.place, dish);
    await until(() => expect([onPhone(renamed)?.IsLoaded, onPhone(dish).status]).toEqual([true, 'DE']));
    expect(await send()).toBe(false);
    expect(phone.device.messages.at(-1)).toBe(`@place_order_missing ${dish.name}`);
    // The removed dish stays in the phone's storage with status DE, so its unit can be found by
    // identity.
    cart.CartDel(cart.products.find(({ product }) => product === onPhone(dish))!);
    expect(await send()).toBe(true);
});
