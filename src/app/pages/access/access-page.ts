import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';

/** The guest entry behind the QR code of a table. */
@Component({
    selector: 'access-page',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './access-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AccessPage extends languageSupport {}
