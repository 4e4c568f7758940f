/*
 * Shows a cropper over the given picture and emits the chosen part as a JPEG data URL on saving.
 * The cropper reports each selection, the latest one is kept, and nothing is cut before OnSave.
 * The component also watches its box until that has a width.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    Output,
    ViewChild,
    afterNextRender,
    signal,
} from '@angular/core';
import { ImageCroppedEvent, ImageCropperComponent } from 'ngx-image-cropper';
import { languageSupport } from '../../../modules/common/language-support';
import { CropBounds, cropPicture } from './crop-picture';

/** Lets a person choose the part of a picture to keep, and makes a small JPEG of it. */
@Component({
    selector: 'ui-crop-image',
    imports: [ImageCropperComponent],
    templateUrl: './ui-crop.html',
    styleUrl: './ui-crop.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCrop extends languageSupport {
    @Input() image: HTMLImageElement | null = null;
    @Input() height = 0;
    @Input() width = 0;

    @Output() readonly onCrop = new EventEmitter<string>();

    @ViewChild('box', { static: true }) private readonly _box!: ElementRef<HTMLElement>;
    /**
     * Turns true once and stays so.
     */
    protected readonly _measured = signal(false);
    private _bounds: CropBounds | null = null;
    private _observer?: ResizeObserver;

    constructor() {
        super();
        afterNextRender(() => {
            // A dialog on its way onto the screen has no width yet.
            this._observer = new ResizeObserver(([{ contentRect }]) => {
                // An observer reports once as soon as it starts, possibly with width 0; it goes on
                // watching until there is a real width, then stops.
                if (!contentRect.width) return;
                this._observer?.disconnect();
                this._measured.set(true);
            });
            this._observer.observe(this._box.nativeElement);
        });
    }

    /**
     * Both sides must be given; with one of them 0 the shape counts as free.
     */
    get fixed(): boolean {
        return !!this.width && !!this.height;
    }

    override OnDestroy(): void {
        this._observer?.disconnect();
        super.OnDestroy();
    }

    OnCropped({ imagePosition: { x1, y1, x2, y2 } }: ImageCroppedEvent): void {
        // Turns two corners into a corner and a size: x1 = 10 and x2 = 110 give left 10 and width
        // 100.
        this.OnCrop({ left: x1, top: y1, width: x2 - x1, height: y2 - y1 });
    }

    OnCrop(bounds: CropBounds): void {
        this._bounds = bounds;
    }

    OnSave(): void {
        // Without a picture or a selection nothing is emitted. Only the height is passed on; the
        // width follows from the selection's proportions.
        if (this.image && this._bounds) this.onCrop.emit(cropPicture(this.image, this._bounds, this.height));
    }
}
