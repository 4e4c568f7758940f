/*
 * Draws one button that tells whether an item can be ordered and switches that on a tap. The
 * `state` getter works out text, colour, icon and the value a tap would set, and null there draws
 * no button. The template passes `state.next` to `OnAvailable`, which changes the product and
 * commits it. Refreshes of the product are followed, so the button keeps up with changes made
 * elsewhere.
 */
import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import { alertService } from '../../../../../modules/common/alert-service';
import { languageSupport } from '../../../../../modules/common/language-support';
import type { Product } from '../../../../../modules/model/product';
import { IonIcon } from '../../../../common/staff-icons';

/** Whether a product or group can be ordered now; a tap changes it. */
@Component({
    selector: 'ui-product-status',
    imports: [IonIcon],
    template: `
        @if (state; as state) {
            <button
                type="button"
                class="zb-notice"
                [attr.data-id]="kind + (state.text === 'updated' ? 'edit-updated-info' : 'edit-available-info')"
                [attr.data-state]="state.color"
                [disabled]="state.next === null"
                (click)="OnAvailable(state.next!)"
            >
                <ion-icon class="zb-icon" aria-hidden="true" [name]="state.icon" />
                <b>{{ tr('@place_' + state.of + '_' + state.text + '_title') }}</b>
                <span>{{ tr('@place_' + state.of + '_' + state.text + '_message') }}</span>
            </button>
        }
    `,
    styles: `
        button {
            border-radius: 0;
        }
        button:disabled {
            cursor: default;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductStatus extends languageSupport {
    @Input({ required: true }) product!: Product;
    @Input({ required: true }) kind!: string;

    private readonly _alert = inject(alertService);

    constructor() {
        super();
        this.FollowHeld(
            () => this.product,
            product => product.OnRefresh,
        );
    }

    /** What is in an unavailable group can't be had either, whatever its own state. */
    get CanAvailable(): boolean {
        return this.product.IsInOpenGroup;
    }

    protected get state() {
        const { kind, product } = this;
        const { status } = product;
        const gone = { of: kind, text: 'updated', color: 'danger', icon: 'alert-circle-outline', next: null };
        if (status === 'DE') return gone;
        // Icon and the null `next` are taken over from `gone`, so the button stays disabled here
        // too.
        if (!this.CanAvailable) return { ...gone, of: 'parent', text: 'not_available', color: 'calling' };
        // No button while a commit is under way, or for an item that isn't purchased or inserted
        // yet, so no tap can start a change then.
        if (product.InCommit || !product.IsPurchased || product.ToInsert) return null;
        if (status === 'AC') {
            return { of: kind, text: 'is_available', color: 'ready', icon: 'checkmark-circle-outline', next: false };
        }
        return { of: kind, text: 'not_available', color: 'calling', icon: 'close-circle-outline', next: true };
    }

    async OnAvailable(available: boolean): Promise<void> {
        // Held before the question, so the answer applies to the product it was asked about.
        const { product } = this;
        const [title, message] = ['@place_product_unavailable_title', '@place_product_unavailable_message'];
        // Only switching off asks for confirmation; switching on takes effect at once.
        if (!available && !(await this._alert.Ask(this.tr(title), this.tr(message, [product.name ?? ''])))) return;
        product.available = available;
        // The commit isn't awaited: the button is redrawn straight away with the new value.
        void product.DoCommit();
        this.Redraw();
    }
}
