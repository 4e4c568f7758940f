/*
 * Builds a small catalogue with nested, hidden, empty and orphaned groups, and checks it twice:
 * first the structure that menuSection returns for the bar, then the text that the printed page
 * shows for single products.
 */
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { PlaceMenu } from './ui-place-menu';
import { MenuGroup, menuSection } from './printed-menu';

it('prints each section by its groups, without what is hidden or empty', async () => {
    const { data, place } = openBar();
    const item = (objid: string, name: string, fields: object) =>
        data.Apply({ table: 'PRODUCT', objid, place: '1', status: 'AC', isgroup: '0', type: 'BAR', name, ...fields });
    const group = (objid: string, name: string, fields: object = {}) => item(objid, name, { isgroup: '1', ...fields });
    group('1', 'Drinks', { sort: '2' });
    group('2', 'Beers', { parent: '1' });
    group('3', 'Secret');
    group('4', 'Loose', { parent: '3' });
    group('5', 'Empty');
    item('11', 'Lager', { parent: '2', price: '2.50', sort: '2' });
    item('12', 'Stout', { parent: '2', price: '0', sort: '1', status: 'UN' });
    item('13', 'Hidden', { parent: '3', price: '9' });
    item('14', 'Cider', { parent: '4', price: '3' });
    item('15', 'Ham', { price: '40', type: 'KIT' });
    const products = ['1', '2', '3', '4', '5', '11', '12', '13', '14', '15'];
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', products });
    place.products.find(({ objid }) => objid === '3')!.HidePdf = true;
    place.products.find(({ objid }) => objid === '15')!.IsWeighted = true;

    // Turns a group into nested lists: its own name, or null at the top, then its products, then
    // its inner groups in the same form.
    const names = ({ group, products, groups }: MenuGroup): unknown[] => [
        group?.name ?? null,
        ...products.map(({ name }) => name),
        ...groups.map(names),
    ];
    // Stout (sort 1) stands before Lager (sort 2). Hidden disappears along with its group Secret,
    // while Loose, from the same group, moves to the end. Ham is missing because it belongs to the
    // kitchen.
    expect(menuSection(place, 'BAR').map(names)).toEqual([
        [null, ['Drinks', ['Beers', 'Stout', 'Lager']]],
        ['Loose', 'Cider'],
    ]);

    const { element } = await openScreen(PlaceMenu, { data, inputs: { place } });
    const text = (objid: string) => element.querySelector(`#__product_${objid}`)!.textContent!.replace(/\s+/g, '');
    // Stout has a price of 0 and is printed without an amount; Ham is sold by weight and gets its
    // price per kilo.
    expect([text('11'), text('12'), text('15')]).toEqual(['Lager2,50€', 'Stout', 'Ham40,00€/kg']);
});
