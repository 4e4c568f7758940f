import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';

/** The staff entry: login, venue chooser and venue shell. */
@Component({
    selector: 'index-page',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './index-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class IndexPage extends languageSupport {}
