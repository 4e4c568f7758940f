import { CdkDrag, CdkDragEnd, CdkDragMove, CdkDropList } from '@angular/cdk/drag-drop';
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    Output,
    inject,
    signal,
} from '@angular/core';
import { Subscription } from 'rxjs';
import { GenericUtils } from '../../../../../../modules/common/generic-utils';
import { languageSupport } from '../../../../../../modules/common/language-support';
import type { Point } from '../../../../../../modules/floor/floor-fit';
import type { Product } from '../../../../../../modules/model/product';
import { DragHandle } from '../../../../../common/drag-handle';
import { UiProductThumbnail } from '../../../../../model/product/ui-product-thumbnail/ui-product-thumbnail';
import type { CatalogueLevels } from '../catalogue-levels';
import type { ProductSorting } from '../product-sorting';
import { nearestPlace } from './nearest-place';

/** A card that is held over a group for so long goes into it; before that it only takes its place. */
const HOLD_MS = 1_500;
/** The card that leads one level up. */
const UP = -1;

/**
 * Puts the cards of a group into another order, or into other groups. The cards stay where they are while one is
 * dragged: a group that moved away could not be aimed at.
 */
@Component({
    selector: 'ui-product-sort',
    imports: [CdkDrag, CdkDropList, DragHandle, UiProductThumbnail],
    templateUrl: './ui-product-sort.html',
    styleUrl: './ui-product-sort.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductSort extends languageSupport {
    @Input({ required: true }) products!: readonly Product[];
    /** The group that is shown; none at the top. */
    @Input() group: Product | null = null;
    @Input({ required: true }) levels!: CatalogueLevels;
    @Input({ required: true }) moves!: ProductSorting;

    /** A product has gone into this group. */
    @Output() readonly onMoved = new EventEmitter<Product | null>();
    @Output() readonly onLevelUp = new EventEmitter<void>();

    protected readonly normalize = GenericUtils.Normalize;
    /** The place over which a card is held. */
    protected readonly over = signal<number | null>(null);
    /** The card that the finger is on; none between two. */
    private _under: number | null = null;
    private _held = Subscription.EMPTY;
    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    /** A card that has gone into a group has its place there, however long it is held on. */
    private _isDragging = false;

    override OnDestroy(): void {
        super.OnDestroy();
        void this.moves.Commit();
    }

    protected OnThumbnailStart(): void {
        this._isDragging = true;
    }

    protected OnThumbnailDrag({ pointerPosition }: CdkDragMove, product: Product): void {
        if (!this._isDragging) return;
        const under = this._cardAt(pointerPosition);
        const at = under ?? this._nearest(pointerPosition);
        if (at === this.over() && under === this._under) return;
        this._held.unsubscribe();
        this.over.set(at);
        this._under = under;
        if (under !== null && this._takesIn(under, product))
            this._held = this.Later(HOLD_MS, () => this._reparent(product, under));
    }

    protected OnThumbnailDrop({ source, dropPoint }: CdkDragEnd, from: number): void {
        this._held.unsubscribe();
        this.over.set(null);
        const to = this._cardAt(dropPoint) ?? this._nearest(dropPoint);
        source.reset();
        if (this._isDragging && to !== UP) this.move(from, to);
        this._isDragging = false;
    }

    protected move(from: number, to: number): void {
        if (from === to || to < 0 || to >= this.products.length) return;
        this.moves.Move(this.products, from, to);
        this.onMoved.emit(this.group);
    }

    /** Which card lies under the finger; the one that is dragged lets it through. */
    private _cardAt({ x, y }: { x: number; y: number }): number | null {
        const cell = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-place]');
        return cell ? Number(cell.dataset['place']) : null;
    }

    private _nearest(point: Point): number {
        // What is dragged leaves a copy in its place, and lies out of sight itself.
        const cells = [...this._element.querySelectorAll('.cell')].map(cell => cell.getBoundingClientRect());
        return nearestPlace(
            cells.filter(({ right }) => right > 0),
            point,
        );
    }

    private _takesIn(at: number, product: Product): boolean {
        if (at === UP) return true;
        const target = this.products[at];
        return target !== product && target.isgroup;
    }

    private _reparent(product: Product, at: number): void {
        this._isDragging = false;
        const group = at === UP ? (this.group?.parent ?? null) : this.products[at];
        this.moves.MoveInto(group, product, this.levels.Of(this.group), this.levels.Of(group));
        this.over.set(null);
        this.onMoved.emit(group);
    }
}
