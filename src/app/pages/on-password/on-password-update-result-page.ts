import { ChangeDetectionStrategy, Component } from '@angular/core';
import { UiAccountResult } from '../../components/login/ui-account-result/ui-account-result';

/** Says how the change of a password ended; opened from its e-mail. */
@Component({
    selector: 'on-password-page',
    imports: [UiAccountResult],
    templateUrl: './on-password-update-result-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnPasswordUpdateResultPage {}
