import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { FormControl, FormGroup, FormsModule, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonContent } from '@ionic/angular/ion-content';
import { KbInput } from '../../components/common/ui-keyboard/kb-input';
import { KbTextArea } from '../../components/common/ui-keyboard/kb-text-area';
import { UiInput } from '../../components/common/ui-input/ui-input';
import { UiTextarea } from '../../components/common/ui-textarea/ui-textarea';
import { languageSupport } from '../../modules/common/language-support';
import { platformService } from '../../modules/common/platform-service';

/** Every shared control in its states, for those who build and test them. */
@Component({
    selector: 'controls-page',
    imports: [IonContent, FormsModule, ReactiveFormsModule, KbInput, KbTextArea, UiInput, UiTextarea],
    templateUrl: './controls-page.html',
    styleUrl: './controls-page.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ControlsPage extends languageSupport {
    protected readonly platform = inject(platformService);
    protected readonly amount = signal<string | null>('12.00');
    protected readonly notes = signal<string | null>(null);
    protected readonly form = new FormGroup({
        name: new FormControl('Croquetas de jamón', Validators.required),
        mail: new FormControl('nerea@laesquina', [Validators.required, Validators.email]),
        password: new FormControl(''),
        price: new FormControl<string | number | null>(8.5),
        minimum: new FormControl<string | null>(null),
        height: new FormControl<string | null>('-3.5'),
        off: new FormControl({ value: 'Barra', disabled: true }),
        about: new FormControl('Hechas en casa cada mañana.\nSin gluten.'),
    });
    protected readonly errors = {
        required: this.tr('@mandatory_field'),
        email: this.tr('@enter_valid_email'),
    };
}
