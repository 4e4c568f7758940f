/*
 * Edits the user's photo, names, phone, mail address and language, with delivery addresses and the
 * password in components of their own. Values flow from the user into UserForm through _Fill and
 * back through _Save; the inherited EditForm decides when each happens and whether there are
 * changes to lose. The language goes its own way: it is stored as soon as it is chosen, without
 * waiting for the form to be accepted. Two fields, _given and _email, remember what the form was
 * filled with, so that a real change can be told from a value shown.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import {
    AbstractControl,
    FormControl,
    FormGroup,
    ReactiveFormsModule,
    ValidationErrors,
    Validators,
} from '@angular/forms';
import { dataService } from '../../../modules/data-service';
import type { User } from '../../../modules/model/user';
import { checkAvailable } from '../../common/account-checks';
import { EditForm } from '../../common/edit-form';
import { UiAction } from '../../common/ui-action/ui-action';
import { UiImage } from '../../common/ui-image/ui-image';
import { UiInput } from '../../common/ui-input/ui-input';
import { PickerOption, PickerValue } from '../../common/ui-picker/picker-option';
import { UiPicker } from '../../common/ui-picker/ui-picker';
import { UiDelivery } from './ui-delivery';
import { UiPasswordEdit } from './ui-password-edit';

/**
 * Stands in the form for a missing photo and is turned back into null on saving.
 */
const NO_PHOTO = 'assets/image/user.png';

const text = () => new FormControl<string | null>(null);

/** The account of the person who is logged in. */
@Component({
    selector: 'ui-user-edit',
    imports: [ReactiveFormsModule, UiAction, UiDelivery, UiImage, UiInput, UiPasswordEdit, UiPicker],
    templateUrl: './ui-user-edit.html',
    styleUrl: './ui-user-edit.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiUserEdit extends EditForm {
    @Input({ required: true }) user!: User;
    /** The person is done, with or without changes. */
    @Output('onClose') readonly closed = new EventEmitter<void>();

    private readonly _data = inject(dataService);

    readonly UserForm = new FormGroup({
        language: new FormControl<PickerValue | null>(null, Validators.required),
        photo: text(),
        firstname: text(),
        lastname: text(),
        phonenumber: text(),
        email: new FormControl<string | null>(null, {
            validators: [Validators.required, Validators.email],
            // Angular runs this only after the two checks above have passed, so an empty or
            // malformed address causes no request.
            asyncValidators: control => this.checkAvailableUser(control),
        }),
    });
    protected readonly _form = this.UserForm;
    protected readonly onpassword = signal(false);
    /** The language that the form shows without anybody having chosen it. */
    private _given: string | null = null;
    /** The address of the account, until the server has taken another. */
    private _email: string | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.user,
            user => user.OnRefresh,
            () => this.Refill(),
        );
        this.Follow(this._lang.OnSetLanguage, () => {
            // Read before the form is written to. An untouched form is marked unchanged again
            // after the new language is shown, while one with edits keeps its state.
            const isChanged = this.IsChanged;
            this._showLanguage();
            if (!isChanged) this.MarkUnchanged();
        });
    }

    /**
     * Gives up what was typed and shows the values of the user again.
     */
    LoadUserForm(): void {
        this.Reset();
    }

    protected _Fill(): void {
        const { photo, firstname, lastname, phone: phonenumber, email } = this.user;
        // Set before patchValue, which starts the availability check at once; that check compares
        // with _email and would otherwise ask the server about the account's own address.
        this._email = email;
        this._showLanguage();
        this.UserForm.patchValue({ photo: photo || NO_PHOTO, firstname, lastname, phonenumber, email });
    }

    // Language

    get SupportedLanguages(): PickerOption[] {
        // The array is replaced only by _showLanguage, when the translated names may have changed;
        // building it here would give a new one on every read.
        return this._languages;
    }
    private _languages: PickerOption[] = [];

    /**
     * Null when no language is set or its code is not in the list. A flag of ES gives the classes
     * "fi fi-es fis".
     */
    get LanguageFlag(): string | null {
        const code = this.UserForm.value.language?.value;
        const known = this._lang.GetLanguages().find(({ lang }) => lang === code);
        return known ? `fi fi-${known.flag.toLowerCase()} fis` : null;
    }

    /**
     * Stores a language that was chosen in the picker, which also reports what the form wrote into it: the language of
     * the moment may come from the address of a page.
     */
    UpdateLanguage(): void {
        const code = this.UserForm.value.language?.value as string | undefined;
        // With EN shown and an account in ES, a report of EN ends here. An account without any
        // language goes on, so the shown one is stored for it.
        if (!code || (code === this._given && this.user.lang)) return;
        // Moves on even if nothing is stored below: after a switch from EN to ES, going back to EN
        // counts as a choice.
        this._given = code;
        if (code === this.user.lang) return;
        this.user.lang = code;
        // The page changes its language without waiting for this commit.
        void this.user.DoCommit();
        this._lang.SetLanguage(code);
    }

    private _showLanguage(): void {
        this._languages = this._lang.GetLanguages().map(({ lang, flag }) => ({
            text: this.tr(`@language_${lang}`),
            cssicon: `fi fi-${flag.toLowerCase()}`,
            value: lang,
        }));
        // Set before the form is patched, so that the picker's report of this value is recognised
        // as not chosen.
        this._given = this._lang.GetLanguage(true);
        this.UserForm.patchValue({ language: { text: this.tr(`@language_${this._given}`), value: this._given } });
    }

    // Changes

    checkAvailableUser({ value }: AbstractControl): Promise<ValidationErrors | null> {
        // The address the account already has is accepted without a request.
        return value === this._email ? Promise.resolve(null) : checkAvailable(this._data.Available(value));
    }

    async OnChangesAccept(): Promise<void> {
        const { email } = this.UserForm.getRawValue();
        // Compared before saving, because a refresh of the user refills the form and moves _email
        // to the new address.
        const isNewMail = email !== this._email;
        // A refused save leaves the editor open. Otherwise the notice about the mail is awaited
        // first, so the editor closes only after it.
        if (!(await this.Save())) return;
        if (isNewMail) await this.OnMailChanged(email ?? '');
        this.OnClose();
    }

    protected _Save(): Promise<boolean> {
        const { photo, firstname, lastname, phonenumber, email } = this.UserForm.getRawValue();
        this.user.email = email;
        this.user.photo = photo === NO_PHOTO ? null : photo;
        this.user.firstname = firstname;
        this.user.lastname = lastname;
        this.user.phone = phonenumber;
        // After a refusal user.email already holds the new address, but _email does not. Comparing
        // with _email makes a second try still count as a change of address.
        return this.user.DoCommit(email !== this._email);
    }

    async OnChangesCancel(): Promise<void> {
        if (this.IsChanged) console.log('[EDIT USER] confirm changes lost');
        // When the person wants to keep the changes, nothing is reset and the editor stays open.
        if (!(await this.MayClose())) return;
        this.Reset();
        this.OnClose();
    }

    /** The server sends the mail when it has the change. */
    async OnMailChanged(newmail: string): Promise<true> {
        // Without a connection the change has yet to be sent, so the text for a later mail is
        // used.
        const message = this.view.IsOnline ? '@user_data_email_changed_message' : '@user_data_email_later_message';
        await this._alert.Tell(this.tr('@user_data_email_changed_title'), this.tr(message, [newmail]));
        return true;
    }

    UpdatePasword(): void {
        this.onpassword.set(true);
    }

    OnViewChanged(): void {
        this.Redraw();
    }

    OnClose(): void {
        this.closed.emit();
    }
}
