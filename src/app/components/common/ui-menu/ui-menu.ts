import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    SimpleChanges,
    inject,
} from '@angular/core';
import type { Subscription } from 'rxjs';
import { languageSupport } from '../../../modules/common/language-support';

/** An entry is seen to be pressed before its menu closes. */
const PRESSED_MS = 100;

/** What the button at the end of a title bar opens: rows of the class `zb-row`, below that bar. */
@Component({
    selector: 'ui-menu',
    template: `
        @if (open) {
            <div class="around" [attr.data-id]="area" (click)="onClose.emit()"></div>
            <div class="zb-menu" [attr.aria-label]="title" role="group" (click)="OnChosen()">
                <h3 class="zb-section">{{ title }}</h3>
                <ng-content />
            </div>
        }
    `,
    styleUrl: './ui-menu.css',
    host: { '(keydown.escape)': 'onClose.emit()', '(focusout)': 'OnLeave($event)' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiMenu extends languageSupport implements OnChanges {
    @Input({ required: true }) open = false;
    @Input({ required: true }) title = '';
    /** The `data-id` of what lies around the menu, and closes it. */
    @Input() area: string | null = null;

    @Output() readonly onClose = new EventEmitter<void>();

    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    /** Where the keyboard was before. */
    private _before: Element | null = null;
    private _closing: Subscription | null = null;

    ngOnChanges({ open }: SimpleChanges): void {
        if (!open) return;
        // Whoever opens the menu again at once wants to see it.
        this._closing?.unsubscribe();
        if (!this.open) return this._giveBack();
        this._before = document.activeElement;
        this.Later(0, () => this._element.querySelector<HTMLElement>('.zb-row')?.focus());
    }

    /** A dialog that the entry opens gives the keyboard back to where it is now, and the entry will be gone. */
    protected OnChosen(): void {
        this._giveBack();
        this._closing = this.Later(PRESSED_MS, () => this.onClose.emit());
    }

    /** What lies under the open menu can't be seen. */
    protected OnLeave({ relatedTarget }: FocusEvent): void {
        if (this._before && relatedTarget && !this._element.contains(relatedTarget as Node)) this.onClose.emit();
    }

    private _giveBack(): void {
        const { _before } = this;
        this._before = null;
        if (_before instanceof HTMLElement && this._element.contains(document.activeElement)) {
            _before.focus({ preventScroll: true });
        }
    }
}
