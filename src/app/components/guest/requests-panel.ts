import { Directive, EventEmitter, Input, Output, inject } from '@angular/core';
import { languageSupport } from '../../modules/common/language-support';
import { guestService } from '../../modules/guest/guest-service';
import type { AskWaiter } from '../../modules/model/ask-waiter';
import { DataList } from '../../modules/model/base/data-list';
import { isOwnCall, sumOfCalls } from '../../modules/model/orders/guest-actions';
import type { QrCode } from '../../modules/model/qr-code';
import type { Ticket } from '../../modules/model/ticket';

/** What the panels of a guest's open calls share. They close by themselves once nothing is open any more. */
@Directive()
export abstract class RequestsPanel extends languageSupport {
    @Input({ required: true }) table: QrCode | null = null;
    /** True when the calls are over, false when the guest only leaves the panel. */
    @Output() readonly onClose = new EventEmitter<boolean>();

    protected readonly _guest = inject(guestService);
    protected requests: readonly AskWaiter[] = [];
    protected ShowTicket: Ticket | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.table,
            table => table.OnRefresh,
            table => this._RefreshQrcode(table),
        );
    }

    /** What is to be paid, or below zero what staff owe; null when it comes to nothing. */
    get PayAmount(): number | null {
        return sumOfCalls(this.requests)?.amount || null;
    }

    get PayMethod(): 'PAYCASH' | 'PAYCARD' {
        return sumOfCalls(this.requests)?.method ?? 'PAYCASH';
    }

    /** Nobody ends what staff owe. */
    get CanCancel(): boolean {
        return this.requests.some(isOwnCall);
    }

    OnClose(): void {
        this.onClose.emit(false);
    }

    OnShowTicket(ticket: Ticket | null): void {
        this.ShowTicket = ticket;
    }

    private _RefreshQrcode(table: QrCode): void {
        this.requests = new DataList([...this.requests]).merge(this._guest.OpenRequests(table));
        // The host may be making this panel at the moment.
        if (!this.requests.length) this.Later(0, () => this.requests.length || this.onClose.emit(true));
    }
}
