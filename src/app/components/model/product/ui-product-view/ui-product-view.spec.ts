/*
 * Works the rendered UiProductView with taps and typed keys, and checks which units end up on the
 * order. Before each test a new bar and order are made and the close counter returns to 0; `sell`
 * puts a dish on that bar, `open` shows it, and `units` reads back what the order holds. Flags,
 * status and access mode decide which fields, warnings and buttons are expected. The later groups
 * cover units that are on the order already, guests, and products with the status OT, which have a
 * form of their own.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, describe, expect, it } from 'vitest';
import { announceService } from '../../../../modules/common/announce-service';
import type { Product } from '../../../../modules/model/product';
import type { ProductOption } from '../../../../modules/model/product-option';
import { openBar } from '../../../../modules/model/testing/test-bar';
import type { Ticket } from '../../../../modules/model/ticket';
import { AccessMode, syncService } from '../../../../modules/sync-service';
import { openScreen } from '../../../../../testing/screen';
import { UiProductView } from './ui-product-view';

let bar: ReturnType<typeof openBar>;
let ticket: Ticket;
/**
 * Counts the emissions of onClose, so that closing twice would show as well as not closing.
 */
let closed: number;

beforeEach(() => {
    bar = openBar();
    ticket = bar.order();
    closed = 0;
});

/** The type of the categories is MULTIPLE until a test says otherwise. */
function sell(price: number | null, flags = '00000', ...options: number[]): Product {
    const product = bar.sell(price ?? 0, ...options);
    // The null has to be put on afterwards, because `bar.sell` was given 0 in its place. The type
    // KIT is what leads `refusal` to the message about the kitchen.
    Object.assign(product, { price, flags, name: 'Plato', type: 'KIT' });
    return product;
}

async function open(inputs: Partial<UiProductView>, access: AccessMode = 'LOGIN') {
    const opened = await openScreen(UiProductView, { data: bar.data, inputs: { place: bar.place, ticket, ...inputs } });
    Object.assign(TestBed.inject(syncService), { Access: access });
    opened.screen.onClose.subscribe(() => closed++);
    // Adds to what the field holds already, one input event for each key, and does not clear it
    // first. A second call therefore goes on where the first one ended.
    const type = async (id: string, text: string) => {
        const field = opened.part(id)!.querySelector<HTMLInputElement>('input, textarea')!;
        for (const key of text) {
            field.value += key;
            field.dispatchEvent(new Event('input'));
        }
        await opened.settle();
    };
    // Two units unless a test names another amount. A change of `amount` alone makes ngOnChanges
    // return early, so the draft and its choices stay as they were.
    await opened.set({ amount: inputs.amount ?? 2 });
    const total = () => opened.part('productview-price-info')?.textContent?.trim();
    return { ...opened, type, total };
}

/**
 * A unit that is taken off or replaced stays in `ticket.products` with the status DE, so it has to
 * be filtered out here.
 */
const units = () => ticket.products.filter(({ status }) => status !== 'DE');
const optionsOf = (product: Product) => product.categories.flatMap(({ options }) => options);

it('adds as many units as asked, with their options and notes, and closes', async () => {
    const dish = sell(2, '00000', 0.5, -0.3);
    const { tap, type, total, part, element } = await open({
        product: dish,
        amount: 2,
        options: [optionsOf(dish)[0]],
    });
    // 2 for the dish and 0.50 for the option that came chosen; the one at -0.30 is not chosen.
    expect(total()).toBe('2,50€');
    const supplements = [...element.querySelectorAll('label .zb-amount')].map(({ textContent }) => textContent);
    expect(supplements).toEqual(['+0,50€', '-0,30€']);
    // Takes the chosen option off again: 2.50 goes back to 2, which is the charge expected below.
    await tap('productview_null_check');
    await type('productview-notes-area', ' Sin sal ');
    await tap('productview-addone-button');
    // Who can't see the number hears it.
    expect(TestBed.inject(announceService).Text()).toBe(part('productview-add-button')!.textContent!.trim());
    await tap('productview-add-button');
    // Two units were asked for and one was added by the button, hence three. The spaces around the
    // typed note are gone.
    expect(units().map(({ comments, charge }) => [comments, charge])).toEqual(Array(3).fill(['Sin sal', 2]));
    expect(closed).toBe(1);
});

it.each<[AccessMode, boolean]>([
    ['GUEST', false],
    ['LOGIN', true],
])(
    'what stands in a group that is switched off is marked, and only staff can order it (%s)',
    async (access, canAdd) => {
        const dish = sell(2);
        const group = sell(null);
        Object.assign(group, { isgroup: true, status: 'UN' });
        // The dish itself is not switched off; only its parent has the status UN, and the warning
        // must still appear.
        dish.parent = group;
        const { part } = await open({ product: dish }, access);
        expect([part('productview-unavailable-warning') !== null, part('productview-add-button') !== null]).toEqual([
            true,
            canAdd,
        ]);
    },
);

// Prices are typed in cents and weights in grams: 950 is 9,50€, 333 g at 12 a kilo is 3.996 and
// shows as 4,00€, and 500 g at a typed 20,00 a kilo is 10,00€.
it.each<[string, string, [string, string][], string | undefined]>([
    ['the price of the day', '00010', [['porductview-market-text', '950']], '9,50€'],
    ['a weight', '00001', [['porductview-weight-text', '333']], '4,00€'],
    [
        'both',
        '00011',
        [
            ['porductview-market-text', '2000'],
            ['porductview-weight-text', '500'],
        ],
        '10,00€',
    ],
])('asks for %s before anything can be ordered, and takes no zero', async (_what, flags, typed, price) => {
    const { part, tap, type, total } = await open({ product: sell(12, flags) });
    expect(part('productview-add-button')).toBeNull();
    // Until something is typed, the product's own price of 12 stands there, by the kilo when the
    // last flag is 1.
    expect(total()).toBe(flags.endsWith('1') ? '12,00€/kg' : '12,00€');
    // A zero counts as not filled in, so the button must still be missing after it. The real
    // number is then typed behind that zero.
    for (const [field] of typed) await type(field, '0');
    expect(part('productview-add-button')).toBeNull();
    for (const [field, text] of typed) await type(field, text);
    expect(total()).toBe(price);
    await tap('productview-add-button');
    expect(units()).toHaveLength(2);
});

it('takes away an option that runs out while somebody chooses', async () => {
    const dish = sell(2, '00000', 0.5);
    const { part, settle } = await open({ product: dish });
    expect(part('productview_null_check')).not.toBeNull();
    // Arrives as a change of the data while the screen is open, not as a new input, so the view
    // has to follow the refresh by itself.
    bar.data.Apply({ table: 'PRODUCTOPT', objid: optionsOf(dish)[0].objid!, product: dish.objid, status: 'UN' });
    await settle();
    expect(part('productview_null_check')).toBeNull();
});

it('begins anew when another ready-made choice is tapped, and keeps the choice when the same comes again', async () => {
    const dish = sell(2, '00000', 0.5, 1);
    const [one, other] = optionsOf(dish);
    const { set, total } = await open({ product: dish, options: [one] });
    // A new array with the same option in it. `isOther` compares the entries and not the arrays,
    // so no new draft is made.
    await set({ options: [one] });
    expect(total()).toBe('2,50€');
    await set({ options: [other] as ProductOption[] });
    // 2 and 1. If the first option had stayed chosen as well, this would be 3,50€.
    expect(total()).toBe('3,00€');
});

describe('a unit that is on the order', () => {
    // Puts two units of one dish on the order, changes the first through the screen and reports on
    // what took its place. Only `old` has the event RD, so finding RD on the result proves that it
    // was carried over.
    async function change(steps: readonly string[], fixedp: number | null = null) {
        const dish = sell(2, '00000', 0.5);
        const [old, same] = [ticket.ToCart(dish, [], { fixedp }), ticket.ToCart(dish, [])];
        old.AddEvent('RD');
        ticket.CartAdd(old, same);
        const { tap } = await open({ ticketproduct: old });
        for (const step of steps) await tap(`productview-${step}`);
        // `old` has the status DE by now and `same` is left out, so what remains is the
        // replacement. A count of 2 means that one unit was made for one, although `open` sets the
        // amount to 2.
        const [unit] = units().filter(item => item !== same);
        return [old.status, units().length, unit.fixed, unit.charge, unit.HasEvent('RD')];
    }

    it('is on the house, and stays served', async () => {
        expect(await change(['reprice-check', 'invite-check', 'set-button'])).toEqual(['DE', 2, true, 0, true]);
    });

    // The switch alone fixes the price at the 2 that the unit costs already; nothing is typed.
    it('starts from its own price when that is set by hand', async () => {
        expect(await change(['reprice-check', 'set-button'])).toEqual(['DE', 2, true, 2, true]);
    });

    // Tapped twice, the second tap must bring back 1.5, neither the 0 of the first tap nor the 2
    // of the dish.
    it('has the price again that was set by hand when it is on the house no longer', async () => {
        expect(await change(['invite-check', 'invite-check', 'set-button'], 1.5)).toEqual(['DE', 2, true, 1.5, true]);
    });

    // Unlike a new price, another option makes it something the kitchen has not made yet: the new
    // unit costs 2 and 0.50, and RD is not carried over.
    it('is made again when it is another dish now', async () => {
        const dish = sell(2, '00000', 0.5);
        const old = ticket.ToCart(dish, []);
        old.AddEvent('RD');
        ticket.CartAdd(old);
        const { tap } = await open({ ticketproduct: old });
        await tap('productview_null_check');
        await tap('productview-set-button');
        expect(units().map(unit => [unit.charge, unit.HasEvent('RD')])).toEqual([[2.5, false]]);
    });
});

describe('guests', () => {
    // Both cases expect neither the price field nor the button. Staff do get that field for the
    // flags 00010, as the test above shows.
    it.each([
        ['name no price of the day', '00010', 'AC'],
        ['order nothing that is sold out', '00000', 'UN'],
    ] as const)('%s', async (_what, flags, status) => {
        const dish = sell(2, flags);
        dish.status = status;
        const { part } = await open({ product: dish }, 'GUEST');
        expect([part('porductview-market-text'), part('productview-add-button')]).toEqual([null, null]);
    });

    it('see why the kitchen takes nothing', async () => {
        // `refusal` looks at AcceptQR before the type of the product, so without this option the
        // reason given would be that orders by QR are off.
        bar.place.SetConfigOption('optionQrOrders', true);
        const { part } = await open({ product: sell(2), canadd: false }, 'GUEST');
        expect(part('productview-cannotadd-warning')?.textContent).toContain('La cocina está cerrada');
        expect(part('productview-add-button')).toBeNull();
    });

    it('hear that a dish has run out, and not that the kitchen is closed', async () => {
        for (const option of ['optionQrOrders', 'kitIsOpen'] as const) bar.place.SetConfigOption(option, true);
        const dish = sell(2);
        dish.status = 'UN';
        // `canadd` is false here too, so both reasons apply and the one about the dish must win.
        const { part } = await open({ product: dish, canadd: false }, 'GUEST');
        expect(part('productview-cannotadd-warning')).toBeNull();
        expect(part('productview-unavailable-warning')).not.toBeNull();
    });
});

describe('what is on no menu', () => {
    // Fills in the form as far as it needs to be ordered: the kitchen as the place that makes it,
    // and 350 cents as its price.
    async function various(product = sell(null)) {
        product.status = 'OT';
        const opened = await open({ product });
        await opened.tap('variousview-kit-radio');
        await opened.type('variousview-price-text', '350');
        return opened;
    }

    it('is saved before it is ordered, as a product of its own', async () => {
        const { tap, data } = await various();
        await tap('variousview-add-button');
        const [one, other] = units();
        // Both units share one product, which was saved once: a single PRODUCT is committed for
        // the two.
        expect([one.product, one.charge, one.product!.type]).toEqual([other.product, 3.5, 'KIT']);
        expect(data.committed.map(({ entrynfo }) => entrynfo.table)).toEqual(['PRODUCT']);
        expect(closed).toBe(1);
    });

    it('is not ordered when it was refused, and once when the next try goes through', async () => {
        const { tap, data } = await various();
        // Counted once the form is filled in, so that a product left behind in the place by the
        // refused save would show.
        const before = bar.place.products.length;
        data.refuses = true;
        await tap('variousview-add-button');
        expect([units().length, closed, bar.place.products.length]).toEqual([0, 0, before]);
        data.refuses = false;
        await tap('variousview-add-button');
        expect([units().length, closed]).toEqual([2, 1]);
    });

    it('changes for one unit alone, which keeps its price set by hand', async () => {
        const product = sell(3);
        product.status = 'OT';
        const [old, same] = [ticket.ToCart(product, [], { fixedp: 0 }), ticket.ToCart(product, [])];
        ticket.CartAdd(old, same);
        const { tap, type } = await open({ ticketproduct: old });
        // The 0 goes behind the price of 3 that is in the field already and makes it 30.
        await type('variousview-price-text', '0');
        await tap('variousview-set-button');
        const [unit] = units().filter(item => item !== same);
        // `same` still costs 3, so the shared product was not altered. The changed unit has the
        // new price of 30 but is still charged the 0 that was set by hand.
        expect([same.TotalPrice, unit.TotalPrice, unit.fixed, unit.charge]).toEqual([3, 30, true, 0]);
    });
});
