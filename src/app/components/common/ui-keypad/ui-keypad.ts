import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { IonIcon } from '../icons';

/** The digits for a field, as `OnKeyPress` of the field takes them. What the host puts into it stands beside the zero. */
@Component({
    selector: 'ui-keypad',
    imports: [IonIcon],
    template: `
        @for (key of keys; track key) {
            <button type="button" class="zb-key" [attr.data-id]="name + key" (click)="onKey.emit(key)">
                {{ key }}
            </button>
        }
        <ng-content />
        <button
            type="button"
            class="zb-key back"
            aria-label="⌫"
            [attr.data-id]="name + 'B'"
            (click)="onKey.emit('Backspace')"
        >
            <ion-icon class="zb-icon" name="backspace-outline" aria-hidden="true" />
        </button>
    `,
    styles: `
        .back:nth-child(11) {
            grid-column: span 2;
        }
    `,
    host: { class: 'zb-keypad' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiKeypad {
    /** How the `data-id` of each key begins. */
    @Input({ required: true }) name = '';

    @Output() readonly onKey = new EventEmitter<string>();

    protected readonly keys = [...'7894561230'];
}
