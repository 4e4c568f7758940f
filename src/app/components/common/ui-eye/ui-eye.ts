import { ChangeDetectionStrategy, Component, Input, booleanAttribute } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import { IonIcon } from '../icons';

/** The eye at the end of a password field; a click on it reaches the page. */
@Component({
    selector: 'ui-eye',
    imports: [IonIcon],
    template: `
        <button
            type="button"
            class="zb-button square plain"
            data-id="show-password-button"
            [attr.aria-label]="tr('@login_show_password')"
            [attr.aria-pressed]="open"
        >
            <ion-icon class="zb-icon" aria-hidden="true" [name]="open ? 'eye-off-outline' : 'eye-outline'" />
        </button>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiEye extends languageSupport {
    /** The password can be read. */
    @Input({ transform: booleanAttribute }) open = false;
}
