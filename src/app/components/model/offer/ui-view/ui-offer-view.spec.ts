/*
 * Checks that the prices tried out in the offer view are the ones the order charges after the
 * update. The fixture applies one offer to three beers, of which one has a paid option and so gets
 * a row of its own. The other tests cover the offer ending while the view is open and the rules of
 * the price form.
 */
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { UiOfferView } from './ui-offer-view';

/** Three beers for 10.00 that cost 12.00 by themselves, one of them with a slice of lemon for 0.50 more. */
async function open() {
    const bar = openBar();
    const beer = bar.sell(4, 0.5);
    bar.offer(10, [beer], [beer], [beer]);
    const ticket = bar.order(beer, beer, [beer, beer.categories[0].options[0]]);
    // The offer is found and applied here; before this the ticket would have none to take below.
    ticket.DoUpdate();
    const [ticketoffer] = ticket.offers;
    const opened = await openScreen(UiOfferView, { data: bar.data, inputs: { place: bar.place, ticket, ticketoffer } });
    const rows = () => opened.screen.Products.map(row => [row.requested.length, row.ChargePrice, row.percent]);
    // patchValue does not run the handlers of the template, so OnPriceChange is called by hand to
    // drop the cached rows.
    const set = async (values: object) => {
        opened.screen.RepriceForm.patchValue(values);
        opened.screen.OnPriceChange();
        await opened.settle();
    };
    return { ...opened, ticket, ticketoffer, rows, set };
}

// As it is, each beer bears about 3.33 of the 10.00. The two plain ones come to 6.67 instead of
// 8.00, which is 17% off; the third pays 3.33 + 0.50 = 3.83 instead of 4.50, 15% off. The option
// comes on top, hence 10.50. At a price of zero it is free too, so the total is 0 and not 0.50.
it.each([
    [
        'as it is',
        {},
        10,
        [
            [2, 6.67, 17],
            [1, 3.83, 15],
        ],
        10.5,
    ],
    [
        'at another price',
        { reprice: true, price: '6' },
        6,
        [
            [2, 4, 50],
            [1, 2.5, 44],
        ],
        6.5,
    ],
    [
        'for nothing',
        { reprice: true, price: '0' },
        0,
        [
            [2, 0, 100],
            [1, 0, 100],
        ],
        0,
    ],
    [
        'on the house',
        { reprice: true, invite: true },
        0,
        [
            [2, 0, 100],
            [1, 0, 100],
        ],
        0,
    ],
])('an offer %s shows what the order then charges', async (_how, values, price, shown, charged) => {
    const { screen, rows, set, ticket, ticketoffer } = await open();
    await set(values);
    expect([screen.Price, rows()]).toEqual([price, shown]);
    screen.OnUpdate();
    ticket.DoUpdate();
    expect([ticketoffer.ChargePrice, ticket.price]).toEqual([charged, charged]);
});

it('closes when the offer ends while its price is being changed', async () => {
    const { screen, ticketoffer, settle } = await open();
    const requests: unknown[] = [];
    screen.onPanel.subscribe(request => requests.push(request));
    ticketoffer.status = 'DE';
    await settle();
    // Exactly one request to close the panel is expected.
    expect(requests).toEqual([{ scnd: null, args: null }]);
});

it('opens with nothing to save, and wants a price only where one is asked for', async () => {
    const { screen, set } = await open();
    expect([screen.RepriceForm.dirty, screen.RepriceForm.valid]).toEqual([false, true]);
    await set({ reprice: true, price: null });
    expect(screen.RepriceForm.valid).toBe(false);
    await set({ reprice: false });
    // The price field is still empty, but with reprice off it is not asked for, and the offer's
    // own 10 applies again.
    expect([screen.RepriceForm.valid, screen.Price]).toEqual([true, 10]);
});
