/*
 * Draws one invoice client as a button row with its name, its tax number, its address when there
 * is one, and a badge when the parent asks for it. The button has no click handler and the
 * component has no output: a tap bubbles up to the host element, where the parent can listen. The
 * template reads the record directly, so the row depends on the constructor's subscription to
 * follow later changes.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Business } from '../../../../modules/model/business';
import { IonIcon } from '../../../common/staff-icons';

/** A client to whom the venue writes invoices. A tap belongs to the host. */
@Component({
    selector: 'ui-business-thumbnail',
    imports: [IonIcon],
    template: `
        <button type="button" class="zb-row">
            <ion-icon class="zb-icon" name="storefront-outline" aria-hidden="true" />
            <span data-id="clientthumb-brief-info">
                <b>{{ business.name }}</b>
                <small>
                    {{ tr('@place_client_taxid') }}: <b>{{ business.taxid }}</b>
                </small>
                @if (business.address) {
                    <small>{{ business.address }}</small>
                }
                @if (isaccount) {
                    <small class="account" data-id="clientthumb-account-icon">
                        <ion-icon class="zb-icon" name="ribbon-outline" aria-hidden="true" />
                        {{ tr('@place_client_is_account') }}
                    </small>
                }
            </span>
        </button>
    `,
    styles: `
        :host {
            display: block;
        }
        .zb-row {
            padding-block: var(--zb-space-2);
            cursor: pointer;
        }
        small {
            display: block;
        }
        .account {
            display: flex;
            align-items: center;
            gap: 4px;
            color: var(--zb-blue-ink);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiBusinessThumbnail extends languageSupport {
    @Input({ required: true }) business!: Business;
    /**
     * Isn't derived from the record, so a parent that leaves it out gets no badge.
     */
    @Input() isaccount = false;

    constructor() {
        super();
        // The inputs aren't set yet while the constructor runs, so the record is passed as a
        // function. With OnPush, a change inside the same Business object wouldn't redraw the row
        // by itself.
        this.FollowHeld(
            () => this.business,
            business => business.OnRefresh,
        );
    }
}
