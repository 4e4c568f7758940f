import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../../../modules/common/language-support';
import type { PlacePrint } from '../../../../../modules/model/place-print';
import { IonIcon } from '../../../../common/staff-icons';

/** Whether the computer that the printers hang on can be reached. */
@Component({
    selector: 'ui-service-state',
    imports: [IonIcon],
    templateUrl: './ui-service-state.html',
    styleUrl: './printers.css',
    // Its host is drawn whenever the state may have changed.
    changeDetection: ChangeDetectionStrategy.Default,
})
export class UiServiceState extends languageSupport {
    @Input({ required: true }) service!: PlacePrint;

    /** The program for the venue's computer is wanted. */
    @Output() readonly onDownload = new EventEmitter<void>();
}
