/*
 * Runs ProductSaver against the test bar and checks what the place sells afterwards, how older
 * orders, offers and printers take it, and which records are sent. Each test begins with open,
 * which gives a burger, an offer with it, the saver and helpers that read the results. Most of
 * them take a draft with draftOf, edit it, save it and compare. Calling sent also empties the list
 * of committed records, so a test calls it beforehand when earlier rows must not count.
 */
import { expect, it, vi } from 'vitest';
import type { dataService } from '../data-service';
import { slipBlocks } from '../model/paper/order-slip';
import type { PlacePrint } from '../model/place-print';
import { Product } from '../model/product';
import { ProductCategory } from '../model/product-category';
import { inOrder } from '../model/catalogue/in-order';
import { draftOf } from '../model/catalogue/product-draft';
import { ProductOption } from '../model/product-option';
import { ProductSelect } from '../model/product-select';
import { settleCatalogue } from '../model/catalogue/shared-catalogue';
import { openBar } from '../model/testing/test-bar';
import { ProductSaver } from './save-product';

/** A burger with cheese and bacon that a menu offers, and a choice of sauces for whoever takes bacon. */
function open() {
    const bar = openBar();
    // Price 9 with two options in one category; cheese costs 1, which the sums of the order test
    // below rely on.
    const burger = bar.sell(9, 1, 2);
    const [cheese, bacon] = burger.categories[0].options;
    bar.data.Apply({
        table: 'PRODUCTOPT',
        objid: '900',
        category: '901',
        product: burger.objid,
        status: 'AC',
        name: 'Hot',
    });
    bar.data.Apply({ table: 'CATEGORYDEP', objid: '902', category: '901', productopt: bacon.objid });
    const sauces = { product: burger.objid, name: 'Sauce', type: 'MULTIPLE', options: ['900'], depends: ['902'] };
    bar.data.Apply({ table: 'CATEGORY', objid: '901', ...sauces });
    burger.AddCategory(bar.data.Get('CATEGORY', '901'));
    const offer = bar.offer(10, [burger]);
    const clock = vi.fn();
    // Object.assign changes bar.data itself, so saver and bar work on the same data, with a spy in
    // place of ClockEnable.
    const data = Object.assign(bar.data, { Clock: { ...bar.data.Clock, ClockEnable: clock } });
    const saver = new ProductSaver(data as unknown as dataService);
    // Gives each record sent since the last call as table, status and objid, such as 'PRODUCT DE
    // 5'. A row without a status shows its name, as in 'CATEGORY Size new', and one without an
    // objid reads new.
    const sent = () =>
        data.committed.splice(0).map(({ entrynfo }) => {
            const { table, status, name, objid } = entrynfo as Record<string, unknown>;
            return [table, status ?? name ?? null, objid ?? 'new'].join(' ');
        });
    const sold = () => bar.place.products.filter(({ IsValid }) => IsValid);
    return { ...bar, data, burger, cheese, bacon, offer, saver, sent, sold, clock };
}

it('saves a changed product as a record of its own, which its offers name from then on', async () => {
    const { saver, place, burger, offer, sold, sent, clock } = open();
    const draft = draftOf(burger);
    draft.price = 9.5;
    // The old price is read before the save starts: 9 shows that editing the draft leaves the
    // burger alone.
    expect([burger.price, await saver.SaveProduct(place, burger, draft)]).toEqual([9, 'saved']);
    expect([sold(), burger.status, offer.status]).toEqual([[draft], 'DE', 'DE']);
    expect(place.offers.filter(({ IsValid }) => IsValid).flatMap(({ products }) => products[0].product)).toEqual([
        draft,
    ]);
    expect(sent()).toEqual(
        expect.arrayContaining([`PRODUCT DE ${burger.objid}`, `OFFER DE ${offer.objid}`, 'OFFER AC new']),
    );
    expect(clock.mock.calls).toEqual([
        ['product-accept', false],
        ['product-accept', true],
    ]);
});

// Both changes leave the old burger with status DE, and the order still holds that old record. Its
// slip must come out at the grill all the same.
it.each([
    [
        'saved anew',
        ({ saver, place, burger }: ReturnType<typeof open>) => saver.SaveProduct(place, burger, draftOf(burger)),
    ],
    ['removed', ({ saver, place, burger }: ReturnType<typeof open>) => saver.Remove(place, burger)],
])('what was ordered before its product was %s is still printed where it is prepared', async (_how, change) => {
    const bar = open();
    const { data, burger, place, order } = bar;
    // Row 30 ties the burger to the grill; the oven has no products, so it shows that a slip does
    // not simply go to every printer.
    data.Apply(
        { table: 'PRINTERPRODUCT', objid: '30', printer: '40', product: burger.objid, status: 'AC' },
        { table: 'PRINTER', objid: '40', rasppi: '6', status: 'AC', type: 'SPC', device: 'grill', products: ['30'] },
        { table: 'PRINTER', objid: '41', rasppi: '6', status: 'AC', type: 'SPC', device: 'oven' },
        { table: 'RASPPI', objid: '6', place: '1', printers: ['40', '41'] },
        { table: 'PLACE', objid: '1', status: 'AC', printer: ['6'] },
    );
    const ticket = order(burger);
    await change(bar);
    const { ActivePrinters } = data.Get<PlacePrint>('RASPPI', '6');
    const slips = slipBlocks(ticket, ActivePrinters, { toInsert: [], toDelete: ticket.products, modified: false });
    expect([...slips.keys()].map(({ device }) => device)).toEqual(['grill']);
    expect(place.printsvc?.ActivePrinters).toHaveLength(2);
});

it('an order still fills offers, and pays its supplements, with what it held before a product was saved anew', async () => {
    const { saver, place, burger, cheese, data, order, sell, offer, supplement } = open();
    Object.assign(burger.Record, { name: 'Burger' });
    const beer = sell(3);
    const both = { table: 'OFFER', objid: offer.objid!, place: '1', status: 'AC', price: '11', allday: '1' } as const;
    data.Apply(
        { table: 'OFFERPRODUCT', objid: '950', offer: offer.objid, product: beer.objid, status: 'AC', grouped: '1' },
        { ...both, products: ['950'] },
    );
    supplement('ITEMFIXED', 0.5, burger);
    const ticket = order([burger, cheese]);
    // 9 for the burger, 1 for the cheese and 0.5 for the supplement.
    expect(ticket.price).toBe(10.5);
    const draft = draftOf(burger);
    draft.price = 9.2;
    await saver.SaveProduct(place, burger, draft);
    ticket.CartAdd(ticket.ToCart(beer, []));
    // The beer completes the offer with the old burger: 11 for the offer, 1 for the cheese, 0.5
    // for the supplement. The ticket may still use that offer although its status is DE.
    expect([offer.status, offer.IsGone, ticket.offers.length, ticket.price]).toEqual(['DE', false, 1, 12.5]);
    ticket.CartAdd(ticket.ToCart(draft, []));
    // The new burger gets the supplement too: 11 + 1, then 9.2, then 0.5 for each burger, 22.2 in
    // all.
    expect(ticket.price).toBe(12 + 9.2 + 2 * 0.5);
});

it('leaves out what is switched off, with the conditions and ready-made choices that name it', async () => {
    const { saver, place, burger, data, sent } = open();
    const select = new ProductSelect(null, data);
    Object.assign(select, { product: burger, name: 'With bacon' });
    select.AddSelection(burger.categories[0].options[1]);
    burger.AddSelect(select);
    // The choice is committed and its rows dropped first, or they could turn up in the last check.
    await burger.DoCommit();
    sent();
    const draft = draftOf(burger);
    // Switching off bacon also ends the sauces' condition and the choice that names it, which
    // leaves 1 option, 0 conditions and 0 choices.
    draft.categories[0].options[1].active = false;
    await saver.SaveProduct(place, burger, draft);
    const [first, sauces] = draft.categories;
    expect([first.options.length, sauces.depends.length, draft.selects.length]).toEqual([1, 0, 0]);
    expect(sent().filter(row => /CATEGORYDEP|PRESELECT/.test(row))).toEqual([]);
});

it('keeps what has run out meanwhile, and where it was moved', async () => {
    const { saver, place, burger, cheese } = open();
    const draft = draftOf(burger);
    // Changed after the draft was taken, so the save has to carry these into the draft; what is
    // not available reads as status UN.
    burger.available = cheese.available = false;
    burger.sort = 7;
    await saver.SaveProduct(place, burger, draft);
    expect([draft.status, draft.sort, draft.categories[0].options[0].status]).toEqual(['UN', 7, 'UN']);
});

// Saving makes a new record, so keepPlace numbers the whole level when the next product shares its
// sort. With nothing sorted the numbers end at -1, and N with 0 comes last; with sorted ones they
// start at 1, and N comes first.
it.each([
    ['nobody has sorted', [0, 0, 0, 0], 'ABCDN'],
    ['somebody has sorted, with two that are new', [0, 0, 1, 2], 'NABCD'],
])('leaves a menu that %s in its order, whichever price is changed', async (_, places, expected) => {
    const { saver, place, sell, sent } = open();
    const add = (name: string, sort: number) => place.AddProduct(Object.assign(sell(2), { name, sort }));
    for (const [at, sort] of places.entries()) add('ABCD'[at], sort);
    const menu = () => inOrder(place.products.filter(({ IsValid }) => IsValid));
    for (const name of 'BADC') {
        // Looked up anew each time, because every save puts a draft in the place of the product.
        const product = menu().find(other => other.name === name)!;
        await saver.SaveProduct(place, product, Object.assign(draftOf(product), { price: 3 }));
    }
    sent();
    await saver.SaveProduct(place, menu()[0], draftOf(menu()[0]));
    // The others have places of their own by now.
    expect(sent()).toHaveLength(2);
    add('N', 0);
    expect(
        menu()
            .map(({ name }) => name)
            .join(''),
    ).toBe(expected);
});

it('writes nothing over a product that somebody else has replaced', async () => {
    const { saver, place, burger, sent } = open();
    const draft = draftOf(burger);
    // Stands for a save or removal made elsewhere while the draft was open; nothing is sent, not
    // even the draft.
    burger.status = 'DE';
    expect([await saver.SaveProduct(place, burger, draft), sent()]).toEqual(['overtaken', []]);
});

it('sends everything with the next save when one was refused, and nothing twice', async () => {
    const { saver, place, burger, data, sold, sent } = open();
    const draft = draftOf(burger);
    data.refuses = true;
    expect(await saver.SaveProduct(place, burger, draft)).toBe('refused');
    data.refuses = false;
    // The refused save has already put draft in the burger's place here, so editing goes on from
    // draft, not from burger.
    const next = draftOf(draft);
    next.price = 11;
    expect([await saver.SaveProduct(place, draft, next), sold()]).toEqual(['saved', [next]]);
    const rows = sent();
    const count = (start: string) => rows.filter(row => row.startsWith(start)).length;
    // The server never had draft, so once replaced it is neither inserted nor deleted: one new
    // product, the burger's deletion and one new offer are left.
    expect([count('PRODUCT AC new'), count('PRODUCT DE'), count('OFFER AC new')]).toEqual([1, 1, 1]);
});

it('changes a group in place, and removes a product from what it was offered with', async () => {
    const { saver, place, burger, data, sent, sold } = open();
    data.Apply({ table: 'PRODUCT', objid: '950', place: '1', status: 'AC', isgroup: '1', generic: '0', name: 'Meat' });
    const group = data.Get<Product>('PRODUCT', '950');
    group.name = 'Grill';
    await saver.SaveInPlace(place, group);
    // A group keeps its objid: one row, no successor and no DE.
    expect(sent()).toEqual(['PRODUCT AC 950']);
    expect(await saver.Remove(place, burger)).toBe('saved');
    expect(sent()).toContain(`PRODUCT DE ${burger.objid}`);
    expect([sold(), place.offers.filter(({ IsValid }) => IsValid).map(({ products }) => products.length)]).toEqual([
        [group],
        [0],
    ]);
});

/** A cola of the shared catalogue, small or large, in its group. */
function offerCola({ data, place }: ReturnType<typeof open>) {
    const volatile = { volatile: true };
    const ready = <T extends Product | ProductCategory | ProductOption>(item: T) =>
        Object.assign(item, { IsLoaded: true, IsCatalog: true });
    const list = (ctgref: string, isgroup: boolean) => {
        const item = new Product(null, data, volatile);
        item.Info = { name: ctgref, ctgref, isgroup, type: 'BAR', status: 'CT', sort: 0, generic: false };
        item.SetChild('place', place);
        return item;
    };
    const [group, cola] = [list('1_drinks', true), list('1_cola', false)];
    const sizes = new ProductCategory(null, data, volatile);
    sizes.Info = { name: 'Size', type: 'SINGLE', sort: 0 };
    for (const name of ['Small', 'Large']) {
        const option = new ProductOption(null, data, volatile);
        option.Info = { name, status: 'CT', sort: 0 };
        // Off to begin with, so that a test has to switch on the options the venue wants.
        option.active = false;
        sizes.AddChild('options', ready(option));
    }
    cola.AddChild('categories', ready(sizes));
    cola.SetChild('parent', group);
    for (const item of [group, cola]) place.AddChild('products', ready(item));
    return { group, cola };
}

it("makes a product of the shared catalogue the venue's own, to be sold, with its group and the chosen options", async () => {
    const bar = open();
    const { saver, place, sent, sold } = bar;
    const { group, cola } = offerCola(bar);
    const draft = draftOf(cola);
    draft.categories[0].options[1].active = true;
    expect(await saver.SaveProduct(place, cola, draft)).toBe('saved');
    // Small was never switched on, so one option goes out. The two products are the group and the
    // cola, and no PRODUCT DE appears, since retire sends nothing for an item of the shared
    // catalogue.
    expect(sent().sort()).toEqual(['CATEGORY Size new', 'PRODUCT AC new', 'PRODUCT AC new', 'PRODUCTOPT AC new']);
    expect([sold(), draft.parent, draft.IsPurchased]).toEqual([expect.arrayContaining([group, draft]), group, true]);
});

it('offers from the shared catalogue what no device has taken from it, or has removed again', () => {
    const bar = open();
    const { data, place, sold } = bar;
    const { group, cola } = offerCola(bar);
    // The ctgref is the same as that of the catalogue's group, which ties the venue's own row to
    // it.
    const row = { place: '1', status: 'AC', isgroup: '1', generic: '0', name: 'Drinks', ctgref: '1_drinks' };
    data.Apply(
        { table: 'PRODUCT', objid: '960', ...row },
        { table: 'PLACE', objid: '1', status: 'AC', products: ['960'] },
    );
    const drinks = data.Get<Product>('PRODUCT', '960');
    settleCatalogue(place);
    expect([sold().includes(group), cola.parent, cola.IsCatalog, drinks.Catalog]).toEqual([false, drinks, true, group]);
    // Once the venue's group is removed, the catalogue's group is offered again and takes the cola
    // back.
    data.Apply({ table: 'PRODUCT', objid: '960', ...row, status: 'DE' });
    settleCatalogue(place);
    expect([sold().includes(group), cola.parent]).toEqual([true, group]);
});
