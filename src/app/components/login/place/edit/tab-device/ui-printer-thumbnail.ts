/*
 * Turns the values of one printer into translated lines of text for its template and reports back
 * through two outputs. The outputs carry no data, so the parent has to know which printer it bound
 * here. Nothing is stored or changed in this component: what it shows follows from its inputs.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../../../modules/common/language-support';
import { IonIcon } from '../../../../common/staff-icons';
import type { PrinterValues } from './printer-form';

/** A printer in the settings: what it is for, and how it prints. */
@Component({
    selector: 'ui-printer-thumbnail',
    imports: [IonIcon],
    templateUrl: './ui-printer-thumbnail.html',
    styleUrl: './ui-printer-thumbnail.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPrinterThumbnail extends languageSupport {
    /**
     * With OnPush, a change inside the same object does not get this component drawn; the parent
     * has to bind another object.
     */
    @Input({ required: true }) values!: PrinterValues;
    /** Another printer is being edited. */
    @Input() rests = false;

    /** The print service has no printer of this name. */
    @Input() isUnknown = false;

    @Output() readonly onSet = new EventEmitter<void>();
    @Output() readonly onDel = new EventEmitter<void>();

    /**
     * Built anew at each read. A BAR printer with only oncash set and copies 1 gives four lines:
     * cash, width, font and margins; copies 2 adds a fifth. For another type the first three flags
     * are passed over even when they are set.
     */
    protected get lines(): readonly string[] {
        const { type, updates, oncash, oncard, width, font, top, right, bottom, left, copies } = this.values;
        const isBar = type === 'BAR';
        return [
            ...(isBar && updates ? [this.tr('@place_device_printer_send_updates')] : []),
            ...(isBar && oncash ? [this.tr('@place_device_printer_print_oncash')] : []),
            ...(isBar && oncard ? [this.tr('@place_device_printer_print_oncard')] : []),
            this.tr('@place_device_printer_width', [width]),
            this.tr('@place_device_printer_font', [font]),
            this.tr('@place_device_printer_margins', [top, right, bottom, left]),
            ...(copies > 1 ? [this.tr('@place_device_printer_copies', [copies])] : []),
        ];
    }
}
