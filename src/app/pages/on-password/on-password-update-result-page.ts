import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';

/** Says how the change of a password ended; opened from its e-mail. */
@Component({
    selector: 'on-password-update-result-page',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './on-password-update-result-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnPasswordUpdateResultPage extends languageSupport {}
