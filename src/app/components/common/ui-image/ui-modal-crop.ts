import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { addIcons } from 'ionicons';
import { closeOutline } from 'ionicons/icons';
import { languageSupport } from '../../../modules/common/language-support';
import { viewService } from '../../../modules/view-service';
import { UiCrop } from '../ui-crop/ui-crop';

/** Asks which part of a picked picture to keep. */
@Component({
    selector: 'modal-crop-image',
    imports: [IonIcon, UiCrop],
    template: `
        <div class="zb-title-bar">
            <span class="zb-title">{{ tr('@title_crop_image') }}</span>
            <button
                type="button"
                class="zb-button square"
                data-id="image-close-button"
                [attr.aria-label]="tr('@cancel')"
                (click)="CloseModal()"
            >
                <ion-icon name="close-outline" aria-hidden="true" />
            </button>
        </div>
        <div class="body" [class.bare]="!_view.Scrollbar">
            <ui-crop-image
                data-id="image-crop-control"
                [image]="image"
                [height]="height"
                [width]="width"
                (onCrop)="OnCrop($event)"
            />
        </div>
    `,
    styles: `
        .zb-button {
            font-size: 26px;
        }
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
export class UiModalCrop extends languageSupport {
    @Input() image: HTMLImageElement | null = null;
    @Input() height = 0;
    @Input() width = 0;

    /** The toolkit's element around this dialog; the toolkit writes it. */
    modal?: HTMLIonModalElement;

    protected readonly _view = inject(viewService);

    constructor() {
        super();
        addIcons({ closeOutline });
    }

    OnCrop(data: string): void {
        void this.modal?.dismiss(data);
    }

    CloseModal(): void {
        void this.modal?.dismiss(null);
    }
}
