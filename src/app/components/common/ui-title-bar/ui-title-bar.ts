import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import { IonIcon } from '../icons';
import { UiHeard } from '../ui-heard/ui-heard';

/** The head of a panel or dialog: its title, what the host places beside it, and the cross that closes it. */
@Component({
    selector: 'ui-title-bar',
    imports: [IonIcon, UiHeard],
    template: `
        <ng-content select="[start]" />
        <!-- A panel that goes on to another table or product is heard again; the counts of a list are not. -->
        @for (panel of [close && title]; track panel) {
            @if (title) {
                <h2 uiHeard class="zb-title" [attr.data-id]="name || null">{{ title }}</h2>
            } @else {
                <span class="zb-title"></span>
            }
        }
        <ng-content />
        @if (close) {
            <button
                type="button"
                class="zb-button square"
                [attr.data-id]="close"
                [attr.aria-label]="tr('@close')"
                (click)="onClose.emit()"
            >
                <ion-icon class="zb-icon" name="close-outline" aria-hidden="true" />
            </button>
        }
    `,
    styles: `
        h2 {
            margin: 0;
        }
        h2::first-letter {
            text-transform: uppercase;
        }
    `,
    host: { class: 'zb-title-bar', '[attr.title]': 'null' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTitleBar extends languageSupport {
    @Input({ required: true }) title = '';
    /** The `data-id` of the title, for those who look it up. */
    @Input() name = '';
    /** The `data-id` of the cross; without it the panel closes in another way. */
    @Input() close = '';

    @Output() readonly onClose = new EventEmitter<void>();
}
