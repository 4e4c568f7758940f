import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { ProductSaver } from '../../src/app/modules/jobs/save-product';
import { Extra } from '../../src/app/modules/model/extra';
import { ExtraProduct } from '../../src/app/modules/model/extra-product';
import { Offer } from '../../src/app/modules/model/offer';
import { OfferProduct } from '../../src/app/modules/model/offer-product';
import { OfferProductOption } from '../../src/app/modules/model/offer-product-option';
import type { Product } from '../../src/app/modules/model/product';
import { draftOf } from '../../src/app/modules/model/catalogue/product-draft';
import { serve, type TestServer } from '../testing/serve';
import { closeTill, openTill, until, type Till } from '../testing/tills';

const MENU = 'Menú del día';

let server: TestServer;
let tills: Till[];

function quiet(): void {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
}

beforeAll(async () => {
    quiet();
    server = await serve({ demoVenue: true });
    tills = [await openTill(server, 'owner@zentabo.example'), await openTill(server, 'owner@zentabo.example')];
});
beforeEach(quiet);
afterAll(async () => {
    tills.forEach(closeTill);
    await server.close();
});

const menus = ({ place }: Till) => place.offers.filter(({ IsValid, name }) => IsValid && name === MENU);
const dishes = (offer: Offer) => offer.products.map(({ product, grouped }) => `${grouped} ${product!.name}`).sort();

it('two devices that each save a dish of a menu at once leave one menu, with both dishes and the new price', async () => {
    const [menu] = menus(tills[0]);
    const before = dishes(menu);
    const names = menu.products.flatMap(({ product }) => (product && !product.isgroup ? product.name! : []));
    for (const { network } of tills) network.Cut();
    for (const [at, { place, data }] of tills.entries()) {
        const dish = place.products.find(({ name, IsValid }) => IsValid && name === names[at]) as Product;
        const draft = Object.assign(draftOf(dish), { name: `${dish.name} de la casa` });
        expect(await new ProductSaver(data).SaveProduct(place, dish, draft)).toBe('saved');
    }
    menus(tills[1])[0].price = 21;
    await menus(tills[1])[0].DoCommit();
    for (const { network, device } of tills) {
        network.Mend();
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    }
    const after = before.map(dish => (names.slice(0, 2).includes(dish.slice(2)) ? `${dish} de la casa` : dish)).sort();
    for (const till of tills) {
        await until(() => expect(menus(till).map(offer => [offer.price, dishes(offer)])).toEqual([[21, after]]));
    }
});

it.each([
    ['with what each of them has changed', 'Vermut', [{ price: 3.1 }, { description: 'De barril' }]],
    ['also when the first one has renamed it', 'Tónica', [{ name: 'Tónica azul' }, { price: 3.3 }]],
    ['also when the second one has renamed it', 'Naranja', [{ price: 3.4 }, { name: 'Naranja de casa' }]],
])('two devices that save one product at once leave one, %s', async (_, name, changes) => {
    const of = ({ place }: Till) =>
        place.products.filter(product => product.IsValid && product.name?.startsWith(name)) as Product[];
    for (const { network } of tills) network.Cut();
    for (const [at, till] of tills.entries()) {
        const [product] = of(till);
        const draft = Object.assign(draftOf(product), changes[at]);
        expect(await new ProductSaver(till.data).SaveProduct(till.place, product, draft)).toBe('saved');
    }
    for (const { network, device } of tills) {
        network.Mend();
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    }
    for (const till of tills) {
        const all = Object.assign({}, ...changes) as object;
        const left = (product: Product) =>
            Object.fromEntries(Object.keys(all).map(key => [key, product[key as 'name']]));
        await until(() => expect(of(till).map(left)).toEqual([all]));
    }
});

it('what has run out stays so when owners save it who have not heard of that, also its options', async () => {
    const [owner, kitchen] = tills;
    const of = ({ place }: Till, name: string) =>
        place.products.filter(product => product.IsValid && product.name === name) as Product[];
    const chosen = owner.place.products.find(
        ({ IsValid, isgroup, categories }) => IsValid && !isgroup && categories.some(({ options }) => options.length),
    )!;
    const [dish, side] = ['Gilda', chosen.name!];
    for (const { network } of tills) network.Cut();
    const optionOf = (product: Product) => product.categories.find(({ options }) => options.length)!.options[0];
    of(kitchen, dish)[0].available = false;
    optionOf(of(kitchen, side)[0]).available = false;
    await Promise.all([of(kitchen, dish)[0].DoCommit(), optionOf(of(kitchen, side)[0]).DoCommit()]);
    for (const name of [dish, side]) {
        const [product] = of(owner, name);
        const draft = Object.assign(draftOf(product), { price: 9 });
        expect(await new ProductSaver(owner.data).SaveProduct(owner.place, product, draft)).toBe('saved');
    }
    for (const { network, device } of [kitchen, owner]) {
        network.Mend();
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    }
    const state = (till: Till) => [
        of(till, dish).map(({ price, status }) => [price, status]),
        of(till, side).map(product => [product.price, optionOf(product).status]),
    ];
    for (const till of tills) await until(() => expect(state(till)).toEqual([[[9, 'UN']], [[9, 'UN']]]));

    // Two owners who both take it for sold out save it at once.
    for (const { network } of tills) network.Cut();
    for (const [at, till] of tills.entries()) {
        const [product] = of(till, dish);
        const draft = Object.assign(draftOf(product), at ? { description: 'Picante' } : { price: 8 });
        expect(await new ProductSaver(till.data).SaveProduct(till.place, product, draft)).toBe('saved');
    }
    for (const { network, device } of tills) {
        network.Mend();
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    }
    const now = (till: Till) => of(till, dish).map(({ price, status, description }) => [price, status, description]);
    for (const till of tills) await until(() => expect(now(till)).toEqual([[8, 'UN', 'Picante']]));

    // Who has heard of it puts it on sale again.
    const [product] = of(owner, dish);
    product.available = true;
    const draft = Object.assign(draftOf(product), { price: 7 });
    expect(await new ProductSaver(owner.data).SaveProduct(owner.place, product, draft)).toBe('saved');
    for (const till of tills) await until(() => expect(of(till, dish).map(({ status }) => status)).toEqual(['AC']));
});

it.each([
    ['offer', [0, 1]],
    ['product', [1, 0]],
])(
    'a new offer holds the products that another device saves at the same time, when the %s is heard first',
    async (first, order) => {
        const [{ place, data }, other] = tills;
        const plain = place.products.filter(({ IsValid, isgroup, price }) => IsValid && !isgroup && price);
        const chosen = plain.find(({ categories }) => categories.some(({ options }) => options.length))!;
        const pair = [plain.find(({ IsDirect }) => IsDirect)!, chosen];
        for (const { network } of tills) network.Cut();

        const fields = { place, status: 'AC', name: `Cena, ${first}`, price: 1, allday: true };
        const offer = Object.assign(new Offer(null, data), fields);
        for (const [grouped, product] of pair.entries()) {
            offer.AddProduct(Object.assign(new OfferProduct(null, data), { offer, product, grouped, status: 'AC' }));
        }
        const link = offer.products[1];
        const [prodopt] = chosen.categories.flatMap(({ options }) => options);
        link.AddOption(Object.assign(new OfferProductOption(null, data), { product: link, prodopt, status: 'AC' }));
        const extra = Object.assign(new Extra(null, data), { ...fields, type: 'ITEMFIXED', allprd: false });
        extra.AddProduct(Object.assign(new ExtraProduct(null, data), { extra, product: chosen, status: 'AC' }));
        place.AddOffer(offer);
        place.AddExtra(extra);
        void place.DoCommit();

        const theirs = other.place.products.find(({ objid }) => objid === chosen.objid)!;
        const draft = Object.assign(draftOf(theirs), { price: theirs.price! + 1 });
        expect(await new ProductSaver(other.data).SaveProduct(other.place, theirs, draft)).toBe('saved');

        for (const { network, device } of order.map(at => tills[at])) {
            network.Mend();
            await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
        }
        for (const till of tills) {
            const own = <T extends Offer | Extra>(list: readonly T[]) => list.find(({ name }) => name === fields.name);
            await until(() => {
                const { offers, extras } = till.place;
                const products = [...own(offers)!.products, ...own(extras)!.products].map(
                    ({ product }) => product!.objid,
                );
                expect(products).toEqual([pair[0].objid, draft.objid, draft.objid]);
                const option = own(offers)!.products[1].options.find(({ status }) => status === 'AC')!.prodopt!;
                expect([option.name, option.product?.objid]).toEqual([prodopt.name, draft.objid]);
            });
        }
    },
);
