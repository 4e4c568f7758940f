/*
 * Gives its subclasses a cached list of the table's tickets, filtered by their own rule. A refresh
 * of the table drops the cache, and the next reading builds it again.
 */
import { Directive, Input, inject } from '@angular/core';
import { languageSupport } from '../../modules/common/language-support';
import { dataService } from '../../modules/data-service';
import type { QrCode } from '../../modules/model/qr-code';
import type { Session } from '../../modules/model/session';
import type { Ticket } from '../../modules/model/ticket';

/** What the panels share that list tickets of the guest's table. */
@Directive()
export abstract class TicketsPanel extends languageSupport {
    @Input({ required: true }) table: QrCode | null = null;

    private readonly _data = inject(dataService);
    private _tickets: readonly Ticket[] | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.table,
            table => table.OnRefresh,
            () => this._refresh(),
        );
    }

    /** Worked out once between two changes of the table. */
    get Tickets(): readonly Ticket[] {
        // Without a table or a session the list is empty.
        const { session } = this._data;
        return (this._tickets ??=
            this.table && session ? this.table.tickets.filter(ticket => this._isListed(ticket, session)) : []);
    }

    /**
     * The answer is kept until the next refresh, so it should depend on nothing that changes
     * without one.
     */
    protected abstract _isListed(ticket: Ticket, session: Session): boolean;

    /**
     * An override must call this one, or the old list stays.
     */
    protected _refresh(): void {
        this._tickets = null;
    }
}
