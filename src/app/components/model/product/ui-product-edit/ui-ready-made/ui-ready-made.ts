/*
 * Lists the ready-made choices of a product in order and lets the host open, add and rearrange
 * them. A tap emits the choice itself, the last button emits null, and an inactive choice can't be
 * tapped, while an unavailable or incomplete one is only faded. A row moves either by dragging or
 * by its handle, and both ways end in the same method, which reorders, renumbers and then reports
 * the change. Nothing is saved here: the host gets the events and decides.
 */
import { CdkDrag, CdkDragDrop, CdkDropList, moveItemInArray } from '@angular/cdk/drag-drop';
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../../../modules/common/language-support';
import { inOrder } from '../../../../../modules/model/catalogue/in-order';
import type { Product } from '../../../../../modules/model/product';
import { renumber } from '../../../../../modules/model/catalogue/product-draft';
import type { ProductSelect } from '../../../../../modules/model/product-select';
import { DragHandle } from '../../../../common/drag-handle';
import { IonIcon } from '../../../../common/staff-icons';
import { UiAmount } from '../../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../../common/ui-image/ui-image';

/** The ready-made choices of a product, each ordered with one tap. */
@Component({
    selector: 'ui-ready-made',
    imports: [CdkDrag, CdkDropList, DragHandle, IonIcon, UiAmount, UiImage],
    template: `
        <h3 class="zb-section">{{ tr('@place_product_preselects_title') }}</h3>
        <div cdkDropList cdkDropListLockAxis="y" (cdkDropListDropped)="OnOneClickDrop($event)">
            @for (select of selects; track select; let at = $index) {
                <div class="row" cdkDrag data-id="productedit-direct-view">
                    <drag-handle [name]="select.name ?? ''" (onMove)="move(at, at + $event)" />
                    <button
                        type="button"
                        class="zb-entry"
                        data-id="productedit-set-direct"
                        [attr.data-state]="select.IsActive ? null : 'danger'"
                        [class.faded]="!select.IsAvailable || !select.IsCompleted"
                        [disabled]="!select.IsActive"
                        (click)="onSelect.emit(select)"
                    >
                        <span class="photo"><ui-image [src]="select.avatar" spare="assets/image/product.png" /></span>
                        <span class="what">
                            <b>{{ select.name }}</b>
                            <small>{{ select.description || tr('@place_product_select_no_description') }}</small>
                        </span>
                        <ui-amount [amount]="priceOf(select)" />
                    </button>
                </div>
            }
        </div>
        <button
            type="button"
            class="zb-add"
            data-id="productedit-add-direct"
            [disabled]="disabled"
            (click)="onSelect.emit(null)"
        >
            <ion-icon class="zb-icon" name="add-circle-outline" aria-hidden="true" />
            <span>
                {{ tr('@place_product_add_quick_selection_title') }}
                <small>{{ tr('@place_product_add_quick_selection_description') }}</small>
            </span>
        </button>
    `,
    styles: `
        .row {
            display: flex;
            align-items: center;
            background: var(--zb-surface);
        }
        .zb-entry {
            flex: 1;
        }
        .faded,
        :disabled {
            opacity: 0.5;
        }
        .zb-add small {
            display: block;
            color: var(--zb-text-2);
            font-size: var(--zb-size-note);
            font-weight: var(--zb-weight-text);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiReadyMade extends languageSupport {
    /** The working copy. */
    @Input({ required: true }) product!: Product;
    /**
     * Blocks only the button for a new choice; existing rows can still be opened and moved.
     */
    @Input() disabled = false;

    /** A choice to edit, or null for a new one. */
    @Output() readonly onSelect = new EventEmitter<ProductSelect | null>();
    /**
     * Emitted after a choice has really changed its place. It carries no value, as the host has
     * the product already.
     */
    @Output() readonly onChange = new EventEmitter<void>();

    /**
     * The product is handed over as a function because inputs are not set yet while the
     * constructor runs. With OnPush, a change inside the same product object would not redraw the
     * list by itself, so its OnRefresh is followed.
     */
    constructor() {
        super();
        this.FollowHeld(
            () => this.product,
            product => product.OnRefresh,
        );
    }

    /**
     * The row indexes of the template and those given to move count in this order, not in that of
     * product.selects.
     */
    protected get selects(): ProductSelect[] {
        return inOrder(this.product.selects);
    }

    /**
     * The price is held as text, while the amount component takes a number.
     */
    protected priceOf({ Price }: ProductSelect): number {
        return Number(Price.Str);
    }

    /**
     * A row that is dropped where it was picked up arrives with two equal indexes, which move
     * ignores.
     */
    OnOneClickDrop({ previousIndex, currentIndex }: CdkDragDrop<unknown>): void {
        this.move(previousIndex, currentIndex);
    }

    /**
     * The handle sends an offset, so the target can lie outside the list: the first of three rows
     * moved by -1 asks for -1, the last moved by 1 asks for 3. Both return early; moveItemInArray
     * would clamp them and onChange would report a move that never happened. The list is read
     * once, since renumber has to get the very array that was rearranged: A, B, C with move(0, 2)
     * is numbered as B, C, A.
     */
    protected move(from: number, to: number): void {
        const list = this.selects;
        if (from === to || to < 0 || to >= list.length) return;
        moveItemInArray(list, from, to);
        renumber(list);
        this.onChange.emit();
    }
}
