/*
 * Shows the form of a single printer and tells the parent when it is accepted, given up or in need
 * of products. It holds no values itself: the parent owns the form, fills it and reads it.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { languageSupport } from '../../../../../modules/common/language-support';
import { IonIcon } from '../../../../common/staff-icons';
import { UiInput } from '../../../../common/ui-input/ui-input';
import { UiProductEntry } from '../../../../model/product/ui-product-entry/ui-product-entry';
import type { PrinterForm } from './printer-form';

/** The form of one printer. */
@Component({
    selector: 'ui-printer-edit',
    imports: [IonIcon, ReactiveFormsModule, UiInput, UiProductEntry],
    templateUrl: './ui-printer-edit.html',
    styleUrl: './printers.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPrinterEdit extends languageSupport {
    @Input({ required: true }) form!: PrinterForm;

    @Output() readonly onAccept = new EventEmitter<void>();
    @Output() readonly onCancel = new EventEmitter<void>();
    /** The products of the printer are to be chosen. */
    @Output() readonly onProducts = new EventEmitter<void>();

    /**
     * Each key is the name of a control in PrinterForm. The id can differ from it, as "changes"
     * does from "updates", so one cannot replace the other.
     */
    protected readonly receipts = [
        { key: 'updates', id: 'changes', icon: 'receipt-outline' },
        { key: 'oncash', id: 'oncash', icon: 'cash-outline' },
        { key: 'oncard', id: 'oncard', icon: 'card-outline' },
    ];
    protected readonly others = ['KIT', 'SPC'];
    /**
     * These names and the margins have to match the controls of PrinterForm.
     */
    protected readonly sizes = ['width', 'font'];
    protected readonly margins = ['top', 'right', 'bottom', 'left'];

    constructor() {
        super();
        // The parent changes values inside the same form object, for example after products were
        // picked. The input stays the same then, so OnPush would not notice, and the events of the
        // form are followed instead.
        this.FollowHeld(
            () => this.form,
            form => form.events,
        );
    }
}
