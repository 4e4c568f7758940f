/*
 * Offers two buttons that only report a tap: no path is kept here, so the host has to bind onHome
 * and onBack to its own moves. The buttons show nothing but icons, which are hidden from screen
 * readers, and get their spoken names from translated labels. The host element makes no box of its
 * own, so both buttons take part directly in the layout around them.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { IonIcon } from '../../../common/icons';

/** Out of a group of products: to the top of the menu, or one level up. */
@Component({
    selector: 'ui-way-back',
    imports: [IonIcon],
    template: `
        <button
            type="button"
            class="zb-button square"
            [attr.data-id]="name + '-home-button'"
            [attr.aria-label]="tr('@place_viewproducts_tab')"
            (click)="onHome.emit()"
        >
            <ion-icon class="zb-icon" aria-hidden="true" [name]="icon" />
        </button>
        <button
            type="button"
            class="zb-button square"
            [attr.data-id]="name + '-back-button'"
            [attr.aria-label]="tr('@back')"
            (click)="onBack.emit()"
        >
            <ion-icon class="zb-icon" name="arrow-back-outline" aria-hidden="true" />
        </button>
    `,
    styles: `
        :host {
            display: contents;
        }
        /* It stands in a bar, whose colours it takes. */
        button {
            background: none;
            color: inherit;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiWayBack extends languageSupport {
    /** How the `data-id` of each button begins. */
    @Input({ required: true }) name = '';
    /**
     * Only the button to the top takes this icon; the arrow of the other is fixed.
     */
    @Input() icon = 'wine-outline';

    @Output() readonly onHome = new EventEmitter<void>();
    @Output() readonly onBack = new EventEmitter<void>();
}
