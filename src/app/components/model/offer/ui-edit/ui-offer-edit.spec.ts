/*
 * Drives the offer editor against a test bar, from opening through OnAccept to the records that
 * are committed. Saving does not overwrite an offer: the old record goes to 'DE' and a new one
 * with links of its own is created. The tests therefore check both the committed entries and which
 * offers of the place are still valid. Several of them change the model between typing and
 * accepting, to stand for a save made elsewhere. Each save is preceded by setting a name.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { toastService } from '../../../../modules/common/toast-service';
import { followProduct } from '../../../../modules/model/catalogue/product-holders';
import { openBar } from '../../../../modules/model/testing/test-bar';
import type { User } from '../../../../modules/model/user';
import { UiOfferEdit } from './ui-offer-edit';

/** A menu with soup or salad, and fish. */
async function open(user = '1') {
    const bar = openBar();
    const [soup, salad, fish] = [bar.sell(6), bar.sell(7), bar.sell(14)];
    // The first argument is the price; each list after it is one group, of which a customer gets
    // one product.
    const offer = bar.offer(15, [soup, salad], [fish]);
    bar.data.Apply({ table: 'USER', objid: '1', places: ['1'] }, { table: 'USER', objid: '2' });
    // User '1' owns the place and edits by default; opening as '2' gives the view of somebody who
    // does not.
    bar.data.Apply({ table: 'PLACE', objid: '1', status: 'AC', user: '1' });
    const inputs = { place: bar.place, user: bar.data.Get<User>('USER', user), offer };
    const opened = await openScreen(UiOfferEdit, { data: bar.data, inputs });
    // Empties the list of commits as it reads it, so each call tells only what was written since
    // the one before. A link has no name and is shown by the objid of its product instead; a
    // record without an objid is 'new'.
    const sent = () =>
        bar.data.committed.splice(0).map(({ entrynfo, requires }) => {
            const { table, status, name, grouped, objid } = entrynfo as Record<string, unknown>;
            return [
                table,
                status,
                name ?? requires['product']?.relation.objid ?? null,
                grouped ?? null,
                objid ?? 'new',
            ];
        });
    return { ...opened, bar, offer, sent, soup, salad, fish };
}

// Removing the first group moves fish from group 1 to group 0, which is the 0 in its expected
// link. No entry is expected for soup and salad, as their links on the copy were never stored.
it('saves an edited offer as a record of its own, with links of its own, and leaves the old one to its orders', async () => {
    const { screen, offer, sent, soup, salad, fish, bar, settle } = await open();
    const { name, products } = screen.OfferForm.controls;
    expect([screen.OfferForm.dirty, screen.OfferForm.invalid]).toEqual([false, true]);
    name.setValue('Menú del día');
    // Groups are compared by identity, so the very array held by the form must be handed over, not
    // an equal one.
    screen.OnDelProducts(products.value[0]);
    await screen.OnAccept();
    await settle();
    expect(sent()).toEqual([
        ['OFFER', 'DE', null, null, offer.objid],
        ['OFFER', 'AC', 'Menú del día', null, 'new'],
        ['OFFERPRODUCT', 'AC', fish.objid, 0, 'new'],
    ]);
    // Orders that refer to the old offer still need its three products, so its links must survive
    // the save.
    expect(offer.products.map(({ product }) => product)).toEqual([soup, salad, fish]);
    expect(bar.place.offers.filter(({ IsValid }) => IsValid).map(({ name }) => name)).toEqual(['Menú del día']);
});

// The offer has ended and the place holds no valid one to take its place, so there is nothing to
// put the changes onto. One alert is shown, and the screen stays changed so that the input is not
// lost.
it('writes nothing over an offer that somebody else has saved meanwhile, and keeps what was typed', async () => {
    const { screen, offer, sent } = await open();
    screen.OfferForm.controls.name.setValue('Menú');
    screen.MarkChanged();
    offer.status = 'DE';
    await screen.OnAccept();
    expect([sent(), screen.IsChanged]).toEqual([[], true]);
    expect(TestBed.inject(toastService).ShowAlert).toHaveBeenCalledTimes(1);
});

// Here a valid successor does exist. The result mixes both sides: the typed name and the removed
// fish group from this screen, the price of 17 and the dish at 8 from the other save.
it('puts what was typed onto the offer as somebody else has saved it meanwhile, with the new price of a dish', async () => {
    const { screen, offer, bar, soup, salad, fish } = await open();
    const { name, products } = screen.OfferForm.controls;
    screen.OnDelProducts(products.value[1]);
    name.setValue('Menú del día');
    // In Angular setValue leaves a control pristine, so the mark that typing would leave has to be
    // set by hand.
    name.markAsDirty();
    soup.name = 'Sopa';
    const dearer = soup.Copy();
    dearer.price = 8;
    for (const item of followProduct(bar.place, soup, dearer)) item.ToUpdate = false;
    soup.status = 'DE';
    dearer.CopyOf = null;
    bar.place.AddProduct(dearer);
    const theirs = bar.place.offers.find(({ IsValid }) => IsValid)!;
    theirs.price = 17;
    // Checks the starting point: the offer on the screen is out of service, and its successor
    // already links the dearer soup in the first group.
    expect([offer.IsValid, theirs.products.map(({ product }) => product)]).toEqual([false, [dearer, salad, fish]]);
    await screen.OnAccept();
    expect(TestBed.inject(toastService).ShowAlert).not.toHaveBeenCalled();
    const [saved, ...others] = bar.place.offers.filter(({ IsValid }) => IsValid);
    expect([saved.name, saved.price, saved.products.map(({ product }) => product?.price)]).toEqual([
        'Menú del día',
        17,
        [8, 7],
    ]);
    // The successor must have been replaced in its turn, or the place would end up with two valid
    // offers.
    expect(others).toEqual([]);
});

// Soup has a new record and is followed to it, while fish has none, which leaves its group empty.
// An empty group makes the form invalid instead of being dropped, so the first accept must not
// save.
it('names the new record of a dish that somebody has saved anew, and waits for another where one is gone', async () => {
    const { screen, bar, soup, fish, part, settle } = await open();
    soup.name = 'Sopa';
    const dearer = Object.assign(soup.Copy(), { price: 8 });
    dearer.CopyOf = null;
    bar.place.AddProduct(dearer);
    soup.status = fish.status = 'DE';
    screen.OfferForm.controls.name.setValue('Menú');
    screen.MarkChanged();
    await screen.OnAccept();
    await settle();
    expect([screen.OfferForm.invalid, part('offeredit-refill-button') !== null]).toEqual([true, true]);
    // Read from the form again, because following the products builds new arrays; a group kept
    // from before the accept would match nothing and remove nothing.
    screen.OnDelProducts(screen.OfferForm.controls.products.value[1]);
    await screen.OnAccept();
    const [saved] = bar.place.offers.filter(({ IsValid }) => IsValid);
    expect([saved.IsComplete, saved.products.map(({ product }) => product!.price)]).toEqual([true, [8, 7]]);
});

// A refused save leaves nothing committed and the screen still changed. The second attempt must
// not leave the offer of the first one valid beside its own: one remains, at the 16 typed last.
it('takes both old records out of service when the first save was refused', async () => {
    const { screen, offer, sent, data, bar } = await open();
    screen.OfferForm.controls.name.setValue('Menú');
    screen.MarkChanged();
    data.refuses = true;
    await screen.OnAccept();
    expect([screen.IsChanged, sent()]).toEqual([true, []]);
    data.refuses = false;
    screen.OfferForm.controls.price.setValue('16.00');
    await screen.OnAccept();
    const offers = sent().filter(([table]) => table === 'OFFER');
    expect(offers).toEqual([
        ['OFFER', 'DE', null, null, offer.objid],
        ['OFFER', 'AC', 'Menú', null, 'new'],
    ]);
    expect(bar.place.offers.filter(({ IsValid }) => IsValid).map(({ price }) => price)).toEqual([16]);
});

// Without all day, an added period is not enough by itself: the form stays invalid until
// OnPeriodChange reports true for that period.
it('wants a time or all day, and shows others what it holds without a way to change it', async () => {
    const owner = await open();
    const { allday, periods, name } = owner.screen.OfferForm.controls;
    name.setValue('Menú');
    allday.setValue(false);
    owner.screen.OnAlldayChange();
    expect(owner.screen.OfferForm.invalid).toBe(true);
    owner.screen.OnAddPeriod();
    expect(owner.screen.OfferForm.invalid).toBe(true);
    owner.screen.OnPeriodChange(periods.value[0], true);
    expect(owner.screen.OfferForm.invalid).toBe(false);

    // The second screen needs a fresh test module, since TestBed cannot be configured again once
    // it has been used.
    TestBed.resetTestingModule();
    const waiter = await open('2');
    expect([waiter.screen.OfferForm.disabled, waiter.part('offeredit-submit-button')]).toEqual([true, null]);
    // The three are soup, salad and fish: the products stay visible although the form is disabled.
    expect(waiter.element.querySelectorAll('[data-id="offerproduct-thumbnail"]').length).toBe(3);
});
