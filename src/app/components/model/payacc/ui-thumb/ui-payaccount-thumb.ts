/*
 * Draws one button that describes an account or, when the input is null, offers to add one, and
 * passes that same value to the host on a click. The debt is not stored: the getter works it out
 * from the account's tickets whenever the card is drawn, and a spinner stands in its place until
 * the load reaches exactly 1. With OnPush, changes inside the records do not redraw the card by
 * themselves, so the constructor follows the load, the account and its place.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { merge } from 'rxjs';
import { languageSupport } from '../../../../modules/common/language-support';
import { owedBy } from '../../../../modules/model/till/account-tickets';
import type { PayAccount } from '../../../../modules/model/pay-account';
import { sumCents } from '../../../../modules/model/values/price-parts';
import { syncService } from '../../../../modules/sync-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';

/** The card of a customer's account, with what it owes; without one it is the card that creates one. */
@Component({
    selector: 'ui-payaccount-thumbnail',
    imports: [IonIcon, UiAmount],
    template: `
        <button type="button" class="zb-row" (click)="OnSelect()">
            @if (account) {
                @if (account.IsBlocked) {
                    <ion-icon class="zb-icon" name="pause-outline" aria-hidden="true" />
                }
                <b data-id="payaccount-thumb-name">
                    {{ account.name || tr('@place_account_no_name') }}
                    <small>
                        {{ tr(account.isbusiness ? '@place_account_business' : '@place_account_personal')
                        }}{{ account.business ? ': ' + account.business : '' }}
                    </small>
                </b>
                @if (sync.LoadPercent.pst === 1) {
                    <ui-amount class="sum" point data-id="payaccount-thumb-debt" [amount]="AmountPending" />
                } @else {
                    <span class="zb-spinner"></span>
                }
            } @else {
                <ion-icon class="zb-icon tool" name="add-circle-outline" aria-hidden="true" />
                <b data-id="payaccount-thumb-name">
                    {{ tr('@place_account_add_new_title') }}
                    <small>{{ tr('@place_account_add_new_message') }}</small>
                </b>
            }
        </button>
    `,
    styles: `
        :host {
            display: block;
            overflow: hidden;
            border-radius: var(--zb-radius-l);
            background: var(--zb-surface);
            box-shadow: var(--zb-shadow-card);
        }
        .zb-row {
            min-height: 68px;
        }
        small {
            display: block;
            color: var(--zb-text-2);
            font-size: var(--zb-size-text);
        }
        .tool {
            color: var(--zb-amber-ink);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPayAccountThumbnail extends languageSupport {
    @Input() account: PayAccount | null = null;

    /**
     * Null comes from the card that adds an account, so the host must tell both cases apart before
     * it uses the value.
     */
    @Output() readonly onSelect = new EventEmitter<PayAccount | null>();

    /** What is owed is known once the venue is loaded. */
    protected readonly sync = inject(syncService);

    constructor() {
        super();
        this.Follow(this.sync.OnRefreshPercent);
        // Inputs are not set yet while the constructor runs, so a function that reads the account
        // later is passed on, not the account itself.
        this.FollowHeld(
            () => this.account,
            account => account.OnRefresh,
        );
        // A ticket charged elsewhere can change the debt without a change to the account record,
        // so the place's tickets and clients are followed as well. The optional chain covers the
        // card without an account.
        this.FollowHeld(
            () => this.account?.place,
            place => merge(place.OnTargetRefresh('TICKET'), place.OnTargetRefresh('CLIENT')),
        );
    }

    /**
     * The assertion holds because the template reads this inside its branch for an existing
     * account. Tickets of 0.70 and 0.10 are shown as 0.80€.
     */
    protected get AmountPending(): number {
        return sumCents(owedBy(this.account!), ({ price }) => price);
    }

    OnSelect(): void {
        this.onSelect.emit(this.account);
    }
}
