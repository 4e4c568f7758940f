import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { alertService } from '../../../../modules/common/alert-service';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { Product } from '../../../../modules/model/product';
import type { User } from '../../../../modules/model/user';
import type { PanelRequest } from '../../../../modules/view-service';
import { UiProductEdit } from './ui-product-edit';

/** A burger for 9.00, with cheese for 1.00 and bacon for 2.00 more. */
async function open(user = '1') {
    const { data, place, sell, send } = openBar();
    const burger = sell(9, 1, 2);
    burger.name = 'Burger';
    burger.type = 'KIT';
    burger.categories[0].name = 'Extras';
    for (const [at, option] of burger.categories[0].options.entries()) option.name = ['Cheese', 'Bacon'][at];
    await send(burger);
    data.committed.length = 0;
    data.Apply({ table: 'USER', objid: '1', places: ['1'] }, { table: 'USER', objid: '2' });
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', user: '1' });
    const inputs = { place, user: data.Get<User>('USER', user), product: burger };
    Object.assign(data.Clock, { ClockEnable: () => undefined });
    const opened = await openScreen(UiProductEdit, { data, inputs });
    const asked: PanelRequest[] = [];
    opened.screen.onPanel.subscribe(request => asked.push(request));
    const sold = () => place.products.filter(({ IsValid }) => IsValid);
    return { ...opened, place, burger, asked, sold, form: opened.screen.ProductForm.controls };
}

it('changes a price in three steps, and shows what was saved', async () => {
    const { tap, form, sold, asked, settle, screen } = await open();
    expect(screen.EditMode).toBe(false);
    await tap('productedit-edit-button');
    form.price.setValue('9.5');
    screen.OnPriceChange();
    screen.MarkChanged();
    await settle();
    await tap('productedit-submit-button');
    await vi.waitFor(() => expect(asked).toHaveLength(1));
    expect([form.price.value, sold().map(({ price }) => price)]).toEqual(['9.50', [9.5]]);
    expect(asked).toEqual([{ scnd: 'product', args: { product: sold()[0] } }]);
});

it('lets a waiter say what has run out, and change nothing else', async () => {
    const { part, tap, burger, screen } = await open('2');
    for (const id of ['productedit-edit-button', 'productedit-submit-button']) expect(part(id)).toBeNull();
    await tap('productedit-available-info');
    await tap('productedit-category-option-disable');
    expect([burger.status, burger.categories[0].options[0].status, screen.EditMode]).toEqual(['UN', 'UN', false]);
});

it('edits the product as it stands, with what has run out since it was opened', async () => {
    const { tap, screen } = await open();
    await tap('productedit-category-option-disable');
    await tap('productedit-edit-button');
    expect(screen.editable.categories[0].options.map(({ status }) => status)).toEqual(['UN', 'AC']);
});

it('goes one step back at a time, and asks before changes of a part are lost', async () => {
    const { tap, screen, part, asked } = await open();
    const { Ask } = TestBed.inject(alertService);
    await tap('productedit-edit-button');
    await tap('productedit-set-category');
    const category = part('productcategory-name-text')!.querySelector('input')!;
    category.value = 'More';
    category.dispatchEvent(new Event('input'));
    vi.mocked(Ask).mockResolvedValueOnce(false);
    expect([await screen.MayClose(), screen.category?.name]).toEqual([false, 'Extras']);
    await tap('productedit-close-button');
    expect([screen.category, screen.EditMode, vi.mocked(Ask).mock.calls.length]).toEqual([null, true, 2]);
    await tap('productedit-close-button');
    expect([screen.EditMode, asked]).toEqual([false, []]);
    await tap('productedit-close-button');
    expect(asked[0]).toMatchObject({ scnd: null });
});

it('shows a category as soon as it has been added', async () => {
    const { tap, part, element, burger } = await open();
    await tap('productedit-edit-button');
    await tap('productedit-add-category');
    const name = part('productcategory-name-text')!.querySelector('input')!;
    name.value = 'Bread';
    name.dispatchEvent(new Event('input'));
    await tap('productcategory-single-radio');
    await tap('productcategory-submit-button');
    const shown = [...element.querySelectorAll('[data-id=productedit-category-name]')];
    expect(shown.map(title => title.textContent!.trim())).toEqual(['Extras', 'Bread']);
    expect(burger.categories).toHaveLength(1);
});

it('goes on in the name of an option that was just added', async () => {
    const { tap, element, settle } = await open();
    document.body.append(element);
    await tap('productedit-edit-button');
    await tap('productedit-category-add-option');
    await settle();
    const names = element.querySelectorAll('[data-id=productedit-category-option-name] input');
    expect(names).toHaveLength(3);
    await vi.waitFor(() => expect(document.activeElement).toBe(names[2]));
});

it('keeps a picture that was chosen, and makes one of the name until there is', async () => {
    const { screen, form } = await open();
    screen.OnEnableEdition();
    form.name.setValue('');
    screen.OnNameChange();
    expect(form.photo.value).toContain('product.png');
    form.name.setValue('Cheeseburger');
    screen.OnNameChange();
    expect(form.photo.value).toContain('Cheeseburger');
    form.photo.setValue('data:image/png;base64,AAAA');
    form.name.setValue('Burger');
    screen.OnNameChange();
    expect(form.photo.value).toBe('data:image/png;base64,AAAA');
});

it('takes no name of blanks alone, which nobody could read on a button or a slip', async () => {
    const { form } = await open();
    const isTaken = (name: string) => (form.name.setValue(name), form.name.valid);
    expect(['', '   ', ' Agua '].map(isTaken)).toEqual([false, false, true]);
});

it('wants a price unless that is made each day, and enough options for what is asked', async () => {
    const { screen, form } = await open();
    screen.OnEnableEdition();
    form.price.setValue(null);
    expect(form.price.parent!.valid).toBe(false);
    form.market.setValue(true);
    screen.OnMarketPriceChanged();
    expect([form.price.parent!.valid, form.weight.value]).toEqual([true, true]);
    const [extras] = screen.editable.categories;
    Object.assign(extras, { type: 'FIXED', fxmin: 2, fxmax: 2 });
    extras.options[0].active = false;
    form.name.updateValueAndValidity();
    expect(form.price.parent!.valid).toBe(false);
});

it('duplicates a product with its options, under another name and without a price', async () => {
    const { tap, asked, sold } = await open();
    await tap('productedit-edit-button');
    await tap('productedit-duplicate-button');
    const { product } = asked[0].args!;
    expect([product!.name, product!.price, product!.categories[0].options.length]).toEqual([
        'Copia de Burger',
        null,
        2,
    ]);
    expect([sold(), product!.ToInsert]).toEqual([[], true]);
});

it('keeps what was typed when a save is refused, whatever happens to the old record', async () => {
    const { tap, form, screen, settle, data, burger, sold, asked } = await open();
    await tap('productedit-edit-button');
    form.price.setValue('9.50');
    screen.MarkChanged();
    data.refuses = true;
    await screen.OnAccept();
    burger.DoRefresh('PRODUCT', true);
    await settle();
    expect([form.price.value, screen.EditMode, screen.IsChanged, asked]).toEqual(['9.50', true, true, []]);
    data.refuses = false;
    await screen.OnAccept();
    expect([sold().map(({ price }) => price), asked.length]).toEqual([[9.5], 1]);
});

it('leaves a group the name that somebody else gives it while its description is edited', async () => {
    const { data, set, settle, form, screen } = await open();
    const group = { table: 'PRODUCT', objid: '90', place: '1', status: 'AC', isgroup: '1', generic: '0' } as const;
    data.Apply({ ...group, name: 'Drinks', updated: '2027-01-01 12:00:01' });
    const product = data.Get<Product>('PRODUCT', '90');
    await set({ product });
    form.description.setValue('Cold');
    screen.MarkChanged();
    data.Apply({ ...group, name: 'Cold drinks', updated: '2027-01-01 12:00:02' });
    await settle();
    expect([form.name.value, form.description.value, screen.IsChanged]).toEqual(['Cold drinks', 'Cold', true]);
    await screen.OnAccept();
    expect([product.name, product.description]).toEqual(['Cold drinks', 'Cold']);
});

it('leads through a new product by the Enter key, and blames nobody for an empty form', async () => {
    const { fixture, settle, element, part, place, sold, data } = await open();
    const product = Object.assign(new Product(null, data), { place, status: 'AC' });
    fixture.componentRef.setInput('product', product);
    await settle();
    const field = (name: string) => part(`productedit-${name}-text`)!.querySelector('input')!;
    const enter = async (text: string) => {
        const target = document.activeElement as HTMLInputElement;
        if (text) target.value = text;
        target.dispatchEvent(new Event('input'));
        target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
        await settle();
    };
    await vi.waitFor(() => expect(document.activeElement).toBe(field('name')));
    expect(element.querySelector('.wrong')).toBeNull();
    await enter('Toast');
    await vi.waitFor(() => expect(document.activeElement).toBe(field('price')));
    await enter('0350');
    expect(document.activeElement).toBe(part('productedit-bar-radio'));
    part('productedit-bar-radio')!.click();
    await enter('');
    await vi.waitFor(() => expect(sold().map(({ name }) => name)).toContain('Toast'));
});
