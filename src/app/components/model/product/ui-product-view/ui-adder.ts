/*
 * Shows the button that adds, between one for less and one for more. The component keeps no amount
 * of its own: a step emits the wanted number, and the host has to pass it back in before the text
 * changes. Adding emits no number either, so the host makes as many units as it last set.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { announceService } from '../../../../modules/common/announce-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { kilograms } from '../../../../modules/model/values/kilograms';
import { IonIcon } from '../../../common/icons';

/**
 * Only the button for one more stops here; a larger amount set by the host is not cut.
 */
const MOST = 99;

/** How many units come onto the order, and the button that puts them there. */
@Component({
    selector: 'ui-adder',
    imports: [IonIcon],
    template: `
        <button
            type="button"
            class="zb-button square"
            [attr.data-id]="name + '-delone-button'"
            [attr.aria-label]="tr('@ticket_one_less')"
            [disabled]="disabled || amount <= 1"
            (click)="Change(amount - 1)"
        >
            <ion-icon class="zb-icon" name="remove-outline" aria-hidden="true" />
        </button>
        <button
            type="button"
            class="zb-button add"
            [class.main]="main"
            [attr.data-id]="name + '-add-button'"
            [disabled]="disabled"
            (click)="onAdd.emit()"
        >
            {{ TextOf(amount) }}
        </button>
        <button
            type="button"
            class="zb-button square"
            [attr.data-id]="name + '-addone-button'"
            [attr.aria-label]="tr('@ticket_one_more')"
            [disabled]="disabled || amount >= most"
            (click)="Change(amount + 1)"
        >
            <ion-icon class="zb-icon" name="add-outline" aria-hidden="true" />
        </button>
    `,
    styles: `
        :host {
            display: flex;
            flex: 1;
            gap: var(--zb-space-2);
        }
        .zb-button {
            min-height: var(--zb-touch-main);
        }
        .square {
            width: var(--zb-touch-main);
        }
        .add {
            flex: 1;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAdder extends languageSupport {
    /** How the `data-id` of each button begins. */
    @Input({ required: true }) name = '';
    /**
     * The button for one less is disabled from 1 downwards, so steps never lead to zero.
     */
    @Input({ required: true }) amount = 1;
    /** The weight that is added, where the product is weighed. */
    @Input() grams: number | null = null;
    @Input() disabled = false;
    @Input() main = true;

    /**
     * Named after its input, so that a host can bind both at once with [(amount)].
     */
    @Output() readonly amountChange = new EventEmitter<number>();
    @Output() readonly onAdd = new EventEmitter<void>();

    private readonly _announcer = inject(announceService);
    protected readonly most = MOST;

    /**
     * Does not check the range itself: the disabled buttons of the template keep it.
     */
    protected Change(amount: number): void {
        this.amountChange.emit(amount);
        // The text is made from the new number, because the input still holds the old one at this
        // point.
        this._announcer.Say(this.TextOf(amount));
    }

    /**
     * Three units of 250 grams are shown as the kilograms of 750 grams in total, while without a
     * weight the text gets the plain 3. Only null means that nothing is weighed; 0 grams still
     * takes the way of the weight.
     */
    protected TextOf(amount: number): string {
        const { grams } = this;
        if (grams === null) return this.tr('@ticket_product_add_accept', [amount, '']);
        return this.tr('@ticket_product_add_accept', [kilograms(amount * grams), this.tr('@kilograms')]);
    }
}
