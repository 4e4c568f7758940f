/*
 * Runs a real export and reads the result back, to check the order of choices and the places of
 * groups. The helper exported catches the archive at the mocked offerFile, unpacks catalog.json
 * and parses it, so the tests compare what was really written. The services behind the export are
 * stubs from open.
 */
import { Injector } from '@angular/core';
import { strFromU8, unzipSync } from 'fflate';
import { expect, it, vi } from 'vitest';
import { alertService } from '../common/alert-service';
import { languageService } from '../common/language-service';
import { toastService } from '../common/toast-service';
import type { Place } from '../model/place';
import { ProductSelect } from '../model/product-select';
import { openBar } from '../model/testing/test-bar';
import { CatalogueGroup, catalogueFile } from './catalogue-file';
import { offerFile } from '../data/files';
import { ServiceRequests } from '../data/service-requests';

vi.mock('../data/files');

it('exports ready-made choices in the order that their owner gave them', async () => {
    const { data, place, sell } = openBar();
    const burger = sell(9, 1);
    burger.name = 'Burger';
    for (const [at, name] of ['Second', 'First'].entries()) {
        // Second gets sort 1 and First 0, against the order in which they are added, so only
        // sorting can put First ahead.
        const select = Object.assign(new ProductSelect(null, data), { product: burger, name, sort: 1 - at });
        select.AddSelection(burger.categories[0].options[0]);
        burger.AddSelect(select);
    }
    const [{ products }] = await exported(place, [{ group: null, products: [burger] }]);
    const names = products[0].directs.map(({ name }) => name);
    // A Direct of the product, if there is one, is written after these two.
    expect(names.slice(0, 2)).toEqual(['First', 'Second']);
});

it('says where groups stand among the products beside them', async () => {
    const { place, sell } = openBar();
    const [bread, wine, first, last] = [1, 2, 3, 4].map(price => sell(price));
    first.isgroup = last.isgroup = true;
    const groups = await exported(place, [
        { group: null, products: [first, bread, wine, last] },
        { group: first, products: [] },
        { group: last, products: [] },
    ]);
    // The top has no group, first has 0 products before it and the mark is left out at 0, while
    // bread and wine stand before last.
    expect(groups.map(({ before }) => before)).toEqual([undefined, undefined, 2]);
});

async function exported(place: Place, groups: readonly CatalogueGroup[]) {
    // The mock is shared by the tests, and calls[0] has to be the call made here.
    vi.mocked(offerFile).mockClear();
    await open().get(catalogueFile).Export(place, groups);
    const [archive] = vi.mocked(offerFile).mock.calls[0];
    const file = unzipSync(new Uint8Array(await archive.arrayBuffer()))['catalog.json'];
    return JSON.parse(strFromU8(file)) as { products: { directs: { name: string }[] }[]; before?: number }[];
}

function open(): Injector {
    const toast = { ShowWait: vi.fn(), HideWait: vi.fn(), ShowAlert: vi.fn() };
    return Injector.create({
        providers: [
            { provide: catalogueFile, deps: [] },
            { provide: toastService, useValue: toast },
            { provide: alertService, useValue: { Tell: vi.fn() } },
            { provide: languageService, useValue: { tr: (key: string) => key } },
            { provide: ServiceRequests, useValue: {} },
        ],
    });
}
