/*
 * Draws one card for two uses: with an offer it shows name, picture and price, without one it is
 * the button for creating an offer. A click emits whatever the input holds, so the parent tells
 * the two apart by null. The card is redrawn by two signals, that of the offer itself and that of
 * the products of its place.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { GenericUtils } from '../../../../modules/common/generic-utils';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Offer } from '../../../../modules/model/offer';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';

/** The card of an offer; without one it is the card that creates one. */
@Component({
    selector: 'ui-offer-thumbnail',
    imports: [IonIcon, UiAmount, UiImage],
    template: `
        @if (offer) {
            <button type="button" class="zb-product" [attr.data-id]="id" (click)="OnSelect()">
                <span class="name" data-id="offerthumb-name"
                    ><span>{{ offer.name }}</span></span
                >
                <span class="picture">
                    <ui-image data-id="offerthumb-image" [src]="offer.avatar" spare="assets/image/offer.png" />
                    @if (!offer.IsComplete) {
                        <span class="price none" data-id="offerthumb-incomplete">
                            {{ tr('@place_offer_incomplete') }}
                        </span>
                    } @else if (offer.Price) {
                        <span class="price" data-id="offerthumb-price">
                            {{ tr('@place_price_starting_from') }}: <ui-amount [amount]="offer.price" />
                        </span>
                    }
                </span>
            </button>
        } @else {
            <button type="button" class="zb-product tool" data-id="offer-create-button" (click)="OnSelect()">
                <span class="picture">
                    <ion-icon class="zb-icon" data-id="offerthumb-image" name="add-circle-outline" aria-hidden="true" />
                </span>
                <span class="name" data-id="offerthumb-name"
                    ><span>{{ tr('@place_offer_create') }}</span></span
                >
            </button>
        }
    `,
    styles: ':host { display: grid; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiOfferThumbnail extends languageSupport {
    /**
     * Null selects the create card in the template.
     */
    @Input() offer: Offer | null = null;

    /**
     * Emits the offer that was clicked, or null when a new one is wanted.
     */
    @Output() readonly onSelect = new EventEmitter<Offer | null>();

    constructor() {
        super();
        // Offers change in place, so the input keeps the same reference and OnPush alone would
        // leave an old name or price on the card.
        this.FollowHeld(
            () => this.offer,
            offer => offer.OnRefresh,
        );
        // Whether an offer is complete hangs on its products, so a change to one of them has to
        // reach the card even when the offer itself reports nothing. On the create card there is
        // no offer, and the function gives undefined.
        this.FollowHeld(
            () => this.offer?.place,
            place => place.OnTargetRefresh('PRODUCT'),
        );
    }

    /**
     * Built from the name, so it changes when the offer is renamed. It may be read only in the
     * branch that has an offer; on the create card it would throw.
     */
    protected get id(): string {
        return `offer_${GenericUtils.Normalize(this.offer!.name)}_thumb`;
    }

    OnSelect(): void {
        this.onSelect.emit(this.offer);
    }
}
