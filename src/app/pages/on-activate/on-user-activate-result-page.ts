import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';

/** Says how the activation of an account ended; opened from its e-mail. */
@Component({
    selector: 'on-user-activate-result-page',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './on-user-activate-result-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnUserActivateResultPage extends languageSupport {}
