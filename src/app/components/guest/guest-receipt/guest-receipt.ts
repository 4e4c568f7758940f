import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, viewChild } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import type { Ticket } from '../../../modules/model/ticket';
import { UiTitleBar } from '../../common/ui-title-bar/ui-title-bar';
import { UiTicketPrint } from '../../model/ticket/ui-ticket-print/ui-ticket-print';

/** A ticket as it stands on paper, with what the host does with it at the foot. */
@Component({
    selector: 'guest-receipt',
    imports: [UiTicketPrint, UiTitleBar],
    templateUrl: './guest-receipt.html',
    styleUrls: ['../guest-panel.css', './guest-receipt.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GuestReceipt extends languageSupport {
    @Input({ required: true }) ticket!: Ticket;
    @Input({ required: true }) title = '';
    /** The `data-id` of the paper. */
    @Input({ required: true }) name = '';
    /** The `data-id` of the cross; without it the foot leads back. */
    @Input() close = '';

    @Output() readonly onClose = new EventEmitter<void>();

    private readonly _paper = viewChild(UiTicketPrint);

    get PrintableElem(): HTMLElement | null {
        return this._paper()?.PrintableElem ?? null;
    }
}
