import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';

/** Shows the state of the server's database and starts its maintenance. */
@Component({
    selector: 'update-page',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './update-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UpdatePage extends languageSupport {}
