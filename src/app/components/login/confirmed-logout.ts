import { inject } from '@angular/core';
import { alertService } from '../../modules/common/alert-service';
import { languageService } from '../../modules/common/language-service';
import { toastService } from '../../modules/common/toast-service';
import { dataService } from '../../modules/data-service';

/** A logout first uploads what still waits. */
const LOGOUT_MS = 15_000;

/** For a screen's constructor: what ends the session once the person has confirmed it. */
export function confirmedLogout(): () => Promise<void> {
    const alert = inject(alertService);
    const toast = inject(toastService);
    const data = inject(dataService);
    const lang = inject(languageService);
    return async () => {
        const title = lang.tr('@menu_logout_confirm_title');
        if (!(await alert.Ask(title, lang.tr('@menu_logout_confirm_message')))) return;
        toast.ShowWait('@loading_wait', LOGOUT_MS);
        if (!(await data.DoLogout())) toast.HideWait();
    };
}
