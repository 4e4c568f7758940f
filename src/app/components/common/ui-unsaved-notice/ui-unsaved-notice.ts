import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { addIcons } from 'ionicons';
import { warningOutline } from 'ionicons/icons';
import { languageSupport } from '../../../modules/common/language-support';
import { storeService } from '../../../modules/store-service';

/** Stays on screen while changes exist in memory alone, because the device has no room for them. */
@Component({
    selector: 'ui-unsaved-notice',
    templateUrl: './ui-unsaved-notice.html',
    styleUrl: './ui-unsaved-notice.css',
    imports: [IonIcon],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiUnsavedNotice extends languageSupport {
    protected readonly _store = inject(storeService);

    constructor() {
        super();
        addIcons({ warningOutline });
        this.Follow(this._store.OnUnsaved);
    }
}
