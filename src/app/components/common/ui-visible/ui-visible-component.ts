import { ChangeDetectionStrategy, Component, EventEmitter, Output } from '@angular/core';
import { UiVisibleDirective } from './ui-visible-directive';

/** Placed beside a costly panel, it tells when the panel is needed. */
@Component({
    selector: 'ui-visible-trigger',
    imports: [UiVisibleDirective],
    template: `<div appDetectVisibility (OnVisible)="OnVisible.emit(true)"></div>`,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiVisibleComponent {
    @Output() readonly OnVisible = new EventEmitter<true>();
}
