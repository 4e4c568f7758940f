/*
 * Checks that accepting an edited supplement gives the place a new record, while the old one stays
 * as it was for orders already charged with it. Each test opens the editor on a supplement of a
 * test bar, works through the form or the editor's own handlers, accepts, and looks at the valid
 * record that the place then lists.
 */
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import type { Extra, ExtraType } from '../../../../modules/model/extra';
import { openBar } from '../../../../modules/model/testing/test-bar';
import type { QrCode } from '../../../../modules/model/qr-code';
import type { User } from '../../../../modules/model/user';
import { UiExtraEdit } from './ui-extra-edit';

/** A supplement for one drink at table 12. */
async function open(type: ExtraType = 'ITEMFIXED') {
    const bar = openBar();
    const { data } = bar;
    const [wine, beer] = [bar.sell(3), bar.sell(2)];
    bar.supplement(type, 0.5);
    const extra = bar.place.extras[0];
    // The link covers the wine only and allprd is '0' below, so the beer serves as the product
    // that the supplement must not apply to.
    data.Apply({ table: 'EXTRAPRODUCT', objid: '70', extra: extra.objid, product: wine.objid, status: 'AC' });
    const fields = { place: '1', status: 'AC', type, name: 'Terraza', price: '0.50', allday: '1', allprd: '0' };
    const later = { updated: '2027-01-01 12:00:01' };
    data.Apply({ table: 'EXTRA', objid: extra.objid!, ...fields, products: ['70'], ...later });
    data.Apply({ table: 'USER', objid: '1', places: ['1'] }, { table: 'PLACE', objid: '1', status: 'AC', user: '1' });
    const inputs = { place: bar.place, user: data.Get<User>('USER', '1'), extra };
    const opened = await openScreen(UiExtraEdit, { data, inputs });
    // Looks the record up anew at each call, because accepting replaces it and a reference taken
    // earlier would still be the old one.
    const next = () => bar.place.extras.find(({ IsValid }) => IsValid)!;
    return { ...opened, bar, extra, next, wine, beer, form: opened.screen.ExtraForm.controls };
}

const listed = ({ products }: Extra) => products.map(({ product }) => product);

it('leaves the products of the old record to the orders that it was charged on', async () => {
    const { screen, extra, next, wine, beer, form } = await open();
    form.price.setValue('0.75');
    screen.MarkChanged();
    await screen.OnAccept();
    // Both records must list the wine: the new one needs links of its own, since moving the old
    // ones would change what past orders were charged for.
    expect([next() === extra, next().price, listed(next()), listed(extra)]).toEqual([false, 0.75, [wine], [wine]]);
    expect([extra._CheckApplies(wine), extra._CheckApplies(beer)]).toEqual([true, false]);
});

it('is for all products when it is charged once for the order', async () => {
    const { screen, form, next } = await open('TICKET');
    // The record was stored with allprd '0', but the type TICKET overrules that as soon as the
    // form is filled.
    expect([form.allprd.value, form.allprd.disabled]).toEqual([true, true]);
    form.type.setValue('ITEMPCNT');
    screen.OnTypeChange();
    // Another type unlocks the box without clearing it, which is why the saved record below is for
    // all products and has no links.
    expect([form.allprd.value, form.allprd.disabled]).toEqual([true, false]);
    screen.MarkChanged();
    await screen.OnAccept();
    expect([next().type, next().allprd, next().products.length]).toEqual(['ITEMPCNT', true, 0]);
});

it('wants tables, and gives the new record links of its own to them', async () => {
    const { screen, data, extra, next, settle, part } = await open();
    const tables = () => next().tables.map(({ qrcode }) => qrcode?.number);
    data.Apply({ table: 'QRCODE', objid: '2', place: '1', status: 'AC', number: '2' });
    screen.OnAddTables([]);
    await settle();
    // Handing over no tables empties the list, and the required check on it then blocks the form.
    expect(screen.ExtraForm.invalid).toBe(true);
    screen.OnAddTables([data.Get<QrCode>('QRCODE', '1'), data.Get<QrCode>('QRCODE', '2')]);
    await settle();
    expect(part('extraedit-table-info')?.textContent).toContain('2');
    await screen.OnAccept();
    // The sort compares text, so '12' comes before '2'. The old record keeps its single link while
    // the new one has two.
    expect([tables().sort(), extra.tables.length]).toEqual([['12', '2'], 1]);
});

it('applies again at a table that was taken out before', async () => {
    const { screen, data, extra, next } = await open();
    // This is the supplement's only table link, so after Reset the editor has no table until one
    // is added again.
    extra.tables[0].status = 'DE';
    screen.Reset();
    screen.OnAddTables([data.Get<QrCode>('QRCODE', '1')]);
    await screen.OnAccept();
    expect([next() === extra, next().ApplyToTable(data.Get<QrCode>('QRCODE', '1'))]).toEqual([false, true]);
});
