/*
 * Opens the product picker on an offer that already contains a burger, and drives it mostly
 * through the methods of its screen. The cases show that picks and options are held apart from the
 * offer until OnAccept, which options are ticked when a product is opened, how the list behaves
 * around a group, and when leaving needs a confirmation.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { alertService } from '../../../../modules/common/alert-service';
import type { OfferProduct } from '../../../../modules/model/offer-product';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { UiProductSelect } from './ui-product-select';

/** A burger with cheese for 1.00 and bacon for 2.00 more, and a beer, in an offer that has the burger. */
async function open() {
    const bar = openBar();
    const [burger, beer] = [bar.sell(9, 1, 2), bar.sell(2)];
    const offer = bar.offer(10, [burger]);
    // The picker gets this copy of the offer's list and extends it on accept, so the cases can
    // watch the array itself.
    const products = [...offer.products];
    const opened = await openScreen(UiProductSelect, { data: bar.data, inputs: { place: bar.place, offer, products } });
    const [cheese, bacon] = burger.categories[0].options;
    const accepted = vi.fn();
    opened.screen.onAccept.subscribe(accepted);
    // A function, so that each call reads the links as they are at that moment.
    const included = () => products.map(link => (link as OfferProduct).options.map(({ prodopt }) => prodopt));
    return { ...opened, products, burger, beer, cheese, bacon, accepted, included };
}

it('changes nothing of the offer before the choice is accepted', async () => {
    const { screen, burger, beer, cheese, products, included, accepted } = await open();
    screen.OnCheck(burger);
    screen.OnSelectOption(cheese);
    screen.OnAcceptOptions();
    screen.OnCheck(beer);
    // The options are accepted and the beer is picked by now, yet the array still has one link
    // with nothing included.
    expect([products.length, included()]).toEqual([1, [[]]]);
    screen.OnAccept();
    // The very same array is handed back, now with a link for the beer too.
    expect(accepted.mock.lastCall![0]).toBe(products);
    expect([products.map(({ product }) => product), included()]).toEqual([
        [burger, beer],
        [[cheese], []],
    ]);
});

it('shows a chosen product with what it includes, and only others with all their options', async () => {
    const { screen, burger, cheese, bacon } = await open();
    screen.OnCheck(burger);
    screen.OnSelectAll();
    expect([cheese, bacon].map(option => screen.IsSelectOption(option))).toEqual([true, true]);
    // Cancelling throws the two ticks away, so the burger opens again with what it includes, which
    // is nothing.
    screen.OnCancelOptions();
    screen.OnCheck(burger);
    expect([cheese, bacon].map(option => screen.IsSelectOption(option))).toEqual([false, false]);
    // This takes the burger out of the choice. The next check treats it as a new product and
    // starts with all its options ticked.
    screen.OnRemoveOptions();
    screen.OnCheck(burger);
    expect([cheese, bacon].map(option => screen.IsSelectOption(option))).toEqual([true, true]);
});

it('leads into a group, and back to the list before as it was left', async () => {
    const { screen, burger, beer, part, tap, settle, element } = await open();
    // Turns the beer into a group called Drinks and puts the burger inside it, which gives the
    // list a level to enter.
    Object.assign(beer.Record, { name: 'Drinks', isgroup: true });
    burger.parent = beer;
    await settle();
    const list = element.querySelector('.zb-scroll')!;
    const card = part('selectproducts-product-drinks-thumb');
    list.scrollTop = 300;
    screen.OnSelect(beer);
    await settle();
    // The group starts at the top of its own list; the 300 has to come back on return.
    expect([screen.Parent, list.scrollTop]).toEqual([beer, 0]);
    await tap('selectproducts-back-button');
    expect([screen.Parent, list.scrollTop]).toEqual([null, 300]);
    // Compares the element itself: the card must have stayed in the page and not been drawn anew.
    expect(part('selectproducts-product-drinks-thumb')).toBe(card);
});

it('asks before a changed choice is given up, and says what is chosen', async () => {
    const { screen, burger, beer, part, settle } = await open();
    const cancelled = vi.fn();
    screen.onCancel.subscribe(cancelled);
    const { Ask } = TestBed.inject(alertService);
    // The burger alone counts as "product", burger and beer together as "custom", and an empty
    // choice as "none".
    expect(screen.SelectionType).toBe('product');
    screen.OnCheck(beer);
    await settle();
    expect(part('selectproducts-brief-info')!.dataset['state']).toBe('ready');
    // One refusal: the choice must survive it, and the host must not hear of a cancel.
    vi.mocked(Ask).mockResolvedValueOnce(false);
    await screen.OnCancel();
    expect([screen.SelectionType, cancelled.mock.calls.length]).toEqual(['custom', 0]);
    // A second check takes the beer out at once, whereas the burger opens its options first and is
    // taken out from there. With nothing chosen, the submit button is disabled.
    screen.OnCheck(beer);
    screen.OnCheck(burger);
    screen.OnRemoveOptions();
    await settle();
    expect([screen.SelectionType, (part('selectproducts-submit-button') as HTMLButtonElement).disabled]).toEqual([
        'none',
        true,
    ]);
});
