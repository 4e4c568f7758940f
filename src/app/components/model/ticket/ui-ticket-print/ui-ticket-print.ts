/*
 * Renders the receipt of a ticket and offers its element to whoever prints it. The contents are
 * worked out by `ticketInfo` on the first reading and kept, because the template reads them
 * repeatedly. They are dropped when an input changes and when the ticket refreshes, so the next
 * reading builds them anew.
 */
import { ChangeDetectionStrategy, Component, ElementRef, Input, OnChanges, viewChild } from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { languageSupport } from '../../../../modules/common/language-support';
import { qrImage } from '../../../../modules/common/qr-image';
import { ticketInfo, type TicketInfo } from '../../../../modules/model/paper/receipt';
import type { Ticket } from '../../../../modules/model/ticket';

/**
 * Texts by payment code. A code that is missing here gets no text on the receipt.
 */
const PAYMENTS: Readonly<Record<string, string>> = {
    PAYCASH: '@place_print_ticket_paycash',
    PAYCARD: '@place_print_ticket_paycard',
    PAYPAL: '@place_print_ticket_paypal',
    PAYACCOUNT: '@place_ticket_accountpaid',
};

/** The receipt of a ticket, for paper and for the screen. */
@Component({
    selector: 'ui-ticket-print',
    imports: [NgTemplateOutlet],
    templateUrl: './ui-ticket-print.html',
    // One look for both: the same sheet goes with the markup to the printers.
    styleUrls: ['../../../../../../public/assets/styles/ticket-print.css', './ui-ticket-print.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketPrint extends languageSupport implements OnChanges {
    @Input({ required: true }) ticket!: Ticket;

    private readonly _view = viewChild.required<ElementRef<HTMLElement>>('view');
    private _info: TicketInfo | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
            () => this._Discard(),
        );
    }

    /**
     * Another ticket may have been set, and the kept contents would still be those of the one
     * before.
     */
    ngOnChanges(): void {
        this._Discard();
    }

    get TicketInfo(): TicketInfo {
        // Null means not worked out yet; `??=` fills it once, until the next discard.
        return (this._info ??= ticketInfo(this.ticket));
    }

    /** What is on the paper. */
    get PrintableElem(): HTMLElement {
        // Can be read only after the first rendering: a required view child throws before that.
        return this._view().nativeElement;
    }

    protected get Payment(): string | null {
        const { payment } = this.TicketInfo;
        // No payment passes through as it is, and an unknown code becomes null.
        return payment && (PAYMENTS[payment] ?? null);
    }

    protected readonly Code = qrImage;

    protected Amount(amount: number): string {
        // Two decimals whatever the language of the reader: 1234.5 gives "1,234.50" and then the
        // currency.
        const digits = { minimumFractionDigits: 2, maximumFractionDigits: 2 };
        return amount.toLocaleString('en-US', digits) + this.tr('@currency');
    }

    protected Adjustment(amount: number): string {
        // The sign stands apart, so the amount is formatted without its own: -2 gives "- 2.00" and
        // 2 gives "+ 2.00", each with the currency. Zero gets a plus.
        return `${amount < 0 ? '-' : '+'} ${this.Amount(Math.abs(amount))}`;
    }

    private _Discard(): void {
        this._info = null;
    }
}
