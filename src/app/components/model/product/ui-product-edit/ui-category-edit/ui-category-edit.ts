import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import {
    AbstractControl,
    FormControl,
    FormGroup,
    ReactiveFormsModule,
    ValidationErrors,
    Validators,
} from '@angular/forms';
import { inOrder } from '../../../../../modules/model/catalogue/in-order';
import type { Product } from '../../../../../modules/model/product';
import type { ProductCategory } from '../../../../../modules/model/product-category';
import { renumber } from '../../../../../modules/model/catalogue/product-draft';
import type { ProductOption } from '../../../../../modules/model/product-option';
import { hasName } from '../../../../common/has-name';
import { EditForm } from '../../../../common/edit-form';
import { IonIcon } from '../../../../common/staff-icons';
import { UiInput } from '../../../../common/ui-input/ui-input';

type Text = string | null;

const TYPES = ['SINGLE', 'MULTIPLE', 'FIXED'] as const;

/** A whole number from nothing up, which an empty text says too; not a number for any other text. */
const countOf = (text: Text | undefined) => (/^\d*$/.test(text?.trim() ?? '') ? Number(text) : NaN);

/** One choice that comes with a product: how many of its options an order takes, and when it is asked at all. */
@Component({
    selector: 'ui-category-edit',
    imports: [IonIcon, ReactiveFormsModule, UiInput],
    templateUrl: './ui-category-edit.html',
    styleUrl: './ui-category-edit.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCategoryEdit extends EditForm {
    @Input({ required: true }) category!: ProductCategory;
    /** The working copy. */
    @Input({ required: true }) product!: Product;

    /** The view is done; true when the product has changed. */
    @Output() readonly onClose = new EventEmitter<boolean>();

    readonly CategoryForm = new FormGroup({
        name: new FormControl<Text>(null, [hasName, control => this.ValidateCategoryName(control)]),
        type: new FormControl<ProductCategory['type']>(null, Validators.required),
        fxmin: new FormControl<Text>(null, () => this._checkLimit('fxmin')),
        fxmax: new FormControl<Text>(null, () => this._checkLimit('fxmax')),
        cond: new FormControl(false, { nonNullable: true }),
    });
    protected readonly _form = this.CategoryForm;
    protected readonly types = TYPES;
    protected readonly inOrder = inOrder;
    /** The options of which one has to be chosen before the category is asked. */
    private readonly _depends = new Set<ProductOption>();

    constructor() {
        super();
        this.FollowHeld(
            () => this.category,
            category => category.OnRefresh,
            () => this.Refill(),
        );
    }

    protected _Fill(): void {
        const { name, type, fxmin, fxmax, depends } = this.category;
        this._depends.clear();
        for (const { option } of depends) if (option) this._depends.add(option);
        const limits = { fxmin: fxmin?.toString() ?? null, fxmax: fxmax?.toString() ?? null };
        this.CategoryForm.reset({ name, type, ...limits, cond: depends.length > 0 });
    }

    /** Options that are switched off can't be chosen, so they don't count. */
    protected get count(): number {
        return this.category.options.filter(({ active }) => active).length;
    }

    protected get isNew(): boolean {
        return !this.product.categories.includes(this.category);
    }

    ValidateCategoryName({ value }: AbstractControl<Text>): ValidationErrors | null {
        const others = this.product?.categories.filter(category => category !== this.category) ?? [];
        return others.some(({ name }) => name === value) ? { available: true } : null;
    }

    /** The bounds between which an order chooses are judged together. */
    private _checkLimit(limit: 'fxmin' | 'fxmax'): ValidationErrors | null {
        const controls = this.CategoryForm?.controls;
        if (controls?.type.value !== 'FIXED') return null;
        const [least, most] = [countOf(controls.fxmin.value), countOf(controls.fxmax.value)];
        const isRight =
            limit === 'fxmin'
                ? least <= this.count
                : most >= Math.max(1, least || 0) && most <= Math.max(1, this.count);
        return isRight ? null : { invalid: true };
    }

    OnCategoryChanged(): void {
        const { fxmin, fxmax } = this.CategoryForm.controls;
        if (fxmin.value === null && fxmax.value === null) this.CategoryForm.patchValue({ fxmin: '0', fxmax: '1' });
        fxmin.updateValueAndValidity();
        fxmax.updateValueAndValidity();
        this.Redraw();
    }

    // When it is asked

    protected get others(): readonly ProductCategory[] {
        return inOrder(this.product.categories.filter(category => category !== this.category));
    }

    get AvailableOptions(): boolean {
        return this.others.some(({ options }) => options.some(({ name }) => name));
    }

    protected isDepend(option: ProductOption): boolean {
        return this._depends.has(option);
    }

    OnSelectDependency(option: ProductOption): void {
        if (!this._depends.delete(option)) this._depends.add(option);
        this.MarkChanged();
    }

    // The end

    async OnCategoryAccept(): Promise<void> {
        if (await this.Save()) this.onClose.emit(true);
    }

    protected async _Save(): Promise<boolean> {
        const { category, product } = this;
        const { name, type, fxmin, fxmax, cond } = this.CategoryForm.getRawValue();
        const isFixed = type === 'FIXED';
        Object.assign(category, {
            name,
            type,
            fxmin: isFixed ? Number(fxmin) : null,
            fxmax: isFixed ? Number(fxmax) : null,
        });
        for (const option of product.categories.flatMap(({ options }) => options)) {
            if (cond && this._depends.has(option)) category.AddCondition(option);
            else category.DelCondition(option);
        }
        if (this.isNew) {
            category.sort = product.categories.length;
            product.AddCategory(category);
        }
        return true;
    }

    /** Whoever cancels has said already that the changes can go. */
    OnCategoryCancel(): void {
        this.MarkUnchanged();
        this.onClose.emit(false);
    }

    async OnCategoryRemove(): Promise<void> {
        const [title, message] = ['@place_category_delete_confirm', '@place_category_delete_message'];
        if (!(await this._alert.Ask(this.tr(title), this.tr(message, [this.category.name ?? ''])))) return;
        this.product.DelCategory(this.category);
        renumber(inOrder(this.product.categories));
        this.onClose.emit(true);
    }
}
