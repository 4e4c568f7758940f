import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import { IonIcon } from '../icons';

/** Stands above a list that shows only what was searched for, and leads back to the whole of it. */
@Component({
    selector: 'ui-search-note',
    imports: [IonIcon],
    template: `
        <span>{{ tr('@place_show_search_results', [text]) }}</span>
        <button
            type="button"
            class="zb-button square plain"
            [attr.data-id]="clear || null"
            [attr.aria-label]="tr('@close')"
            (click)="onClear.emit()"
        >
            <ion-icon class="zb-icon" name="close-outline" aria-hidden="true" />
        </button>
    `,
    styles: `
        :host {
            display: flex;
            align-items: center;
            justify-content: space-between;
            margin-bottom: var(--zb-space-2);
            color: var(--zb-text-2);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiSearchNote extends languageSupport {
    /** What was searched for. */
    @Input({ required: true }) text = '';
    /** The `data-id` of the cross, for those who look it up. */
    @Input() clear = '';

    @Output() readonly onClear = new EventEmitter<void>();
}
