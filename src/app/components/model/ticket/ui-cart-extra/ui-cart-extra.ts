/*
 * Shows one supplement of an order and switches its status between UN and AC. Both switches end in
 * the same private step, which changes the extra and then updates the ticket it belongs to. The
 * row follows that ticket's refreshes, so a change made elsewhere reaches it too.
 */
import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import type { ItemStatus } from '@wire/statuses';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketExtra } from '../../../../modules/model/ticket-extra';
import { viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';

/** What the table adds to the order being taken. Only staff may leave it out. */
@Component({
    selector: 'ui-cart-extra',
    imports: [IonIcon, UiAmount, UiImage],
    templateUrl: './ui-cart-extra.html',
    styleUrls: ['../applied.css', './ui-cart-extra.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCartExtra extends languageSupport {
    @Input({ required: true }) ticket!: Ticket;
    @Input({ required: true }) extra!: TicketExtra;

    private readonly _view = inject(viewService);

    constructor() {
        super();
        // The ticket is passed as a function, because inputs are not set yet while the constructor
        // runs.
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
    }

    get CanDel(): boolean {
        return this._view.Access === 'LOGIN' && this.extra.status === 'AC';
    }

    get CanAdd(): boolean {
        // Whatever is not AC can be added, so under LOGIN exactly one of the two getters is true.
        return this._view.Access === 'LOGIN' && this.extra.status !== 'AC';
    }

    DelExtra(): void {
        this._set('UN');
    }

    AddExtra(): void {
        this._set('AC');
    }

    private _set(status: ItemStatus): void {
        this.extra.status = status;
        this.ticket.DoUpdate();
    }
}
