import { ChangeDetectionStrategy, Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { languageService } from '../../../modules/common/language-service';
import { priceParts } from '../../../modules/model/values/price-parts';

/** An amount as it stands in columns and sums: its cents are smaller. The classes `sum` and `total` make it larger. */
@Component({
    selector: 'ui-amount',
    template: `{{ sign() }}{{ parts().Int }}<small>{{ point() ? '.' : ',' }}{{ parts().Dec }}{{ unit }}</small>`,
    host: { class: 'zb-amount', '[class.long]': 'parts().Int.length > 3' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAmount {
    readonly amount = input.required<number | null>();
    /** It is added to another amount. */
    readonly signed = input(false, { transform: booleanAttribute });
    /** It stands beside amounts that are written with a decimal point. */
    readonly point = input(false, { transform: booleanAttribute });
    /** It is the price of a kilogram. */
    readonly weighed = input(false);
    protected readonly parts = computed(() => priceParts(this.amount()));
    protected readonly sign = computed(() => (this.parts().Neg ? '-' : this.signed() ? '+' : ''));
    private readonly _lang = inject(languageService);

    protected get unit(): string {
        return this._lang.tr('@currency') + (this.weighed() ? `/${this._lang.tr('@kilograms')}` : '');
    }
}
