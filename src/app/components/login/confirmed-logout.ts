import { inject } from '@angular/core';
import { alertService } from '../../modules/common/alert-service';
import { languageService } from '../../modules/common/language-service';
import { toastService } from '../../modules/common/toast-service';
import { dataService } from '../../modules/data-service';
import { syncService } from '../../modules/sync-service';
import { viewService } from '../../modules/view-service';

/** A logout first uploads what still waits. */
const LOGOUT_MS = 15_000;
/** Whoever wants to leave waits no longer to hear what can't be sent. */
const UPLOAD_MS = 3_000;

/** For a screen's constructor: what ends the session once the person has confirmed it. */
export function confirmedLogout(): () => Promise<void> {
    const alert = inject(alertService);
    const toast = inject(toastService);
    const data = inject(dataService);
    const sync = inject(syncService);
    const lang = inject(languageService);
    const view = inject(viewService);

    const unsent = async () => ((await sync.UploadChanges(UPLOAD_MS)) ? '' : sync.Unsent);

    return async () => {
        const lines = [lang.tr('@menu_logout_confirm_message'), await unsent()];
        // Who hands the only device to a colleague would end the selling for both.
        if (!view.IsOnline) lines.push(lang.tr('@logout_offline'));
        if (!(await alert.Ask(lang.tr('@menu_logout_confirm_title'), lines.filter(Boolean).join('<br>')))) return;
        toast.ShowWait('@loading_wait', LOGOUT_MS);
        if (!(await data.DoLogout())) toast.HideWait();
    };
}
