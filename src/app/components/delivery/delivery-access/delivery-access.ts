/*
 * Shows the login or the name of the service, depending on the current view, and nothing until
 * there is a view. Both are hidden rather than removed, so the login keeps its state while the
 * other is shown.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import { viewService } from '../../../modules/view-service';
import { LoginScreen } from '../dv-login/dv-login';

/** Customers of home delivery: who they are. What they order is still to come. */
@Component({
    selector: 'delivery-access',
    imports: [LoginScreen],
    template: `
        @if (view.View) {
            <dv-login [hidden]="view.View !== 'LOGIN'" />
            <p [hidden]="view.View === 'LOGIN'">{{ tr('@delivery_service_appname') }}</p>
        }
    `,
    styles: `
        :host {
            display: block;
            height: 100%;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DeliveryAccess extends languageSupport {
    protected readonly view = inject(viewService);

    constructor() {
        super();
        // With OnPush, a change inside the view service would not redraw this component by itself.
        this.Follow(this.view.OnViewChanged);
        void this._lang.LoadModule('delivery');
    }
}
