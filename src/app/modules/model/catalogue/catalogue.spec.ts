/*
 * Checks the rules of the catalogue's records: prices, ready-made choices, shared products,
 * offers, time windows and supplements. Each test starts from new surroundings that hold place 1;
 * rows go in through Apply, Get hands out the objects, and data.committed shows what a save sends.
 * Rows name one another by id, so tests rely on the ids that the helpers give: product 7,
 * categories from 50, options from 101.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Extra } from '../extra';
import type { Offer, OfferItem } from '../offer';
import { OfferPeriod } from '../offer-period';
import type { Place } from '../place';
import { Product } from '../product';
import type { ProductCategory } from '../product-category';
import type { ProductOption } from '../product-option';
import type { ProductSelect } from '../product-select';
import { TestSurroundings } from '../testing/test-surroundings';

let data: TestSurroundings;
const product = (objid: string) => data.Get<Product>('PRODUCT', objid);
const option = (objid: string) => data.Get<ProductOption>('PRODUCTOPT', objid);

beforeEach(() => {
    data = new TestSurroundings();
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC' });
});

/** A product with categories given as [type, prices of the options, fxmin, fxmax]. */
function productWith(price: string | null, ...categories: [string, number[], number?, number?][]): Product {
    // Counts on through the categories: with two options in the first, the second begins at 103.
    let id = 100;
    const ids = categories.map(([type, prices, fxmin, fxmax], at) => {
        const category = String(50 + at);
        const options = prices.map(added => {
            data.Apply({
                table: 'PRODUCTOPT',
                objid: String(++id),
                category,
                product: '7',
                status: 'AC',
                price: String(added),
            });
            return String(id);
        });
        // A bound left out goes in as null, while 0 stays a bound of its own.
        const bounds = {
            fxmin: fxmin === undefined ? null : String(fxmin),
            fxmax: fxmax === undefined ? null : String(fxmax),
        };
        data.Apply({ table: 'CATEGORY', objid: category, product: '7', type, options, ...bounds });
        return category;
    });
    const row = { table: 'PRODUCT', objid: '7', place: '1', status: 'AC', isgroup: '0', generic: '0' } as const;
    data.Apply({ ...row, price, categories: ids });
    return product('7');
}

describe('the lowest price of a product', () => {
    it.each<[string, string | null, [string, number[], number?, number?][], string | undefined]>([
        [
            'takes the cheapest choice and every reduction',
            '5.00',
            [
                ['SINGLE', [1, 0.5]],
                ['MULTIPLE', [-1, 2, -0.5]],
                ['FIXED', [0.2, -0.3, -0.4], 1, 2],
            ],
            '3.30',
        ],
        ['takes no more reductions than may be chosen', '5.00', [['FIXED', [-0.4, -0.3], 0, 1]], '4.60'],
        ['leaves out a choice that cannot be filled', '5.00', [['FIXED', [1, 1], 3, 3]], '5.00'],
        ['is exact to the cent', '8.10', [['SINGLE', [0.2]]], '8.30'],
        ['is none for a price typed with each order', null, [], undefined],
    ])('%s', (_case, price, categories, expected) => {
        // First case: 5.00 + 0.50 for the cheaper single choice, - 1.50 for both reductions of the
        // multiple one, - 0.70 for the two that the bounds allow, makes 3.30. Three out of two
        // options can't be filled, so that category adds nothing.
        expect(productWith(price, ...categories).Starting?.Str).toBe(expected);
    });
});

describe('a ready-made choice', () => {
    // Needs the options from productWith. A second call writes the same ids again, so a test can
    // ask anew after changing an option.
    function readyMade(...options: string[]): ProductSelect {
        options.forEach((prodopt, at) => {
            data.Apply({ table: 'PRESELECTOPT', objid: String(900 + at), preselect: '90', prodopt, status: 'AC' });
        });
        data.Apply({
            table: 'PRESELECT',
            objid: '90',
            product: '7',
            options: options.map((_, at) => String(900 + at)),
        });
        return data.Get<ProductSelect>('PRESELECT', '90');
    }

    it('is complete when it fills every choice that is offered', () => {
        productWith('2.00', ['SINGLE', [0.1, 0.2]], ['FIXED', [0, 0, 0], 1, 2]);
        // Options 101 and 102 form the single choice, 103 to 105 the one with bounds. One of each
        // fills both, for 2.00 + 0.10 + 0.00.
        expect(readyMade('101', '103').IsCompleted).toBe(true);
        expect(readyMade('101', '103').Price.Str).toBe('2.10');
        option('101').Record.status = 'UN';
        expect(readyMade('101', '103').IsAvailable).toBe(false);
    });

    it('asks nothing of a choice whose condition is not met', () => {
        productWith('2.00', ['SINGLE', [0, 0]], ['SINGLE', [0]]);
        const select = readyMade('101');
        expect(select.IsCompleted).toBe(false);
        // Category 51 lacked its option 103. Tied to option 102, which isn't chosen, it is no
        // longer asked, and 101 alone is enough.
        data.Get<ProductCategory>('CATEGORY', '51').AddCondition(option('102'));
        expect(select.IsCompleted).toBe(true);
    });

    it('is known by its options in any order, without those that were taken out', () => {
        productWith('2.00', ['MULTIPLE', [0, 0, 0]]);
        const select = readyMade('101', '102', '103');
        // Takes 103 out of the ready-made choice, not out of the product: 101 with 102 is now the
        // match, and an order that still has 103 is none.
        select.options[2].status = 'DE';
        const item = (...ids: string[]) => ({ options: ids.map(id => ({ option: option(id) })) });
        expect(
            [item('102', '101'), item('101'), item('101', '102', '103')].map(ordered => select.IsChosen(ordered)),
        ).toEqual([true, false, false]);
    });
});

describe('an item of the shared catalogue', () => {
    let item: Product;

    beforeEach(() => {
        const place = data.Get<Place>('PLACE', '1');
        // Filled before IsCatalog is set, because writing a name while that flag stands makes the
        // item the venue's own.
        item = new Product(null, data, { volatile: true });
        item.Info = { name: 'Caña', status: 'CT' };
        item.SetChild('place', place);
        place.AddProduct(item);
        item.IsLoaded = item.IsCatalog = true;
    });

    it('is sent only once a field of it is written, and comes back when the product is deleted', async () => {
        const place = item.place!;
        item.parent = null;
        await item.DoCommit();
        expect(data.committed).toEqual([]);
        // Two writes show that the catalogue's version is kept from before the first: its name is
        // still Caña, not Zurito.
        item.name = 'Zurito';
        item.name = 'Caña doble';
        expect([item.IsCatalog, item.Catalog?.name, item.Catalog?.IsCatalog]).toEqual([false, 'Caña', true]);
        item.status = 'AC';
        await item.DoCommit();
        expect(data.committed.map(({ entrynfo }) => [entrynfo._actn, entrynfo.name])).toEqual([
            ['do_insert', 'Caña doble'],
        ]);
        expect(place.products).toEqual([item]);
        // Deleting the venue's own product puts the catalogue's item back on the list.
        item.status = 'DE';
        expect(place.products.filter(({ status }) => status !== 'DE')).toEqual([item.Catalog]);
    });

    it('only leaves the list when it is deleted itself', () => {
        const place = item.place!;
        // Unlike an edited item, this one keeps its status CT: deleting it just takes it off the
        // place's list.
        item.status = 'DE';
        expect([place.products.length, item.status]).toEqual([0, 'CT']);
    });
});

it('is a product and no group unless its row says so', () => {
    data.Apply(
        { table: 'PRODUCT', objid: '7', isgroup: null, generic: '' },
        { table: 'PRODUCT', objid: '8', isgroup: '1' },
    );
    expect([product('7').isgroup, product('7').generic, product('8').isgroup]).toEqual([false, false, true]);
});

it('an option that is switched off is sent as deleted, and the others stay', async () => {
    const source = productWith('2.00', ['SINGLE', [0, 0]]);
    const copy = source.Copy();
    copy.CopyOf = null;
    copy.categories[0].options[0].active = false;
    await copy.DoCommit();
    const sent = data.committed.filter(({ entrynfo }) => entrynfo.table === 'PRODUCTOPT');
    // The option that is switched off has to be sent with DE, not silently left out.
    expect(sent.map(({ entrynfo }) => entrynfo.status)).toEqual(['DE', 'AC']);
});

describe('an offer', () => {
    /** An offer with one group of products for each list of ids. */
    function offer(price: string, ...groups: string[][]): Offer {
        // A list's position becomes its group number: ['10'], ['12', '13'] gives rows 1 to 3 with
        // grouped 0, 1, 1.
        const links = groups.flatMap((ids, grouped) => ids.map(id => ({ id, grouped })));
        links.forEach(({ id, grouped }, at) => {
            data.Apply({
                table: 'OFFERPRODUCT',
                objid: String(at + 1),
                offer: '1',
                product: id,
                status: 'AC',
                grouped: String(grouped),
            });
        });
        data.Apply({
            table: 'OFFER',
            objid: '1',
            place: '1',
            status: 'AC',
            price,
            allday: '1',
            products: links.map((_, at) => String(at + 1)),
        });
        return data.Get<Offer>('OFFER', '1');
    }

    const item = (id: string, price: number): OfferItem & { id: string } => ({
        id,
        product: product(id),
        fixed: false,
        FixedPrice: 0,
        TotalPrice: price,
        _OfferPrice: () => 0,
    });

    // Product 11 lies in group 10, while 12 and 13 stand outside it.
    beforeEach(() => {
        const row = { table: 'PRODUCT', place: '1', status: 'AC', generic: '0' } as const;
        data.Apply({ ...row, objid: '10', name: 'Bebidas', isgroup: '1' });
        for (const objid of ['11', '12', '13'])
            data.Apply({ ...row, objid, isgroup: '0', parent: objid === '11' ? '10' : null });
    });

    it('takes the dearest item that fits each group, also through a group of products', () => {
        const match = { applied: [] as ReturnType<typeof item>[], savings: 0 };
        const items = [item('11', 3), item('12', 9), item('13', 11)];
        // The first group takes 11 through its parent 10, the second takes 13 at 11 rather than 12
        // at 9. That makes 14 against an offer of 12, so 2 is saved.
        expect(offer('12.00', ['10'], ['12', '13']).Check(items, match)).toBe(true);
        expect(match.applied.map(({ id }) => id)).toEqual(['11', '13']);
        expect(match.savings).toBe(2);
    });

    it('does not apply when a group stays empty or it would cost more', () => {
        // In turn: nothing fills the second group; 3 + 9 = 12 is less than the 20 asked; and the
        // last offer has no groups at all.
        expect(offer('5.00', ['11'], ['12']).Check([item('11', 3)])).toBe(false);
        expect(offer('20.00', ['11'], ['12']).Check([item('11', 3), item('12', 9)])).toBe(false);
        expect(offer('0.00').Check([item('11', 3)])).toBe(false);
    });

    it('is saved without what was taken out of it while it was edited', async () => {
        const source = offer('5.00', ['11'], ['12']);
        data.Apply({ table: 'OFFERPERIOD', objid: '5', offer: '1', status: 'AC' });
        source.AddPeriod(data.Get<OfferPeriod>('OFFERPERIOD', '5'));
        const copy = source.Copy();
        copy.periods[0].status = 'DE';
        copy.products[0].status = 'DE';
        copy.CopyOf = null;
        await copy.DoCommit();
        // One of the two product links and the period were deleted in the copy, so a single link
        // goes out with the offer. The source keeps its period and both links: edits to a copy
        // must not reach it.
        expect(data.committed.map(({ entrynfo }) => entrynfo.table)).toEqual(['OFFER', 'OFFERPRODUCT']);
        expect([source.periods.length, source.products.length]).toEqual([1, 2]);
    });

    it('follows a product that was saved anew, with the options that it includes', () => {
        const source = productWith('2.00', ['SINGLE', [0.5, 1]]);
        data.Apply({ table: 'OFFERPRODUCTOPT', objid: '70', product: '1', prodopt: '101', status: 'AC' });
        const old = offer('5.00', ['7']);
        // Has to come after offer(), which writes link 1 without options; this row adds the
        // included option 101 through row 70.
        data.Apply({ table: 'OFFERPRODUCT', objid: '1', offer: '1', product: '7', status: 'AC', options: ['70'] });
        const copy = source.Copy();
        const [included] = copy.categories[0].options;
        copy.CopyOf = null;
        const next = old.SetProduct(source, copy)!;
        // The new offer includes the copy's own option, while the old one goes on including 101.
        expect(next.IncludesOption(included)).toBe(true);
        expect(next.products[0].product).toBe(copy);
        expect(old.IncludesOption(option('101'))).toBe(true);
    });
});

describe('a time window', () => {
    beforeEach(() => void vi.useFakeTimers());
    afterEach(() => void vi.useRealTimers());

    // 4 January 2027 is a Monday.
    it.each([
        ['1000000', '9:05', '13:30', new Date(2027, 0, 4, 9, 5), true],
        ['1000000', '09:05', '13:30', new Date(2027, 0, 4, 13, 30, 59), true],
        ['1000000', '09:05', '13:30', new Date(2027, 0, 4, 13, 31), false],
        ['1000000', '09:05', '13:30', new Date(2027, 0, 5, 10, 0), false],
        ['1111111', '22:00', '02:00', new Date(2027, 0, 4, 23, 0), false],
        ['1111111', null, null, new Date(2027, 0, 4, 0, 0), false],
    ])('on %s from %s to %s at %s is open: %s', (weekdays, ini, end, now, open) => {
        // The first digit of weekdays is Monday. Both ends count as whole minutes: 13:30:59 is
        // still open, 13:31 is not. Compared as text, 9:05 would come after 13:30, so the missing
        // zero matters. A window from 22:00 to 02:00 isn't open at 23:00, and one without times is
        // closed.
        vi.setSystemTime(now);
        const period = new OfferPeriod(null, data);
        period.Data = { weekdays, ini, end };
        expect(period.IsActive).toBe(open);
    });
});

it.each([
    ['2027-01-04T22:30:00Z', true],
    ['2027-07-05T21:30:00Z', true],
    ['2027-07-05T22:30:00Z', false],
])('a time window follows the clock of the venue where the server asks: at %s it is open: %s', (now, open) => {
    vi.useFakeTimers({ now: new Date(now) });
    // Madrid is one hour ahead of UTC in winter and two in summer: 22:30Z in January and 21:30Z in
    // July are both 23:30 on a Monday, but 22:30Z in July is 00:30 on Tuesday. A fixed offset of
    // one hour would get the last case wrong.
    data.timezone = 'Europe/Madrid';
    const period = new OfferPeriod(null, data);
    period.Data = { weekdays: '1000000', ini: '23:00', end: '23:59' };
    expect(period.IsActive).toBe(open);
    vi.useRealTimers();
});

it('a supplement applies at its tables, to what it is limited to', () => {
    const row = { table: 'PRODUCT', place: '1', status: 'AC', isgroup: '0', generic: '0' } as const;
    data.Apply(
        { ...row, objid: '11' },
        { ...row, objid: '12' },
        { table: 'QRCODE', objid: '8', place: '1', status: 'AC' },
        { table: 'EXTRATABLE', objid: '20', extra: '2', qrcode: '8', status: 'AC' },
        { table: 'EXTRAPRODUCT', objid: '30', extra: '2', product: '11', status: 'AC' },
        {
            table: 'EXTRA',
            objid: '2',
            place: '1',
            status: 'AC',
            allprd: '0',
            allday: '1',
            tables: ['20'],
            products: ['30'],
        },
        { table: 'TICKETPRODUCT', objid: '40', ticket: '5', product: '11', status: 'AC' },
        { table: 'TICKETPRODUCT', objid: '41', ticket: '6', product: '12', status: 'AC' },
        { table: 'TICKET', objid: '5', place: '1', qrcode: '8', status: 'AC', products: ['40'] },
        { table: 'TICKET', objid: '6', place: '1', qrcode: '8', status: 'AC', products: ['41'] },
        { table: 'TICKET', objid: '7', place: '1', qrcode: null, status: 'AC', products: ['40'] },
    );
    const extra = data.Get<Extra>('EXTRA', '2');
    const applies = () => ['5', '6', '7'].map(id => extra.ApplyToTicket(data.Get('TICKET', id)));
    // Ticket 5 has the right table and product 11; ticket 6 has product 12, which the supplement
    // doesn't cover; ticket 7 has no table. Once its one table link is deleted, the supplement
    // applies nowhere rather than everywhere.
    expect(applies()).toEqual([true, false, false]);
    extra.tables[0].status = 'DE';
    expect(applies()).toEqual([false, false, false]);
});
