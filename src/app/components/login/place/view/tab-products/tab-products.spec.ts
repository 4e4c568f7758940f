/*
 * Drives the products tab as a whole, with records in a test data layer and a fake alert and file
 * service. Each test opens the screen through one helper, changes records with the returned sell
 * function, waits with settle and then compares the names on show, the calls made or the records
 * committed. Two tests also use ProductSorting directly, to see which numbers go out. Rows sold
 * later need a higher time step than the first ones, which all start at 0.
 */
import { By } from '@angular/platform-browser';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../../testing/screen';
import { alertService } from '../../../../../modules/common/alert-service';
import { catalogueFile } from '../../../../../modules/jobs/catalogue-file';
import type { Place } from '../../../../../modules/model/place';
import type { Product } from '../../../../../modules/model/product';
import { TestSurroundings } from '../../../../../modules/model/testing/test-surroundings';
import type { User } from '../../../../../modules/model/user';
import { ProductSorting } from './product-sorting';
import { TabProducts } from './tab-products';

interface Sold {
    readonly id: string;
    readonly name: string;
    readonly parent?: string;
    readonly sort?: number;
    readonly isgroup?: boolean;
    readonly status?: string;
}

async function open(user: string, ...products: Sold[]) {
    // The owner says no unless a test changes the answer, so an import that goes ahead unasked can
    // be told from one that was allowed.
    const Ask = vi.fn(async () => false);
    const Import = vi.fn();
    const data = new TestSurroundings();
    // User 1 has place 1 and so opens the tab as its owner; user 2 has no place and plays the
    // waiter.
    data.Apply({ table: 'USER', objid: '1', places: ['1'] }, { table: 'USER', objid: '2' });
    const ids = products.map(({ id }) => id);
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', user: '1', products: ids });
    const sell = ({ id, name, parent, sort = 0, isgroup = false, status = 'AC' }: Sold, updated = 0) => {
        const kind = { isgroup: isgroup ? '1' : '0', generic: '0', type: 'BAR' };
        // The step is a single digit and becomes the seconds: sell(row, 1) gives 12:00:01, after
        // the 12:00:00 of the first rows. Only 0 to 9 make a proper time.
        const time = `2027-01-01 12:00:0${updated}`;
        // Each row carries all of these fields, so whatever a caller leaves out returns to its
        // default. A later change therefore spreads the first record, as in { ...bread, parent:
        // '10' }; without the parent it would stand at the top again.
        const row = { place: '1', name, parent: parent ?? null, sort: String(sort), status, price: '2.00', ...kind };
        data.Apply({ table: 'PRODUCT', objid: id, ...row, updated: time });
    };
    for (const product of products) sell(product);
    const inputs = { place: data.Get<Place>('PLACE', '1'), user: data.Get<User>('USER', user), active: true };
    const providers = [
        { provide: alertService, useValue: { Ask } },
        { provide: catalogueFile, useValue: { Import } },
    ];
    const opened = await openScreen(TabProducts, { data, inputs, providers });
    return {
        ...opened,
        Ask,
        Import,
        sell,
        shown: () => opened.screen.Visible.map(({ name }) => name),
        get: (id: string) => data.Get<Product>('PRODUCT', id),
    };
}

const drinks = { id: '10', name: 'Drinks', isgroup: true, sort: 2 };

it('shows what others have moved, and loses nothing with its group', async () => {
    const bread = { id: '12', name: 'Bread', sort: 1 };
    const { screen, shown, sell, get, settle } = await open(
        '1',
        drinks,
        { id: '11', name: 'Beer', parent: '10' },
        bread,
    );
    expect(shown()).toEqual(['Bread', 'Drinks']);
    screen.OnSelect(get('10'));
    expect(shown()).toEqual(['Beer']);
    sell({ ...bread, parent: '10' }, 1);
    await settle();
    expect(shown()).toEqual(['Beer', 'Bread']);
    // The group goes while the screen stands in it. The screen must fall back to the top, and both
    // products must turn up there although their parent is no longer among the groups.
    sell({ ...drinks, status: 'DE' }, 2);
    await settle();
    expect([screen.Parent, shown()]).toEqual([null, ['Beer', 'Bread']]);
});

it('offers the shared catalogue to an owner who has no products yet', async () => {
    const { screen, data, tap, part } = await open('1');
    const DoLoad = vi.fn();
    // With IsLoaded false the screen has to call DoLoad, and the one call is counted. The button
    // disappears afterwards because a tab that shows everything no longer counts as empty.
    Object.assign(data, { catalog: { IsLoaded: false, DoLoad } });
    await tap('tabproducts-catalog-button');
    expect([screen.ShowAll, DoLoad.mock.calls.length]).toEqual([true, 1]);
    expect(part('tabproducts-catalog-button')).toBeNull();
});

it('offers a waiter nothing that only the owner may do', async () => {
    const { part, tap } = await open('2', drinks, { id: '11', name: 'Beer' });
    await tap('tabproducts-options-button');
    for (const id of ['sorting-check', 'showall-check', 'product-create']) expect(part(`tabproducts-${id}`)).toBeNull();
    expect(part('tabproducts-searchbar')).not.toBeNull();
});

it('asks before a file is added to the products that are there already', async () => {
    const beer = { id: '11', name: 'Beer' };
    const { screen, sell, settle, Ask, Import } = await open('1', beer);
    // A plain object keeps its files when the screen empties its value, so the same one can be
    // handed over three times.
    const file = { files: [new File(['x'], 'catalog.zip')], value: '' } as unknown as HTMLInputElement;
    await screen.OnImportProducts(file);
    expect([Ask.mock.calls.length, Import.mock.calls.length]).toEqual([1, 0]);
    Ask.mockResolvedValue(true);
    await screen.OnImportProducts(file);
    expect([Ask.mock.calls.length, Import.mock.calls.length]).toEqual([2, 1]);
    // With the only product gone there is nothing to add to: the import count rises to 2 while the
    // question count stays at 2.
    sell({ ...beer, status: 'DE' }, 1);
    await settle();
    await screen.OnImportProducts(file);
    expect([Ask.mock.calls.length, Import.mock.calls.length]).toEqual([2, 2]);
});

it('says when a search finds nothing, and finds what was saved meanwhile', async () => {
    const { screen, part, settle, sell, shown } = await open('1', { id: '11', name: 'Beer' });
    screen.OnProductSearch('wine');
    await settle();
    expect(part('tabproducts-noproducts-warning')).not.toBeNull();
    // The search text stays as it is; the refresh after the save has to run the search again for
    // the renamed product to appear.
    sell({ id: '11', name: 'Wine' }, 1);
    await settle();
    expect([shown(), part('tabproducts-noproducts-warning')]).toEqual([['Wine'], null]);
});

it('what others save while it is sorted keeps the place that it was given, and stands there once', async () => {
    const [a, b, c] = ['A', 'B', 'C'].map((name, at) => ({ id: String(11 + at), name, sort: at + 1 }));
    const { screen, shown, sell, settle, data } = await open('1', a, b, c);
    // The place lists product 14 before that row exists, so that the copy sold below belongs to
    // the venue as soon as it arrives.
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', user: '1', products: ['11', '12', '13', '14'] });
    screen.Sorting = true;
    await settle();
    const moves = (screen as unknown as { moves: ProductSorting }).moves;
    // Taking A from place 0 to place 2 gives B 1, C 2 and A 3.
    moves.Move(screen.Visible, 0, 2);
    sell({ ...a, status: 'DE' }, 1);
    // The new record has the same name and a higher number, but comes with the old sort of 1. It
    // must take over the 3 that was given to record 11, and record 11 must not be sent.
    sell({ ...a, id: '14' }, 1);
    await settle();
    expect(shown()).toEqual(['B', 'C', 'A']);
    await moves.Commit();
    const sent = data.committed.map(({ relation, entrynfo }) => `${relation.objid} ${entrynfo['sort']}`);
    expect(sent.sort()).toEqual(['12 1', '13 2', '14 3']);
});

it('numbers what was moved from 1 on, and sends it again after a refusal', async () => {
    const { data, screen, get } = await open(
        '1',
        { id: '11', name: 'A', sort: 1 },
        { id: '12', name: 'B', sort: 2 },
        { id: '13', name: 'C', sort: 3 },
        { ...drinks, sort: 4 },
        { id: '14', name: 'Beer', parent: '10', sort: 1 },
    );
    const sorting = new ProductSorting(data as never);
    sorting.Move(screen.Visible, 0, 2);
    const [a, group] = [get('11'), get('10')];
    // A leaves the top, where B, C and Drinks become 1, 2 and 3, and joins Beer, which keeps its
    // 1, as number 2. Beer hasn't changed and so is missing from what is sent.
    sorting.MoveInto(group, a, screen.levels.Of(null), screen.levels.Of(group));
    // The first try is turned down, so the moved products must still be remembered for the second
    // one; each is expected in the result just once.
    data.refuses = true;
    await sorting.Commit();
    data.refuses = false;
    await sorting.Commit();
    const sent = data.committed.map(({ entrynfo }) => `${entrynfo['name']} ${entrynfo['sort']}`);
    expect([sent.sort(), a.parent]).toEqual([['A 2', 'B 1', 'C 2', 'Drinks 3'], group]);
});

it('shows what it finds also from within another group', async () => {
    const bread = { id: '12', name: 'Bread' };
    const { screen, shown, get } = await open('1', drinks, { id: '11', name: 'Beer', parent: '10' }, bread);
    screen.OnSelect(get('10'));
    screen.OnProductSearch('bread');
    expect([screen.Parent, shown()]).toEqual([null, ['Bread']]);
});

it('puts what is held over a group last in it, and leaves it there while the finger stays down', async () => {
    const { screen, fixture, element, shown, settle } = await open(
        '1',
        { ...drinks, sort: 1 },
        { id: '11', name: 'Beer', parent: '10', sort: 1 },
        { id: '12', name: 'Wines', parent: '10', sort: 2, isgroup: true },
        { id: '13', name: 'Water', sort: 2 },
    );
    screen.Sorting = true;
    await settle();
    const drag = (event: string, value: object) => {
        // The cells are looked up for each event, because the grid shows other cards once the
        // product has gone into the group.
        const cells = fixture.debugElement.queryAll(By.css('.cell'));
        const cell = cells.find(({ nativeElement }) => nativeElement.textContent.includes('Water'))!;
        cell.triggerEventHandler(event, value);
    };
    const at = { x: 1, y: 1 };
    const hold = (place: number) => {
        // The answer doesn't depend on the coordinates: the test alone decides which card is under
        // the finger.
        document.elementFromPoint = () => element.querySelector(`[data-place="${place}"]`);
        drag('cdkDragMoved', { pointerPosition: at });
    };
    vi.useFakeTimers();
    try {
        drag('cdkDragStarted', {});
        hold(0);
        // Slightly longer than the 1,500 ms after which a held card goes into the group.
        await vi.advanceTimersByTimeAsync(1_600);
        await settle();
        expect(shown()).toEqual(['Beer', 'Wines', 'Water']);
        // Place 1 is now Wines, itself a group. Holding on for as long again must not take Water
        // into it, and letting go must not move it either.
        hold(1);
        await vi.advanceTimersByTimeAsync(1_600);
        drag('cdkDragEnded', { source: { reset: () => undefined }, dropPoint: at });
        await settle();
    } finally {
        // Real timers come back even if a step above fails, so that later tests don't wait on a
        // stopped clock.
        vi.useRealTimers();
    }
    expect(shown()).toEqual(['Beer', 'Wines', 'Water']);
});
