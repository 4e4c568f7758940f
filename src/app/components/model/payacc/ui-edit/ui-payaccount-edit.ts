/*
 * Edits a payment account: its name, the business behind it, its blocking and its deletion, with
 * its tickets shown alongside. The form works on copies, filled by _Fill and written back only by
 * _Save, so an edit can be dropped without touching the model. Refreshes of the account or its
 * venue arrive in _follow, which starts afresh for another account and otherwise refills only when
 * the stored values differ from the last fill. Changes are put into the model first and taken back
 * when the commit is refused.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    Output,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import type { AccountStatus } from '@wire/statuses';
import { merge } from 'rxjs';
import { dataService } from '../../../../modules/data-service';
import { owedBy } from '../../../../modules/model/till/account-tickets';
import { Business } from '../../../../modules/model/business';
import { clientOf, writtenOf } from '../../../../modules/model/tax/invoice-client';
import type { PayAccount } from '../../../../modules/model/pay-account';
import type { Place } from '../../../../modules/model/place';
import type { Ticket } from '../../../../modules/model/ticket';
import { syncService } from '../../../../modules/sync-service';
import type { PanelRequest } from '../../../../modules/view-service';
import { hasName } from '../../../common/has-name';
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

    /**
     * The control names equal the field names of the account, because _Save assigns the raw value
     * straight onto it.
     */
    readonly AccountForm = new FormGroup({
        name: new FormControl<string | null>(null, hasName),
        isbusiness: new FormControl(false, { nonNullable: true }),
    });
    protected readonly _form = this.AccountForm;
    readonly EditMode = signal(false);
    protected readonly ticket = signal<Ticket | null>(null);
    /** Never the account's own: what is typed may be given up. */
    protected readonly client = signal<Business | null>(null);
    /**
     * Reported by the client form through OnBusinessChange; it matters only while isbusiness is
     * ticked.
     */
    private readonly _isClientValid = signal(false);
    private readonly _clientForm = viewChild(UiBusinessEdit);
    /**
     * Compared by identity in _follow to tell another account from a refresh of the same one.
     */
    private _shown: PayAccount | null = null;
    /** What the form was filled with: filling it anew with the same would only take the focus. */
    private _filled = '';

    constructor() {
        super();
        this.FollowHeld(
            () => this.account,
            account => account.OnRefresh,
            () => this._follow(),
        );
        this.FollowHeld(
            () => this.account.place,
            place => merge(place.OnTargetRefresh('TICKET'), place.OnTargetRefresh('CLIENT')),
            () => this._follow(),
        );
        // CanRemove depends on how much is loaded, so progress alone has to bring a redraw.
        this.Follow(this._sync.OnRefreshPercent);
        this.Follow(this.AccountForm.valueChanges);
        this.Follow(this.view.OnTheme);
        this.Follow(this.view.OnCloseRequest, async () => {
            if (this.IsChanged) console.log('[EDIT ACCOUNT] confirm changes lost');
            const mayClose = await this.MayClose();
            // The request is answered in either case, and the panel closes itself only when the
            // answer was yes.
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

    /**
     * Angular counts a disabled form as not valid, so nothing can be accepted outside the edit
     * mode. A ticked isbusiness also needs valid client data: a good name alone is not enough
     * then.
     */
    protected get CanAccept(): boolean {
        const { dirty, valid, value } = this.AccountForm;
        return dirty && valid && (!value.isbusiness || this._isClientValid());
    }

    protected _Fill(): void {
        const { name, isbusiness, client } = this.account;
        this.AccountForm.setValue({ name, isbusiness });
        // The written fields are copied onto a new Business. For an account without a client
        // Object.assign skips the null, which leaves a blank one to type into.
        this.client.set(Object.assign(new Business(null, this._data), client && writtenOf(client)));
        // Noted at each fill, so that _follow compares with what the form really got.
        this._filled = this._held;
    }

    /**
     * Turned into text so that the values are compared and not the objects: a refresh that changes
     * nothing gives the same string.
     */
    private get _held(): string {
        const { name, isbusiness, client } = this.account;
        return JSON.stringify([name, isbusiness, client && writtenOf(client)]);
    }

    /**
     * Resolves to whether the commit was sent. When it was not, the client and the account get
     * their former values back, while the form keeps what was typed.
     */
    protected async _Save(): Promise<boolean> {
        const { account, place } = this;
        const { name, isbusiness, client } = account;
        const typed = this.AccountForm.getRawValue();
        let undo = (): void => undefined;
        const isSent = await this._data.InTransaction(transaction => {
            // An account that is no business loses its client, whatever was typed in the client
            // form.
            const chosen = typed.isbusiness ? clientOf(place, this.client()!) : null;
            if (chosen) undo = chosen.undo;
            Object.assign(account, typed, { client: chosen?.client ?? null });
            // The set sends an item once even if it is listed twice, and the account follows the
            // changed items unless it is among them already.
            for (const item of new Set([...(chosen?.changed ?? []), account])) transaction.SendCommit(item);
        });
        // Only an account that was accepted joins the venue; a refused new one stays out of its
        // list.
        if (isSent) place.AddPayAccount(account);
        else {
            undo();
            Object.assign(account, { name, isbusiness, client });
        }
        return isSent;
    }

    protected OnBusinessChange(isValid: boolean): void {
        this._isClientValid.set(isValid);
        // It also reports what it was filled with.
        if (this._clientForm()?.BusinessForm.dirty) this.MarkChanged();
    }

    protected OnEdition(): void {
        this._edit(true);
    }

    async OnAccept(): Promise<void> {
        if (this.CanAccept && (await this.Save())) this.closed.emit();
    }

    /** What was typed is forgotten, or it would read as saved. */
    OnCancel(): void {
        // A new account has no earlier state to go back to, so cancelling it closes the panel.
        if (!this.EditMode() || this.account.ToInsert) return this.closed.emit();
        this._edit(false);
        this.Reset();
    }

    protected OnBlock(): void {
        void this._setStatus(this.account.IsBlocked ? 'AC' : 'BL');
    }

    /** False when that was refused: then nothing has changed. */
    private async _setStatus(status: AccountStatus): Promise<boolean> {
        const { account } = this;
        const before = account.status;
        // Set before the commit, since DoCommit takes no status of its own, and put back below on
        // a refusal.
        account.status = status;
        if (await account.DoCommit()) return true;
        account.status = before;
        return false;
    }

    async OnDelete(): Promise<void> {
        const name = this.account.name || this.tr('@place_account_no_name');
        const message = this.tr('@place_account_delete_message', [name]);
        if (!(await this._alert.Ask(this.tr('@place_account_delete_confirm'), message))) return;
        // Somebody may have charged a ticket meanwhile.
        if (!this.CanRemove) return this.Redraw();
        // The account leaves the venue's list and the panel closes only after the new status was
        // accepted.
        if (!(await this._setStatus('DE'))) return;
        this.place.DelPayAccount(this.account);
        this.closed.emit();
    }

    protected OnTicketAction(action: TicketAction): void {
        // Other actions leave the ticket open, as it still belongs to the account's debt.
        if (LEAVING.includes(action)) this.ticket.set(null);
    }

    private _follow(): void {
        // Another account gets a full reset and its own edit mode. For the same one, a refresh
        // that only brought a ticket leaves _held equal to _filled, so the form is not touched.
        if (this._shown !== this.account) {
            this._shown = this.account;
            // Only the owner makes accounts: the server takes them from nobody else.
            this._edit(this.account.ToInsert && this.IsOwner);
            this.Reset();
        } else if (this._held !== this._filled) this.Refill();
    }

    private _edit(isOn: boolean): void {
        this.EditMode.set(isOn);
        // The controls follow the edit mode: outside it they are disabled and take no typing.
        if (isOn) this.AccountForm.enable();
        else this.AccountForm.disable();
    }
}
