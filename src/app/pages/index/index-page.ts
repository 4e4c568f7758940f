/*
 * Opens the staff entry at the login: while being constructed the page sets its title, puts LOGIN
 * into the view service's Access, subscribes to its changes and sets off a check for updates.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { UiLoginModule } from '../../components/login/ui-login.module';
import { languageSupport } from '../../modules/common/language-support';
import { dataService } from '../../modules/data-service';
import { updateService } from '../../modules/update-service';
import { viewService } from '../../modules/view-service';

/** The staff entry: login, venue chooser and venue shell. */
@Component({
    selector: 'app-home',
    imports: [UiLoginModule],
    templateUrl: './index-page.html',
    styleUrl: './index-page.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class IndexPage extends languageSupport {
    private readonly _update = inject(updateService);
    protected readonly data = inject(dataService);
    protected readonly view = inject(viewService);

    constructor() {
        super();
        inject(Title).setTitle('Zentabo');
        this.view.Access = 'LOGIN';
        // An OnPush page needs this to redraw when Access changes later.
        this.Follow(this.view.OnViewChanged);
        // Not awaited: the login can render while the check is still under way.
        void this._update.CheckForUpdates();
    }
}
