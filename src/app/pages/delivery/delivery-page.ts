import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';

/** The entry for orders to be delivered or picked up. */
@Component({
    selector: 'delivery-page',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './delivery-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DeliveryPage extends languageSupport {}
