import { inject } from '@angular/core';
import { alertService } from '../../modules/common/alert-service';
import { languageService } from '../../modules/common/language-service';
import type { Place } from '../../modules/model/place';
import { isEdited } from '../../modules/model/orders/ticket-copy';
import { viewService } from '../../modules/view-service';

/** For a screen's constructor: whether the page may load anew, which puts off what was not sent. */
export function grantedReload(): (place: Place | null) => Promise<boolean> {
    const alert = inject(alertService);
    const lang = inject(languageService);
    const view = inject(viewService);
    return async place => {
        if (!(await view.GrantViewChange())) return false;
        if (!place?.cart.some(isEdited)) return true;
        return alert.Ask(lang.tr('@changes_lost_confirm_tittle'), lang.tr('@leave_unsent_message'));
    };
}
