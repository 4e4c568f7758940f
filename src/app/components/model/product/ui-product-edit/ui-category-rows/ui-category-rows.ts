import { CdkDrag, CdkDragDrop, CdkDropList, moveItemInArray } from '@angular/cdk/drag-drop';
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { GenericUtils } from '../../../../../modules/common/generic-utils';
import { languageSupport } from '../../../../../modules/common/language-support';
import { dataService } from '../../../../../modules/data-service';
import { inOrder } from '../../../../../modules/model/catalogue/in-order';
import type { Product } from '../../../../../modules/model/product';
import type { ProductCategory } from '../../../../../modules/model/product-category';
import { renumber } from '../../../../../modules/model/catalogue/product-draft';
import { ProductOption } from '../../../../../modules/model/product-option';
import { IonIcon } from '../../../../common/staff-icons';
import { UiOptionRow } from '../ui-option-row/ui-option-row';

/** The options of a product that is being edited, category by category. */
@Component({
    selector: 'ui-category-rows',
    imports: [CdkDrag, CdkDropList, IonIcon, UiOptionRow],
    templateUrl: './ui-category-rows.html',
    styleUrl: './ui-category-rows.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCategoryRows extends languageSupport {
    /** The working copy. */
    @Input({ required: true }) product!: Product;

    /** A category to edit, or null for a new one. */
    @Output() readonly onSelect = new EventEmitter<ProductCategory | null>();
    @Output() readonly onChange = new EventEmitter<void>();

    private readonly _data = inject(dataService);
    protected readonly normalize = GenericUtils.Normalize;
    protected added: ProductOption | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.product,
            product => product.OnRefresh,
        );
    }

    protected get categories(): readonly ProductCategory[] {
        return inOrder(this.product.categories);
    }

    protected optionsOf(category: ProductCategory): ProductOption[] {
        return inOrder(category.options);
    }

    OnCategoryUp(category: ProductCategory): void {
        this._moveCategory(category, -1);
    }

    OnCategoryDown(category: ProductCategory): void {
        this._moveCategory(category, 1);
    }

    OnAddOption(category: ProductCategory): void {
        const option = (this.added = new ProductOption(null, this._data));
        const sort = category.options.length;
        category.AddOption(
            Object.assign(option, { product: this.product, category, status: 'AC', active: true, sort }),
        );
        this.onChange.emit();
    }

    OnOptionDrop({ previousIndex, currentIndex }: CdkDragDrop<unknown>, category: ProductCategory): void {
        this._moveOption(category, previousIndex, currentIndex);
    }

    protected OnOptionMove(category: ProductCategory, at: number, places: number): void {
        this._moveOption(category, at, at + places);
    }

    private _moveOption(category: ProductCategory, from: number, to: number): void {
        this._move(this.optionsOf(category), from, to);
    }

    private _moveCategory(category: ProductCategory, places: number): void {
        const list = inOrder(this.product.categories);
        const at = list.indexOf(category);
        this._move(list, at, at + places);
    }

    private _move(list: { sort: number }[], from: number, to: number): void {
        if (from === to || to < 0 || to >= list.length) return;
        moveItemInArray(list, from, to);
        renumber(list);
        this.onChange.emit();
    }
}
