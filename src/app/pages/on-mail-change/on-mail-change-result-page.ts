import { ChangeDetectionStrategy, Component } from '@angular/core';
import { UiAccountResult } from '../../components/login/ui-account-result/ui-account-result';

/** Says how the change of an e-mail address ended; opened from its e-mail. */
@Component({
    selector: 'on-mailchange-page',
    imports: [UiAccountResult],
    templateUrl: './on-mail-change-result-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnMailChangeResultPage {}
