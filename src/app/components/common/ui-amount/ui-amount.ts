import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { languageService } from '../../../modules/common/language-service';
import { priceParts } from '../../../modules/model/price-parts';

/** An amount as it stands in columns and sums: its cents are smaller. The classes `sum` and `total` make it larger. */
@Component({
    selector: 'ui-amount',
    template: `{{ parts().Neg ? '-' : '' }}{{ parts().Int }}<small>,{{ parts().Dec }}{{ currency }}</small>`,
    host: { class: 'zb-amount' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAmount {
    readonly amount = input.required<number | null>();
    protected readonly parts = computed(() => priceParts(this.amount()));
    private readonly _lang = inject(languageService);

    protected get currency(): string {
        return this._lang.tr('@currency');
    }
}
