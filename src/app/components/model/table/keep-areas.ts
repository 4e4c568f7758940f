import { inject } from '@angular/core';
import { alertService } from '../../../modules/common/alert-service';
import { languageService } from '../../../modules/common/language-service';
import type { PlaceArea } from '../../../modules/model/place-area';
import type { QrCode } from '../../../modules/model/qr-code';

/**
 * For a screen's constructor: may these tables move to `area`? A venue knows an area by its tables, so the person is
 * asked before the last one leaves: nobody could open that plan again.
 */
export function keepAreas(): (tables: readonly QrCode[], area: PlaceArea | null) => Promise<boolean> {
    const alert = inject(alertService);
    const lang = inject(languageService);
    return async (tables, area) => {
        const left = new Set(tables.flatMap(table => (table.area?.IsValid && table.area !== area ? table.area : [])));
        const lost = [...left].filter(old =>
            old.place?.tables.every(table => table.area !== old || tables.includes(table)),
        );
        if (!lost.length) return true;
        const names = lost.map(({ name }) => name).join(', ');
        return alert.Ask(lang.tr('@place_area_last_title'), lang.tr('@place_area_last_message', [names]));
    };
}
