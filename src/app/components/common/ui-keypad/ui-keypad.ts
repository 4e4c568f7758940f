import { ChangeDetectionStrategy, Component, ElementRef, EventEmitter, Input, Output, inject } from '@angular/core';
import { IonIcon } from '../icons';
import { UiKey } from './ui-key';

/** The digits for a field, as `OnKeyPress` of the field takes them. What the host puts into it stands beside the zero. */
@Component({
    selector: 'ui-keypad',
    imports: [IonIcon, UiKey],
    template: `
        @for (key of keys; track key) {
            <button type="button" class="zb-key" [attr.data-id]="name + key" (uiKey)="onKey.emit(key)">
                {{ key }}
            </button>
        }
        <ng-content />
        <button
            type="button"
            class="zb-key back"
            aria-label="⌫"
            [attr.data-id]="name + 'B'"
            (uiKey)="onKey.emit('Backspace')"
        >
            <ion-icon class="zb-icon" name="backspace-outline" aria-hidden="true" />
        </button>
    `,
    styles: `
        .back:nth-child(11) {
            grid-column: span 2;
        }
    `,
    host: {
        class: 'zb-keypad',
        '(document:keydown)': 'OnTyped($event)',
        // With the focus on a tapped key, Enter would type that digit once more.
        '(mousedown)': '$event.preventDefault()',
    },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiKeypad {
    /** How the `data-id` of each key begins. */
    @Input({ required: true }) name = '';

    @Output() readonly onKey = new EventEmitter<string>();
    @Output() readonly onEnter = new EventEmitter<void>();

    protected readonly keys = [...'7894561230'];
    private readonly _host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    /** A till has a keyboard, and nobody clicks into the field first. */
    protected OnTyped(event: KeyboardEvent): void {
        const target = event.target as Element;
        const dialog = this._host.closest('ion-modal');
        if (event.repeat || event.ctrlKey || event.metaKey || (dialog && !dialog.contains(target))) return;
        if (event.key === 'Enter' && !target.matches('button')) this.onEnter.emit();
        if (target.matches('input')) return;
        if (event.key === 'Backspace' || this.keys.includes(event.key)) this.onKey.emit(event.key);
    }
}
