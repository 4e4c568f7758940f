/*
 * Puts the shared view into guest mode as soon as the page is built, follows its changes and
 * starts a version check.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { UiGuestModule } from '../../components/guest/ui-guest.module';
import { languageSupport } from '../../modules/common/language-support';
import { updateService } from '../../modules/update-service';
import { viewService } from '../../modules/view-service';

/** The guest entry behind the QR code of a table. */
@Component({
    selector: 'access-page',
    imports: [UiGuestModule],
    templateUrl: './access-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AccessPage extends languageSupport {
    protected readonly view = inject(viewService);
    private readonly _update = inject(updateService);

    constructor() {
        super();
        inject(Title).setTitle('Zentabo');
        // Also moves the view to 'PLACE'; theme changes through the view service are ignored from
        // here on.
        this.view.Access = 'GUEST';
        this.Follow(this.view.OnViewChanged);
        // Not awaited, so the page does not wait for the server's answer.
        void this._update.CheckForUpdates();
    }
}
