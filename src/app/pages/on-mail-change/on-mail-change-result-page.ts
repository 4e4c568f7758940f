import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';

/** Says how the change of an e-mail address ended; opened from its e-mail. */
@Component({
    selector: 'on-mail-change-result-page',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './on-mail-change-result-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnMailChangeResultPage extends languageSupport {}
