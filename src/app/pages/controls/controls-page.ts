/*
 * Feeds the gallery of controls with sample values: signals for single values, one reactive form
 * for the fields, and option lists and charts built once with the page. Most of this state is
 * local, but the two switches write to `platformService`, from which the view service also takes
 * its theme and kiosk state, so their effect is not confined to this page.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { JsonPipe } from '@angular/common';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { Subject } from 'rxjs';
import type { ChartConfiguration } from 'chart.js';
import { AddressValue } from '../../components/common/ui-address/address-value';
import { UiControls } from '../../components/common/ui-controls.module';
import { PickerOption, PickerValue } from '../../components/common/ui-picker/picker-option';
import { languageSupport } from '../../modules/common/language-support';
import { platformService } from '../../modules/common/platform-service';

/** Every shared control in its states, for those who build and test them. */
@Component({
    selector: 'controls-page',
    imports: [JsonPipe, UiControls],
    templateUrl: './controls-page.html',
    styleUrl: './controls-page.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ControlsPage extends languageSupport {
    protected readonly platform = inject(platformService);
    protected readonly amount = signal<string | null>('12.00');
    protected readonly notes = signal<string | null>(null);
    protected readonly sought = signal('');
    protected readonly pressed = signal(false);
    protected readonly seen = signal(false);
    protected readonly away = signal('');
    /**
     * The form starts out invalid, because `language` is required and null. The disabled `off` is
     * left out of the form's `value` and appears only in `getRawValue()`.
     */
    protected readonly form = new FormGroup({
        name: new FormControl('Croquetas de jamón', Validators.required),
        mail: new FormControl('nerea@laesquina', [Validators.required, Validators.email]),
        password: new FormControl(''),
        price: new FormControl<string | number | null>(8.5),
        minimum: new FormControl<string | null>(null),
        height: new FormControl<string | null>('-3.5'),
        off: new FormControl({ value: 'Barra', disabled: true }),
        about: new FormControl('Hechas en casa cada mañana.\nSin gluten.'),
        language: new FormControl<PickerValue | null>(null, Validators.required),
        tables: new FormControl<PickerValue | null>({ text: 'Mesa 2, Mesa 4', value: [2, 4] }),
        photo: new FormControl<string | null>('assets/image/product.png'),
        address: new FormControl<AddressValue | null>(null),
    });
    /**
     * The labels are translated once, when the page is built. A flag 'ES' would give the icon
     * classes 'fi fi-es'.
     */
    protected readonly languages: PickerOption[] = this._lang.GetLanguages().map(({ lang, flag }) => ({
        text: this.tr(`@language_${lang}`),
        value: lang,
        cssicon: `fi fi-${flag.toLowerCase()}`,
    }));
    /**
     * Values run from 1 to 40 and match the number in the text, so the preset [2, 4] of `tables`
     * means Mesa 2 and Mesa 4.
     */
    protected readonly places: PickerOption[] = Array.from({ length: 40 }, (_, at) => ({
        text: `Mesa ${at + 1}`,
        value: at + 1,
    }));
    protected readonly venue = { latitude: 43.2632, longitude: -2.9349 };
    protected readonly bars = chart('bar', [220, 180, 260, 410, 690, 830, 540]);
    protected readonly parts = chart('doughnut', [60, 30, 10]);
    /**
     * Holds no first value: a subscriber gets nothing until `nextWeek` is called.
     */
    protected readonly week = new Subject<ChartConfiguration>();

    /**
     * The keys are the names under which Angular's validators report their errors. The texts are
     * looked up at each read.
     */
    get errors(): Record<string, string> {
        return { required: this.tr('@mandatory_field'), email: this.tr('@enter_valid_email') };
    }

    protected nextWeek(): void {
        this.week.next(chart('bar', [310, 90, 120, 260, 500, 910, 640]));
    }

    protected switchTheme(): void {
        // Every theme other than 'dark' switches to 'dark'.
        this.platform._theme = this.platform._theme === 'dark' ? 'light' : 'dark';
    }

    protected switchKeyboard(): void {
        this.platform._isKiosk = !this.platform._isKiosk;
    }
}

/**
 * Numbers pair with labels by position, so bars need seven values and a doughnut three: [60, 30,
 * 10] gives Tarjeta 60, Metálico 30 and Cuenta 10. Bars share the first colour, while each slice
 * takes its own from the list.
 */
function chart(type: 'bar' | 'doughnut', data: number[]): ChartConfiguration {
    const colours = ['#5cd8aa', '#83c1fb', '#fcba43'];
    const backgroundColor = type === 'bar' ? colours[0] : colours;
    const labels = type === 'bar' ? ['L', 'M', 'X', 'J', 'V', 'S', 'D'] : ['Tarjeta', 'Metálico', 'Cuenta'];
    return { type, data: { labels, datasets: [{ label: 'Ingresos', data, backgroundColor }] }, options: {} };
}
