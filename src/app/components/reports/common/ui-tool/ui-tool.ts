import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonIcon } from '../../../common/icons';

/** A button with an icon before its text. Without a text it is square, and needs an `aria-label`. */
@Component({
    selector: 'button[tool]',
    imports: [IonIcon],
    template: '<ion-icon class="zb-icon" aria-hidden="true" [name]="tool()" /><ng-content />',
    host: { type: 'button', class: 'zb-button' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTool {
    /** The icon's name. */
    readonly tool = input.required<string>();
}
