import { inject } from '@angular/core';
import { alertService } from '../../../../modules/common/alert-service';
import { languageService } from '../../../../modules/common/language-service';
import { dataService } from '../../../../modules/data-service';
import type { Place } from '../../../../modules/model/place';
import { syncService } from '../../../../modules/sync-service';
import { viewService } from '../../../../modules/view-service';

/** For a screen's constructor: leads out of a venue that somebody has deleted. What is sold there stands in no report. */
export function deletedVenue(): (place: Place) => Promise<void> {
    const alert = inject(alertService);
    const lang = inject(languageService);
    const data = inject(dataService);
    const sync = inject(syncService);
    const view = inject(viewService);
    let isLeaving = false;

    return async place => {
        if (place.IsActive || isLeaving || data.place !== place) return;
        isLeaving = true;
        const told = alert.Tell(lang.tr('@place_deleted_title'), lang.tr('@place_deleted_message'));
        // What was sold before still belongs to its books.
        await sync.UploadChanges();
        await told;
        await data.SetPlace(null);
        view.Theme = 'dark';
        view.View = 'USER';
    };
}
