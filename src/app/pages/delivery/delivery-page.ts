/*
 * Opens the delivery entry: the constructor sets the title, names DEVRY as the access in the view
 * service and follows that service's change event. The view field is protected, so the template
 * can read it too.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { UiDeliveryModule } from '../../components/delivery/ui-delivery.module';
import { languageSupport } from '../../modules/common/language-support';
import { viewService } from '../../modules/view-service';

/** The entry for orders to be delivered or picked up. */
@Component({
    selector: 'delivery-page',
    imports: [UiDeliveryModule],
    templateUrl: './delivery-page.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DeliveryPage extends languageSupport {
    protected readonly view = inject(viewService);

    constructor() {
        super();
        inject(Title).setTitle('Zentabo');
        // Written during construction, so the first rendering already finds it.
        this.view.Access = 'DEVRY';
        this.Follow(this.view.OnViewChanged);
    }
}
