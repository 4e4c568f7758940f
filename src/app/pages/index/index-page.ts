import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { IonContent } from '@ionic/angular/ion-content';
import { UiEntryFrame } from '../../components/common/ui-entry-frame/ui-entry-frame';
import { languageSupport } from '../../modules/common/language-support';
import { updateService } from '../../modules/update-service';
import { viewService } from '../../modules/view-service';

/** The staff entry: login, venue chooser and venue shell. */
@Component({
    selector: 'index-page',
    imports: [IonContent, UiEntryFrame],
    templateUrl: './index-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class IndexPage extends languageSupport {
    protected readonly view = inject(viewService);
    private readonly _update = inject(updateService);

    constructor() {
        super();
        inject(Title).setTitle('Zentabo');
        this.view.Access = 'LOGIN';
        void this._update.CheckForUpdates();
    }
}
