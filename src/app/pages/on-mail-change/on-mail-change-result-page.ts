import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiAccountResult } from '../../components/login/ui-account-result/ui-account-result';

/** Says how the change of an e-mail address ended; opened from its e-mail. */
@Component({
    selector: 'on-mailchange-page',
    imports: [IonContent, UiAccountResult],
    templateUrl: './on-mail-change-result-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnMailChangeResultPage {}
