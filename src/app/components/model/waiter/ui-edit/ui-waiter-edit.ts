/*
 * Edits one waiter of a venue in a panel: the form is filled from the waiter and the account
 * behind it, and saving writes back the picture and, where allowed, the address. OnAccept saves
 * first, then tells what became of a new address, and closes the panel last. Names and phone are
 * shown but not written here, as they belong to the account. Dirty flags decide what is written,
 * so changes that arrive from elsewhere survive in the fields nobody touched.
 */
import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import {
    AbstractControl,
    FormControl,
    FormGroup,
    ReactiveFormsModule,
    ValidationErrors,
    Validators,
} from '@angular/forms';
import { toastService } from '../../../../modules/common/toast-service';
import { dataService } from '../../../../modules/data-service';
import type { Waiter } from '../../../../modules/model/waiter';
import { syncService } from '../../../../modules/sync-service';
import { PanelForm } from '../../../common/panel-form';
import { IonIcon } from '../../../common/staff-icons';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';

/**
 * Stands in the form for "no picture": _Fill puts it in when the waiter has none, and _Save turns
 * it back into null.
 */
const NO_PHOTO = 'assets/image/waiter.png';

const text = () => new FormControl<string | null>(null);
/** The server takes addresses in other letters for the same account. */
const addressOf = (email: string | null | undefined) => email?.trim().toLowerCase() || null;

/** Somebody who works in the venue: the owner invites and removes them, their accounts are their own. */
@Component({
    selector: 'ui-waiter-edit',
    imports: [IonIcon, ReactiveFormsModule, UiImage, UiInput, UiPanelBar],
    templateUrl: './ui-waiter-edit.html',
    styleUrl: '../../timed/timed-editor.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiWaiterEdit extends PanelForm {
    @Input({ required: true }) waiter!: Waiter;

    private readonly _data = inject(dataService);
    private readonly _sync = inject(syncService);
    private readonly _toast = inject(toastService);
    /**
     * Null until the first waiter arrives, so that one goes through Reset like any other new one.
     */
    private _shown: Waiter | null = null;
    /** The address that was invited last. */
    private _invited: string | null = null;

    /**
     * Validators run as soon as a control is built, before the inputs are set. The address is null
     * then, so checkExistingWaiter returns before it needs the place.
     */
    readonly WaiterForm = new FormGroup({
        photo: text(),
        firstname: text(),
        lastname: text(),
        phone: text(),
        email: new FormControl<string | null>(null, [
            Validators.required,
            Validators.email,
            control => this.checkExistingWaiter(control),
        ]),
    });
    protected readonly _form = this.WaiterForm;

    constructor() {
        super();
        this.FollowHeld(
            () => this.waiter,
            waiter => waiter.OnRefresh,
            waiter => this._show(waiter),
        );
        // The account refreshes on its own, and the names and phone come from it. The waiter isn't
        // set yet during construction, hence the question mark.
        this.FollowHeld(
            () => this.waiter?.user,
            user => user.OnRefresh,
            () => this.Refill(),
        );
        // Being online can lapse without any event from the waiter, so the status needs a regular
        // look.
        this.Follow(this._data.Clock.OnTenSecondTick);
    }

    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    get NewWaiter(): boolean {
        return this.waiter.ToInsert;
    }

    /**
     * Pending goes first, whatever IsOnline says; canAddress relies on that to keep the address of
     * an open invitation editable.
     */
    get OnlineStatus(): 'pending' | 'online' | 'offline' {
        if (this.waiter.user?.IsPending) return 'pending';
        return this.waiter.IsOnline ? 'online' : 'offline';
    }

    get CanRemove(): boolean {
        return this.IsOwner && this.waiter.IsValid && !this.NewWaiter;
    }

    /** The address of an active account is its login: whoever changed it here could take the account over. */
    protected get canAddress(): boolean {
        // _Save asks this again, so a dirty field alone never changes the address of an active
        // account.
        return this.IsOwner && (this.NewWaiter || this.OnlineStatus === 'pending');
    }

    protected get title(): string {
        const name = this.waiter.user?.fullname;
        return name || this.tr(this.NewWaiter ? '@place_waiter_newwaiter' : '@place_waiter_anonymous');
    }

    /**
     * The address shown is the waiter's, which may differ from the account's. The reset also makes
     * every field pristine, which _Save depends on.
     */
    protected _Fill(): void {
        const { photo, email, user } = this.waiter;
        this._invited = email;
        const { firstname = null, lastname = null, phone = null } = user ?? {};
        this.WaiterForm.reset({ photo: photo || NO_PHOTO, firstname, lastname, phone, email });
    }

    /**
     * Empty input is left to the required check. The waiter being edited is skipped, or their own
     * address would count as a duplicate; waiters no longer valid don't block an address either.
     */
    checkExistingWaiter({ value }: AbstractControl<string | null>): ValidationErrors | null {
        const email = addressOf(value);
        if (!email || !this.place) return null;
        if (email === addressOf(this.place.user?.email)) return { owner: true };
        const others = this.place.waiters.filter(waiter => waiter !== this.waiter && waiter.IsValid);
        return others.some(waiter => addressOf(waiter.email) === email) ? { exists: true } : null;
    }

    // Saving

    async OnAccept(): Promise<void> {
        const { waiter } = this;
        const email = this.WaiterForm.value.email?.trim() ?? null;
        // Worked out before saving, because a refill meanwhile would overwrite _invited and hide
        // that the address is new.
        const isNew = email !== this._invited;
        if (!(await this.Save())) return;
        if (isNew) await this.OnMailChanged(email ?? '', waiter);
        // The panel may have moved on to another waiter during the waits; that one stays open.
        if (this.waiter === waiter) this.ClosePanel();
    }

    protected async _Save(): Promise<boolean> {
        const { waiter, canAddress } = this;
        const { photo, email } = this.WaiterForm.controls;
        const invites = canAddress && email.dirty;
        // Written only when its turn has come: what is committed meanwhile takes nothing half done along.
        const accepted = await this._data.InTransaction(transaction => {
            if (photo.dirty) waiter.photo = photo.value === NO_PHOTO ? null : photo.value;
            if (invites) waiter.email = waiter.user!.email = email.value?.trim() ?? null;
            // The account goes before the waiter who refers to it.
            transaction.SendCommit(waiter.user!);
            transaction.SendCommit(waiter);
        }, invites);
        // Somebody whom the server has refused works nowhere.
        if (accepted && (waiter.objid || this._isWaiting)) this.place.AddWaiter(waiter);
        return accepted;
    }

    /** The server sends the mail when it has the change. It has told already when it refused that. */
    async OnMailChanged(newmail: string, { user } = this.waiter): Promise<void> {
        const isTaken = !user!.InCommit && addressOf(user!.email) === addressOf(newmail);
        if (!isTaken && !this._isWaiting) return;
        const message = isTaken ? '@user_data_email_changed_message' : '@user_data_email_later_message';
        await this._alert.Tell(this.tr('@user_data_email_changed_title'), this.tr(message, [newmail]));
    }

    /** The server could not be reached yet. */
    private get _isWaiting(): boolean {
        // Counts whatever waits to be sent, not just changes to this waiter.
        return this._sync.Changes.length > 0;
    }

    async OnActivate(): Promise<void> {
        const email = this.waiter.user?.email ?? '';
        if (!this.view.IsOnline) return this._toast.ShowAlert('danger', this.tr('@service_request_error_4'));
        // Without success it ends here, and no sent mail is announced.
        if (!(await this._data.DoActivate(email))) return;
        const [title, message] = ['@user_activation_mail_sent_title', '@user_activation_mail_sent_message'];
        await this._alert.Tell(this.tr(title), this.tr(message, [email]), true);
    }

    async OnRemove(): Promise<void> {
        const { waiter } = this;
        // Who was invited has no name before they type it.
        const name = waiter.user?.fullname || waiter.email || this.tr('@place_waiter_anonymous');
        const [title, message] = ['@place_waiter_delete_confirm', '@place_waiter_delete_message'];
        if (!(await this._alert.Ask(this.tr(title), this.tr(message, [name])))) return;
        waiter.status = 'DE';
        // Not awaited: the panel closes without waiting for the server's answer.
        void waiter.DoCommit();
        this.MarkUnchanged();
        this.ClosePanel();
    }

    /**
     * A refresh of the waiter already shown only refills the form; another waiter resets it.
     */
    private _show(waiter: Waiter): void {
        if (waiter === this._shown) return this.Refill();
        this._shown = waiter;
        this.Reset();
    }
}
