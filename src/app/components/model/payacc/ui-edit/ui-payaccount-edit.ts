import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { dataService } from '../../../../modules/data-service';
import { owedBy } from '../../../../modules/model/account-tickets';
import { Business } from '../../../../modules/model/business';
import { clientOf } from '../../../../modules/model/invoice-client';
import type { PayAccount } from '../../../../modules/model/pay-account';
import type { Place } from '../../../../modules/model/place';
import type { Ticket } from '../../../../modules/model/ticket';
import { syncService } from '../../../../modules/sync-service';
import type { PanelRequest } from '../../../../modules/view-service';
import { EditForm } from '../../../common/edit-form';
import { IonIcon } from '../../../common/staff-icons';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { UiBusinessEdit } from '../../client/ui-business-edit/ui-business-edit';
import { type TicketAction, UiTicketView } from '../../ticket/ui-ticket-view/ui-ticket-view';
import { UiAccountTickets } from './ui-account-tickets';

/** After these a ticket no longer waits on the account. */
const LEAVING: readonly TicketAction[] = ['REOPEN', 'PAYMENT', 'CANCEL'];

/** The account of a customer who pays later. */
@Component({
    selector: 'ui-payaccount-edit',
    imports: [IonIcon, ReactiveFormsModule, UiAccountTickets, UiBusinessEdit, UiInput, UiPanelBar, UiTicketView],
    templateUrl: './ui-payaccount-edit.html',
    styleUrl: './ui-payaccount-edit.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPayAccountEdit extends EditForm {
    @Input({ required: true }) account!: PayAccount;

    @Output('onClose') readonly closed = new EventEmitter<void>();
    /** What the ticket that is shown asks of the venue. */
    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    private readonly _data = inject(dataService);
    private readonly _sync = inject(syncService);

    readonly AccountForm = new FormGroup({
        name: new FormControl<string | null>(null, Validators.required),
        isbusiness: new FormControl(false, { nonNullable: true }),
    });
    protected readonly _form = this.AccountForm;
    readonly EditMode = signal(false);
    protected readonly ticket = signal<Ticket | null>(null);
    /** Never the account's own: what is typed may be given up. */
    protected readonly client = signal<Business | null>(null);
    private readonly _isClientValid = signal(false);
    private _shown: PayAccount | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.account,
            account => account.OnRefresh,
            () => this._follow(),
        );
        this.Follow(this.AccountForm.valueChanges);
        this.Follow(this.view.OnTheme);
        this.Follow(this.view.OnCloseRequest, async () => {
            const mayClose = await this.MayClose();
            this.view.OnCloseResponse(mayClose);
            if (mayClose) this.closed.emit();
        });
    }

    protected get place(): Place {
        return this.account.place!;
    }

    protected get IsOwner(): boolean {
        return this.place.IsOwner(this._data.user);
    }

    /** Whether something is owed is known once the venue is loaded. */
    protected get CanRemove(): boolean {
        const isLoaded = this._sync.LoadPercent.pst === 1;
        return this.EditMode() && !this.account.ToInsert && isLoaded && !owedBy(this.account).length;
    }

    protected get CanAccept(): boolean {
        const { dirty, valid, value } = this.AccountForm;
        return dirty && valid && (!value.isbusiness || this._isClientValid());
    }

    protected _Fill(): void {
        const { name, isbusiness, client } = this.account;
        this.AccountForm.setValue({ name, isbusiness });
        const typed = new Business(null, this._data);
        if (client) {
            const { name, taxid, address, postalcode, region } = client;
            Object.assign(typed, { name, taxid, address, postalcode, region });
        }
        this.client.set(typed);
    }

    protected async _Save(): Promise<boolean> {
        const { account, place } = this;
        const { name, isbusiness } = this.AccountForm.getRawValue();
        const isSent = await this._data.InTransaction(transaction => {
            const { client, changed } = isbusiness ? clientOf(place, this.client()!) : { client: null, changed: [] };
            Object.assign(account, { name, isbusiness, client });
            for (const item of new Set([...changed, account])) transaction.SendCommit(item);
        });
        if (isSent) place.AddPayAccount(account);
        return isSent;
    }

    protected OnBusinessChange(isValid: boolean): void {
        this._isClientValid.set(isValid);
        if (this.EditMode()) this.MarkChanged();
    }

    protected OnEdition(): void {
        this._edit(true);
    }

    async OnAccept(): Promise<void> {
        if (this.CanAccept && (await this.Save())) this.closed.emit();
    }

    /** What was typed is forgotten, or it would read as saved. */
    OnCancel(): void {
        if (!this.EditMode() || this.account.ToInsert) return this.closed.emit();
        this._edit(false);
        this.Reset();
    }

    protected OnBlock(): void {
        this.account.status = this.account.IsBlocked ? 'AC' : 'BL';
        void this.account.DoCommit();
    }

    async OnDelete(): Promise<void> {
        const name = this.account.name || this.tr('@place_account_no_name');
        const message = this.tr('@place_account_delete_message', [name]);
        if (!(await this._alert.Ask(this.tr('@place_account_delete_confirm'), message))) return;
        // Somebody may have charged a ticket meanwhile.
        if (!this.CanRemove) return this.Redraw();
        this.account.status = 'DE';
        this.place.DelPayAccount(this.account);
        void this.account.DoCommit();
        this.closed.emit();
    }

    protected OnTicketAction(action: TicketAction): void {
        if (LEAVING.includes(action)) this.ticket.set(null);
    }

    private _follow(): void {
        if (this._shown !== this.account) {
            this._shown = this.account;
            // Only the owner makes accounts: the server takes them from nobody else.
            this._edit(this.account.ToInsert && this.IsOwner);
            this.Reset();
        } else if (!this.EditMode()) this.Refill();
    }

    private _edit(isOn: boolean): void {
        this.EditMode.set(isOn);
        if (isOn) this.AccountForm.enable();
        else this.AccountForm.disable();
    }
}
