import { inject } from '@angular/core';
import { alertService } from '../../modules/common/alert-service';
import { languageService } from '../../modules/common/language-service';
import { toastService } from '../../modules/common/toast-service';
import { dataService } from '../../modules/data-service';

/** For a screen's constructor: saves a file on the device, and tells the person when it is there, or why it is not. */
export function toldDownload(): (url: string, name: string, type: string) => Promise<void> {
    const alert = inject(alertService);
    const toast = inject(toastService);
    const data = inject(dataService);
    const lang = inject(languageService);
    return async (url, name, type) => {
        try {
            await data.Download(url, name, { Accept: type, 'Content-Type': type });
        } catch (error) {
            console.error('download error:', error);
            return toast.ShowAlert('danger', lang.tr('@file_not_found'));
        }
        await alert.Tell(lang.tr('@place_download_tittle'), lang.tr('@place_download_message', [name]), true);
    };
}
