/*
 * Checks that a receipt keeps the company details under which it was sold, although the owner
 * changes them twice afterwards. Three devices have to agree on it: the owner's, the waiter's, and
 * one that signs in only after the changes. The second test works on the same bar and needs a list
 * of former issuers that is not empty, so it counts on the first having changed the company.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Place } from '../../src/app/modules/model/place';
import { ticketInfo } from '../../src/app/modules/model/paper/receipt';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { openSharedBar, same, type SharedBar } from '../testing/shared-bar';
import { closeTill, openTill, until } from '../testing/tills';
import { follow, insert, update } from '../testing/venue';

let bar: SharedBar;

beforeAll(async () => {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    bar = await openSharedBar();
});
afterAll(() => bar.close());

/**
 * Waits until 50 ms into the next second: at 400 ms past the second that is 650 ms. A sale and a
 * change of the company thus never fall into the same second, where their order could not be told
 * from times in whole seconds.
 */
const nextSecond = () => new Promise(resolve => setTimeout(resolve, 1000 - (Date.now() % 1000) + 50));
const company = ({ name, business, taxid, phone }: Place) => ({ name, business, taxid, phone });

it('prints old receipts in the name of the company that wrote them, on every device', async () => {
    const [owner, waiter] = bar.tills;
    const { place } = owner;
    Object.assign(place, { business: 'Antigua SL', taxid: 'B11111111', phone: '900 111 111' });
    place.SetConfigOption('optionPrintLogo', true);
    await place.DoCommit(true);
    await nextSecond();
    const sold = await bar.order(bar.products[0]);
    staff.pay(sold, 'PAYCASH');
    await sold.DoCommit();
    await until(() => expect(same(waiter, sold).IsPaid).toBe(true));
    const printed = ticketInfo(sold);
    expect(printed).toMatchObject({ business: 'Antigua SL', taxid: 'B11111111', phone: '900 111 111' });

    await nextSecond();
    // The new company has no phone, so the old receipt must still show the old number, and the new
    // one must show null instead of falling back on it.
    Object.assign(place, { business: 'Nueva SL', taxid: 'B22222222', phone: null });
    place.address!.formatted = 'Calle Nueva 2';
    await place.DoCommit(true);
    // Nothing is sold between the two steps in which the owner writes it.
    place.business = 'Nueva Esquina SL';
    place.SetConfigOption('optionPrintLogo', false);
    await place.DoCommit(true);
    // Without this wait the waiter's receipt could match merely because the new details had not
    // arrived there yet.
    await until(() => expect(company(waiter.place)).toEqual(company(place)));
    // This device never held the old details itself, so it can only know them from what the server
    // sends.
    const late = await openTill(bar.server, 'waiter@zentabo.example');
    for (const till of [owner, waiter, late]) {
        await until(() => expect(ticketInfo(same(till, sold))).toEqual(printed));
    }
    closeTill(late);

    await nextSecond();
    const next = await bar.order(bar.products[0]);
    const current = { business: 'Nueva Esquina SL', taxid: 'B22222222', phone: null, address: 'Calle Nueva 2' };
    for (const till of bar.tills) expect(ticketInfo(same(till, next))).toMatchObject(current);
});

it('lets nobody rewrite what was printed', async () => {
    const place = bar.tills[0].place.objid!;
    const owner = await follow(bar.server, 'owner@zentabo.example', { place });
    const kept = () => owner.all('PLACEOPT').find(({ opkey }) => opkey === 'formerIssuers')!;
    const { objid, value } = kept();
    // Were the list empty already, overwriting it with an empty one would change nothing, and the
    // test would prove nothing.
    expect(JSON.parse(value as string)).not.toHaveLength(0);
    const empty = { place, opkey: 'formerIssuers', value: '[]' };
    // Tries both ways in: changing the row that is there, and adding a second one under the same
    // key.
    await owner.sync(update('PLACEOPT', objid, empty), insert('PLACEOPT', empty));
    expect(owner.last.refused).toHaveLength(2);
    expect(kept().value).toBe(value);
});
