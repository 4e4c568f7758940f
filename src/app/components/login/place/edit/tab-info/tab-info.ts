/*
 * Edits a venue and its payment account in two form groups that are saved together. _Fill copies
 * the venue into the forms and starts two questions to the server, about the certificate and about
 * the account; their answers arrive later in the signals of `holder` and `check`. Whether saving
 * is possible is worked out from the forms and these signals at each read. Saving first writes the
 * changes into the venue and then commits it, so nothing typed reaches the venue before that.
 */
import { ChangeDetectionStrategy, Component, ElementRef, EventEmitter, Input, Output, inject } from '@angular/core';
import { AbstractControl, FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { merge } from 'rxjs';
import { AppConstants } from '../../../../../app-constants';
import { toastService } from '../../../../../modules/common/toast-service';
import { dataService } from '../../../../../modules/data-service';
import { ServiceRequests } from '../../../../../modules/data/service-requests';
import type { Place } from '../../../../../modules/model/place';
import type { User } from '../../../../../modules/model/user';
import { EditForm } from '../../../../common/edit-form';
import { IonIcon } from '../../../../common/staff-icons';
import { UiAddress } from '../../../../common/ui-address/ui-address';
import { UiImage } from '../../../../common/ui-image/ui-image';
import { UiInput } from '../../../../common/ui-input/ui-input';
import { KbInput } from '../../../../common/ui-keyboard/kb-input';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import type { PickerOption } from '../../../../common/ui-picker/picker-option';
import { UiPicker } from '../../../../common/ui-picker/ui-picker';
import { UiTextarea } from '../../../../common/ui-textarea/ui-textarea';
import { ACTIVITIES } from './activities';
import { CertificateHolder } from './certificate-holder';
import { askMinimum } from './ask-minimum';
import { PaypalCheck } from './paypal-check';
import { writePaypal, writeVenue } from './save-venue';
import { LINK_FIELDS, PRINT_CHECKS, WORK_CHECKS } from './sections';
import { UiCertificate } from './ui-certificate';
import { UiMenuFile } from './ui-menu-file';
import { UiPaypalAccount } from './ui-paypal-account';
import { Link, fillVenueForm, isFiscalComplete, venueForm } from './venue-form';

const required = () => new FormControl<string | null>(null, Validators.required);

/** The data of a venue, and the options that govern how it sells. A new venue is created here. */
@Component({
    selector: 'ui-tab-info',
    imports: [
        IonIcon,
        KbInput,
        ReactiveFormsModule,
        UiAddress,
        UiCertificate,
        UiImage,
        UiInput,
        UiMenuFile,
        UiPanelBar,
        UiPaypalAccount,
        UiPicker,
        UiTextarea,
    ],
    templateUrl: './tab-info.html',
    styleUrls: ['../settings-page.css', './tab-info.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabInfo extends EditForm {
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;
    /** It has come into view. Pages stay open for months, and the certificate may have expired since the last time. */
    @Input() set active(active: boolean) {
        // Cheap to repeat: Read asks the server only about another file, on another day or after a
        // question without an answer.
        if (active) void this.holder.Read(this.controls.pemcert.value);
    }
    /** The person is done, with or without changes. */
    @Output('onClose') readonly closed = new EventEmitter<void>();

    private readonly _data = inject(dataService);
    private readonly _requests = inject(ServiceRequests);
    private readonly _toast = inject(toastService);
    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    readonly PlaceForm = venueForm();
    readonly PaypalForm = new FormGroup({ email: required(), firstname: required(), lastname: required() });
    protected readonly _form = new FormGroup({ place: this.PlaceForm, paypal: this.PaypalForm });
    protected readonly controls = this.PlaceForm.controls;
    /**
     * Both helpers take `_requests` when the fields are set up, so that field has to stay above
     * them.
     */
    readonly holder = new CertificateHolder(this._requests);
    readonly check = new PaypalCheck(this._requests);
    protected readonly rates = [
        { rate: AppConstants.TaxRate1, id: 'rate1', text: '@place_input_taxrate_1' },
        { rate: AppConstants.TaxRate2, id: 'rate2', text: '@place_input_taxrate_2' },
        { rate: AppConstants.TaxRate3, id: 'rate3', text: '@place_input_taxrate_3' },
    ];
    protected readonly printing = PRINT_CHECKS;
    protected readonly working = WORK_CHECKS;
    protected readonly links = LINK_FIELDS;

    constructor() {
        super();
        this._JoinVote();
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PLACE'),
            () => this.Refill(),
        );
        this.Follow(merge(this.view.OnTheme, this.view.OnKiosk, this._form.events));
        this.Follow(this._form.events, () => this._NameMissing());
        // Typing another account than the one last checked turns the result to RESET; typing the
        // old one again brings its result back without a question.
        this.Follow(this.PaypalForm.valueChanges, () => this.check.Typed(this.PaypalForm.getRawValue()));
        // The activities carry translated texts that are made in _Fill, so another language calls
        // for filling anew.
        this.Follow(this._lang.OnSetLanguage, () => this.Refill());
        this.Follow(this.view.OnOnline, () => void this.holder.Read(this.controls.pemcert.value));
    }

    /**
     * The order matters: OnCompanyChanged, OnCheckConfig and Read look at controls that
     * fillVenueForm has just set, and OnCheckPayPal reads the account form after its reset. The
     * two questions to the server are not awaited, so the form can be used meanwhile.
     */
    protected _Fill(): void {
        const { activity, paypal } = this.place;
        this._activities = ACTIVITIES.map(value => ({ value, text: this.tr(`@place_activity_${value}`) }));
        // A stored activity that is not in the list becomes null, which a person then has to
        // replace before saving.
        fillVenueForm(this.PlaceForm, this.place, this._activities.find(({ value }) => value === activity) ?? null);
        this.OnCompanyChanged();
        this.OnCheckConfig();
        void this.holder.Read(this.controls.pemcert.value);
        // A venue without an account is offered the details of the user. They are a proposal:
        // _savePaypal writes them only if payments are switched on.
        const { email, firstname, lastname } = paypal ?? this.user;
        this.PaypalForm.reset({ email, firstname, lastname });
        void this.OnCheckPayPal();
    }

    // The business

    get SupportedActivities(): PickerOption[] {
        return this._activities;
    }
    private _activities: PickerOption[] = [];

    /** Only a person names an activity. */
    OnCompanyChanged(): void {
        const { activity, company } = this.controls;
        activity.setValidators(company.value ? null : hasPick);
        activity.updateValueAndValidity();
    }

    /** The fields stand far apart: the last one that holds up the venue says so. */
    private _NameMissing(): void {
        // With two invalid controls nothing is marked, with one it is touched. Marking raises
        // another form event and so calls this again, but the control is no longer untouched then,
        // which ends it.
        const [last, ...others] = Object.values(this.controls).filter(({ invalid }) => invalid);
        if (this.IsChanged && last?.untouched && !others.length) last.markAsTouched();
    }

    /** The tax office can be told of tickets. */
    get FiscalInformation(): boolean {
        return isFiscalComplete(this.PlaceForm.getRawValue());
    }

    get PemTest(): boolean {
        return this.holder.Matches(this.controls.business.value, this.controls.taxid.value);
    }

    /** The owner may insist on a certificate that names somebody else, never on one that can't sign. */
    get CanForcePem(): boolean {
        // Only null, no answer, falls through to the right side: a certificate that was already
        // stored may then be insisted on, a newly chosen one not. With `||` a certificate that
        // can't sign would pass as well.
        return this.holder.CanSign() ?? !this.controls.pemcert.dirty;
    }

    // How the venue works

    /** Guests order by themselves only where somebody brings it, or calls them when it is ready. */
    OnCheckConfig(): void {
        const { optionQrOrders, optionTableService, optionTrackTicket } = this.controls;
        if (optionTableService.value || optionTrackTicket.value) {
            optionQrOrders.enable();
            return;
        }
        if (optionQrOrders.value) {
            optionQrOrders.setValue(false);
            // Without the mark writeVenue would pass over the cleared option and the venue would
            // go on taking guests' orders.
            optionQrOrders.markAsDirty();
        }
        optionQrOrders.disable();
    }

    /** Nobody can tell who is at a venue that is nowhere on the map. */
    get IsOpenToAll(): boolean {
        const { optionQrOrders, address } = this.controls;
        // A missing coordinate gives NaN and '0' gives 0; both count as no place on the map. A
        // single coordinate such as '41.6' is enough to answer false.
        return optionQrOrders.value && !Number(address.value?.latitude) && !Number(address.value?.longitude);
    }

    MinimumAmount(target: 'amountCreditCard' | 'amountPaypal'): number {
        return Number(this.controls[target].value);
    }

    async OnChangeMinimumAmount(target: 'amountCreditCard' | 'amountPaypal'): Promise<void> {
        const control = this.controls[target];
        const amount = await askMinimum(this._alert, this._lang, control.value);
        // Null is the cancel button: the control keeps its value and stays clean. The amount '0'
        // is a real answer and is written.
        if (amount === null) return;
        control.setValue(amount);
        control.markAsDirty();
    }

    OnOpenPage(key: Link): void {
        const { valid, value } = this.controls[key];
        if (valid && value) window.open(value, '_blank', 'noopener');
    }

    OnSetupAccounts(): void {
        this.view.Tab = 'accounts';
    }

    OnCheckPayPal(): Promise<void> {
        return this.check.Check(this.PaypalForm.getRawValue());
    }

    // Saving

    get CanAcceptChanges(): boolean {
        // PlaceForm covers only the venue's own fields. The account form is judged in _isPayable,
        // so that its required fields hold up nobody who takes no such payments.
        return this.IsChanged && this.PlaceForm.valid && this._isSigning && this._isPayable;
    }

    /** A certificate holds up only who changes something that it has to do with. */
    private get _isSigning(): boolean {
        const { business, taxid, fiscal, pemcert, forcepem, optionSiiEnabled, optionBaiEnabled } = this.controls;
        // Its private key would wait on the device for the network.
        if (pemcert.dirty && pemcert.value?.base64 && !this.view.IsOnline) return false;
        // With incomplete fiscal data writeVenue switches the tax reports off, so no certificate
        // is needed.
        if (!this.FiscalInformation || !(optionSiiEnabled.value || optionBaiEnabled.value)) return true;
        const concerned = [business, taxid, fiscal, pemcert, optionSiiEnabled, optionBaiEnabled];
        if (!concerned.some(({ dirty }) => dirty)) return true;
        return pemcert.value !== null && (this.PemTest || (forcepem.value && this.CanForcePem));
    }

    private get _isPayable(): boolean {
        const { optionPaypal } = this.controls;
        if (!optionPaypal.value) return true;
        const criteria = this.check.Criteria();
        // Who changed nothing about payments is stopped only by an account that was refused; a
        // running check or a missing answer does not hold up, say, a new phone number. Who did
        // change something needs a confirmed account.
        if (!(optionPaypal.dirty || this.PaypalForm.dirty)) return criteria !== 'NONE';
        return criteria === 'NAME' && this.PaypalForm.valid;
    }

    async AcceptChanges(): Promise<void> {
        if (this.user.IsActive) return this._accept();
        const [title, message] = ['@place_edit_error_noactive_title', '@place_edit_error_noactive_message'];
        await this._alert.Tell(this.tr(title), this.tr(message));
    }

    /** Whoever taps the resting button sees what is missing. */
    protected OnAnswers({ target, currentTarget }: Event): void {
        // Without payments the empty fields of the account are not marked as missing.
        const form = this.controls.optionPaypal.value ? this._form : this.PlaceForm;
        if (target !== currentTarget || !this.IsChanged || form.valid) return;
        form.markAllAsTouched();
        // The class that is searched for appears only once the touched fields have been drawn,
        // hence the delay.
        this.Later(0, () => this._element.querySelector('.zb-field.wrong')?.scrollIntoView({ block: 'center' }));
    }

    /** Guests are let in here, and served from the menu. */
    private async _accept(): Promise<void> {
        const { place } = this;
        // Has to be read before saving, which writes the new option into the venue. isServed is a
        // function for the opposite reason: it must look at the venue afterwards.
        const wasOn = place.AcceptQR;
        const isServed = () => !place.AcceptQR || place.IsBarOpen || place.IsKitOpen;
        if ((await this.Save()) && !wasOn && !isServed()) {
            this._toast.ShowAlert('warning', this.tr('@place_both_closed'));
        }
    }

    protected _Save(): Promise<boolean> {
        writeVenue(this.place, this.PlaceForm);
        // An account that is not confirmed is left out while the rest is saved: with the result
        // ERROR a new phone number is committed and the payment record stays as it was.
        if (this.PaypalForm.valid && this.check.Criteria() === 'NAME') this._savePaypal();
        return this.place.DoCommit(!this.place.IsCommited);
    }

    private _savePaypal(): void {
        const isOn = this.controls.optionPaypal.value;
        const isNew = isOn && this.place.paypal?.status !== 'AC';
        // Written when payments start or the account was edited. With payments off, an edited
        // account form passes null, which gives an existing record the status DE.
        if (isNew || this.PaypalForm.dirty) writePaypal(this.place, isOn ? this.PaypalForm.getRawValue() : null);
    }

    // Leaving

    /** The cross and the cancel button. */
    async CancelChanges(): Promise<void> {
        if (!(await this.MayClose())) return;
        // A venue that was never stored has no settings to go back to, so cancelling leads to the
        // venue chooser.
        if (this.place.ToInsert) await this._leave();
        else this.closed.emit();
    }

    get CanRemove(): boolean {
        return !this.place.ToInsert && this.place.status !== 'DE';
    }

    async OnDeletePlace(): Promise<void> {
        // Kept in a local, so that the status and the commit go to the venue that was confirmed,
        // whatever this.place holds after leaving.
        const { place } = this;
        const [title, message] = ['@place_delete_confirm_title', '@place_delete_confirm_message'];
        // Whoever has several venues may be in another one than they think.
        if (!(await this._alert.Ask(this.tr(title), this.tr(message), place.name ?? ''))) return;
        await this._leave();
        place.status = 'DE';
        await place.DoCommit();
    }

    /** Back to the venue chooser. */
    private async _leave(): Promise<void> {
        await this._data.SetPlace(null);
        this.view.View = 'USER';
    }
}

/**
 * The control holds a whole option. Validators.required would accept an object whose value is
 * empty, so this looks at the value inside.
 */
function hasPick({ value }: AbstractControl): { required: true } | null {
    return value?.value ? null : { required: true };
}
