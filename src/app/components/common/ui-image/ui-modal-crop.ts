/*
 * Shows a crop control under a title bar in a dialog that ends with a string. What the control
 * emits goes straight to the inherited Close, while the title bar's close button calls the
 * inherited Cancel. The picture and both sizes pass through to the control unchanged.
 */
import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import { DialogScreen } from '../../../modules/common/dialog-screen';
import { viewService } from '../../../modules/view-service';
import { UiCrop } from '../ui-crop/ui-crop';
import { UiTitleBar } from '../ui-title-bar/ui-title-bar';

/** Asks which part of a picked picture to keep. */
@Component({
    selector: 'modal-crop-image',
    imports: [UiCrop, UiTitleBar],
    template: `
        <ui-title-bar close="image-close-button" [title]="tr('@title_crop_image')" (onClose)="Cancel()" />
        <div class="body" [class.bare]="!_view.Scrollbar">
            <ui-crop-image
                data-id="image-crop-control"
                [image]="image"
                [height]="height"
                [width]="width"
                (onCrop)="Close($event)"
            />
        </div>
    `,
    styles: `
        .body {
            overflow: hidden auto;
            padding: 0 var(--zb-space-4) var(--zb-space-4);
        }
        .bare {
            scrollbar-width: none;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiModalCrop extends DialogScreen<string> {
    @Input() image: HTMLImageElement | null = null;
    @Input() height = 0;
    @Input() width = 0;

    /**
     * Read by the template: without Scrollbar the body hides its bar, yet it can still be
     * scrolled.
     */
    protected readonly _view = inject(viewService);
}
