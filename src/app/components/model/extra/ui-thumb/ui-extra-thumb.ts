/*
 * Shows a supplement on a button with its name, picture and price, or a create button when there
 * is no supplement. Both buttons lead to OnSelect, which emits the current input, so one output
 * serves both and the parent tells them apart by whether it receives a record or null.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Extra } from '../../../../modules/model/extra';
import { IonIcon } from '../../../common/staff-icons';
import { UiImage } from '../../../common/ui-image/ui-image';

/** The card of a table supplement; without one it is the card that adds one. */
@Component({
    selector: 'ui-extra-thumbnail',
    imports: [IonIcon, UiImage],
    template: `
        @if (extra) {
            <button
                type="button"
                class="zb-product"
                [attr.data-id]="'extra_' + extra.name + '_thumb'"
                (click)="OnSelect()"
            >
                <span class="name" data-id="extrathumb-name-info"
                    ><span>{{ extra.name }}</span></span
                >
                <span class="picture">
                    <ui-image data-id="extrathumb-image-photo" [src]="extra.avatar" spare="assets/image/extra.png" />
                    @if (extra.Price; as price) {
                        <span class="price" data-id="extrathumb-price-info">
                            <span class="zb-amount"
                                >{{ price.Int }}<small>,{{ price.Dec }}{{ unit }}</small></span
                            >
                        </span>
                    }
                </span>
            </button>
        } @else {
            <button type="button" class="zb-product tool" data-id="extra-create-button" (click)="OnSelect()">
                <span class="picture"><ion-icon class="zb-icon" name="add-circle-outline" aria-hidden="true" /></span>
                <span class="name"
                    ><span>{{ tr('@place_extra_create') }}</span></span
                >
            </button>
        }
    `,
    styles: ':host { display: grid; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiExtraThumbnail extends languageSupport {
    @Input() extra: Extra | null = null;

    @Output() readonly onSelect = new EventEmitter<Extra | null>();

    constructor() {
        super();
        // Passed as functions because the input still has its default of null while the
        // constructor runs, and a parent may put another supplement in the same card later.
        this.FollowHeld(
            () => this.extra,
            extra => extra.OnRefresh,
        );
    }

    /**
     * Relies on being read only in the template branch that has both a supplement and a price.
     * With Int 10 and Dec 50 the card reads 10,50% for ITEMPCNT, while the other types end in the
     * currency text.
     */
    protected get unit(): string {
        return this.extra!.type === 'ITEMPCNT' ? '%' : this.tr('@currency');
    }

    OnSelect(): void {
        this.onSelect.emit(this.extra);
    }
}
