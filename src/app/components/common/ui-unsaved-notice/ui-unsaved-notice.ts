import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import warningOutline from '@icons/warning-outline.svg' with { loader: 'text' };
import { languageSupport } from '../../../modules/common/language-support';
import { storeService } from '../../../modules/store-service';
import { UiDrawnIcon, addDrawings } from '../drawn-icon';

addDrawings({ warningOutline });

/** Stays on screen while changes exist in memory alone, because the device has no room for them. */
@Component({
    selector: 'ui-unsaved-notice',
    templateUrl: './ui-unsaved-notice.html',
    styleUrl: './ui-unsaved-notice.css',
    imports: [UiDrawnIcon],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiUnsavedNotice extends languageSupport {
    protected readonly _store = inject(storeService);

    constructor() {
        super();
        this.Follow(this._store.OnUnsaved);
    }
}
