/*
 * Shows a cash report in a dialog and prints it on request. The child print-audit draws the report
 * and receives the OnPrint subject as an input; the button emits on that subject and closes the
 * dialog, so how the printing is done is left to the child.
 */
import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { DialogScreen } from '../../../../modules/common/dialog-screen';
import type { Audit } from '../../../../modules/model/audit';
import { viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/icons';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import { UiAuditPrint } from '../../audit/ui-print/ui-audit-print';

/** The cash count report of a closing, to read and to print. */
@Component({
    selector: 'modal-audit',
    imports: [IonIcon, UiAuditPrint, UiTitleBar],
    template: `
        <div class="zb-dialog paper">
            <ui-title-bar
                close="modalaudit-close-button"
                [title]="tr('@place_cash_audit_title')"
                (onClose)="Cancel()"
            />
            <div class="zb-printout" tabindex="0" data-id="modalaudit-print-audit">
                <print-audit [place]="audit.place!" [audit]="audit" [print]="OnPrint" />
            </div>
            <footer>
                <button
                    type="button"
                    class="zb-button main wide"
                    data-id="modalaudit-print-button"
                    (click)="PrintBrief()"
                >
                    {{ tr('@place_cash_audit_print') }}
                    <ion-icon class="zb-icon" name="print-outline" aria-hidden="true" />
                </button>
            </footer>
        </div>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAuditModal extends DialogScreen {
    @Input({ required: true }) audit!: Audit;

    /**
     * Carries a request from the dialog down to its child, the reverse of an output.
     */
    protected readonly OnPrint = new Subject<void>();

    constructor() {
        super();
        // A change of the connection alters no input here, so an OnPush dialog has to follow it
        // explicitly.
        this.Follow(inject(viewService).OnOnline);
    }

    PrintBrief(): void {
        // A Subject calls its subscribers synchronously, so the child has the request before the
        // dialog starts to close.
        this.OnPrint.next();
        this.Cancel();
    }
}
