/*
 * Lists the extras of a place as tiles, or a notice with a create button when there are none.
 * TimedTab supplies the list, the place and the creating; this class adds the parts specific to
 * extras. A chosen extra leaves as a panel request, and closing the bar goes back to the order
 * tab.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { Extra } from '../../../../../modules/model/extra';
import { IonIcon } from '../../../../common/staff-icons';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import { UiExtraThumbnail } from '../../../../model/extra/ui-thumb/ui-extra-thumb';
import { TimedTab } from '../../../../model/timed/timed-tab';

/** What is charged on top at some tables. */
@Component({
    selector: 'ui-tab-extras',
    imports: [IonIcon, UiExtraThumbnail, UiPanelBar],
    template: `
        <ui-panel-bar
            close="tabextra-close-button"
            [title]="tr('@place_extra_title', [Extras.length])"
            (onClose)="OnClose()"
        />
        @if (Extras.length) {
            <div class="zb-scroll zb-grid">
                @for (extra of Extras; track extra) {
                    <ui-extra-thumbnail data-id="tabextra-extra-thumb" [extra]="extra" (onSelect)="OnSelect(extra)" />
                }
                @if (IsOwner) {
                    <ui-extra-thumbnail data-id="tabextra-extra-thumb" (onSelect)="OnCreate()" />
                }
            </div>
        } @else {
            <button
                type="button"
                class="zb-notice"
                data-id="tabextra-create-button"
                data-state="calling"
                (click)="OnCreate()"
            >
                <ion-icon class="zb-icon" name="create-outline" aria-hidden="true" />
                <b>{{ tr('@place_extra_empty_title') }}</b>
                <span>{{ tr('@place_extra_empty_message') }}</span>
            </button>
        }
    `,
    styleUrl: '../card-tab.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabExtra extends TimedTab<Extra> {
    constructor() {
        super('EXTRA');
    }

    /**
     * The title's count, the tiles and the choice of the empty notice all read this one inherited
     * list, so they agree with each other. With three extras the title gets 3 and three tiles
     * appear, plus one without an extra for the owner, which creates a new one.
     */
    get Extras(): readonly Extra[] {
        return this.list;
    }

    /**
     * The place's own collection, as opposed to `list`, which is what the template shows.
     */
    protected get _all(): readonly Extra[] {
        return this.place.extras;
    }

    protected _New(): Extra {
        return new Extra(null, this._data);
    }

    /**
     * Opens nothing itself: the request names the "extra" panel and carries the chosen object for
     * whoever listens to onPanel.
     */
    OnSelect(extra: Extra): void {
        this.onPanel.emit({ scnd: 'extra', args: { extra } });
    }

    /**
     * Uses the full tab name, the same one PlaceViewScreen opens when it starts without a ticket.
     */
    OnClose(): void {
        this.view.Tab = 'placeorder';
    }
}
