/*
 * Shows the offers of a place as a grid of thumbnails, or one notice button when the list is
 * empty. The list itself, the owner check and OnCreate are inherited through TimedTab; this class
 * supplies the 'OFFER' key, the source list and a blank offer. A tap on a thumbnail leaves the
 * component as a panel request on onPanel.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { Offer } from '../../../../../modules/model/offer';
import { IonIcon } from '../../../../common/staff-icons';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import { UiOfferThumbnail } from '../../../../model/offer/ui-thumb/ui-offer-thumb';
import { TimedTab } from '../../../../model/timed/timed-tab';

/** What the venue offers for a price of its own. */
@Component({
    selector: 'ui-tab-offers',
    imports: [IonIcon, UiOfferThumbnail, UiPanelBar],
    template: `
        <ui-panel-bar [title]="tr('@place_offers_title', [Offers.length])">
            <ion-icon class="zb-icon sign" name="pricetags-outline" aria-hidden="true" />
        </ui-panel-bar>
        @if (Offers.length) {
            <div class="zb-scroll zb-grid">
                @for (offer of Offers; track offer) {
                    <ui-offer-thumbnail data-id="taboffers-offer-thumb" [offer]="offer" (onSelect)="OnSelect(offer)" />
                }
                @if (IsOwner) {
                    <ui-offer-thumbnail data-id="taboffers-offer-thumb" (onSelect)="OnCreate()" />
                }
            </div>
        } @else {
            <button
                type="button"
                class="zb-notice"
                data-id="taboffers-empty-warning"
                data-state="calling"
                (click)="OnCreate()"
            >
                <ion-icon class="zb-icon" name="pricetags-outline" aria-hidden="true" />
                <b>{{ tr('@place_offers_empty_title') }}</b>
                <span>{{ tr('@place_offers_create_message') }}</span>
            </button>
        }
    `,
    styleUrl: '../card-tab.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabOffer extends TimedTab<Offer> {
    constructor() {
        super('OFFER');
    }

    /**
     * The title count, the choice between grid and notice, and the loop all read this inherited
     * list, so they agree with one another. The place's own offers are handed over separately,
     * through _all.
     */
    get Offers(): readonly Offer[] {
        return this.list;
    }

    protected get _all(): readonly Offer[] {
        return this.place.offers;
    }

    protected _New(): Offer {
        return new Offer(null, this._data);
    }

    /**
     * The request names the second panel and leaves out main, unlike openTicket, which sets both.
     * The offer travels in args as the object itself.
     */
    OnSelect(offer: Offer): void {
        this.onPanel.emit({ scnd: 'offer', args: { offer } });
    }
}
