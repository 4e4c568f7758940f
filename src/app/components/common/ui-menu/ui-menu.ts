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
import { languageSupport } from '../../../modules/common/language-support';

/** An entry is seen to be pressed before its menu closes. */
const PRESSED_MS = 100;

/** What the button at the end of a title bar opens: rows of the class `zb-row`, below that bar. */
@Component({
    selector: 'ui-menu',
    template: `
        @if (open) {
            <div class="around" [attr.data-id]="area" (click)="onClose.emit()"></div>
            <div class="zb-menu" [attr.aria-label]="title" role="group" (click)="Later(pressed, close)">
                <h3 class="zb-section">{{ title }}</h3>
                <ng-content />
            </div>
        }
    `,
    styleUrl: './ui-menu.css',
    host: { '(keydown.escape)': 'onClose.emit()' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiMenu extends languageSupport implements OnChanges {
    @Input({ required: true }) open = false;
    @Input({ required: true }) title = '';
    /** The `data-id` of what lies around the menu, and closes it. */
    @Input() area: string | null = null;

    @Output() readonly onClose = new EventEmitter<void>();

    protected readonly pressed = PRESSED_MS;
    protected readonly close = () => this.onClose.emit();
    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    ngOnChanges({ open }: SimpleChanges): void {
        if (open && this.open) this.Later(0, () => this._element.querySelector<HTMLElement>('.zb-row')?.focus());
    }
}
