import { expect, it } from 'vitest';
import { openScreen } from '../../../../../../testing/screen';
import { draftOf } from '../../../../../modules/model/catalogue/product-draft';
import { openBar } from '../../../../../modules/model/testing/test-bar';
import { UiCategoryEdit } from './ui-category-edit';

/** A category with three options, one of which is switched off. */
async function open() {
    const bar = openBar();
    const product = draftOf(bar.sell(9, 1, 2, 3));
    const [category] = product.categories;
    category.name = 'Sides';
    category.options[2].active = false;
    const opened = await openScreen(UiCategoryEdit, { data: bar.data, inputs: { category, product } });
    return { ...opened, category, product, form: opened.screen.CategoryForm };
}

it.each([
    ['0', '2', []],
    ['2', '2', []],
    ['3', '3', ['fxmin', 'fxmax']],
    ['2x', '2', ['fxmin']],
    ['2', '1', ['fxmax']],
    ['0', '0', ['fxmax']],
])('of two options an order can take %s to %s but for %j', async (fxmin, fxmax, wrong) => {
    const { form, screen, category } = await open();
    form.patchValue({ type: 'FIXED', fxmin, fxmax });
    screen.OnCategoryChanged();
    const faults = Object.entries(form.controls).filter(([, control]) => control.invalid);
    expect(faults.map(([name]) => name)).toEqual(wrong);
    if (wrong.length) return;
    await screen.OnCategoryAccept();
    expect([category.fxmin, category.fxmax]).toEqual([Number(fxmin), Number(fxmax)]);
});

it('forgets its conditions when it shall always be asked', async () => {
    const { screen, category, form } = await open();
    const [option] = category.options;
    category.AddCondition(option);
    screen.Reset();
    expect(form.value.cond).toBe(true);
    form.patchValue({ cond: false });
    await screen.OnCategoryAccept();
    expect(category.depends).toEqual([]);
});
