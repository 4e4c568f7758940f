import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';

/** Where an online payment returns to when it went through. */
@Component({
    selector: 'on-payment-success',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './on-payment-success.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnPaymentSuccess extends languageSupport {}
