import { ChangeDetectionStrategy, Component, EventEmitter, Input, OnInit, Output, inject, signal } from '@angular/core';
import {
    AbstractControl,
    FormControl,
    FormGroup,
    ReactiveFormsModule,
    ValidationErrors,
    Validators,
} from '@angular/forms';
import { addIcons } from 'ionicons';
import { keyOutline } from 'ionicons/icons';
import { alertService } from '../../../modules/common/alert-service';
import { languageSupport } from '../../../modules/common/language-support';
import { dataService } from '../../../modules/data-service';
import type { User } from '../../../modules/model/user';
import { viewService } from '../../../modules/view-service';
import { checkAvailable } from '../../common/account-checks';
import { UiAction } from '../../common/ui-action/ui-action';
import { UiImage } from '../../common/ui-image/ui-image';
import { UiInput } from '../../common/ui-input/ui-input';
import { PickerOption, PickerValue } from '../../common/ui-picker/picker-option';
import { UiPicker } from '../../common/ui-picker/ui-picker';
import { UiDelivery } from './ui-delivery';
import { UiPasswordEdit } from './ui-password-edit';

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
export class UiUserEdit extends languageSupport implements OnInit {
    @Input({ required: true }) user!: User;
    /** The person is done, with or without changes. */
    @Output('onClose') readonly closed = new EventEmitter<void>();

    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    protected readonly view = inject(viewService);

    readonly UserForm = new FormGroup({
        language: new FormControl<PickerValue | null>(null, Validators.required),
        photo: text(),
        firstname: text(),
        lastname: text(),
        phonenumber: text(),
        email: new FormControl<string | null>(null, {
            validators: [Validators.required, Validators.email],
            asyncValidators: control => this.checkAvailableUser(control),
        }),
    });
    protected readonly onpassword = signal(false);
    protected readonly busy = signal(false);
    /** The language that the form shows without anybody having chosen it. */
    private _given: string | null = null;
    /** The address of the account, until the server has taken another. */
    private _email: string | null = null;

    constructor() {
        super();
        addIcons({ keyOutline });
        this.Follow(this._lang.OnSetLanguage, () => this._keepingChanges(() => this._showLanguage()));
    }

    ngOnInit(): void {
        this.LoadUserForm();
        this.Follow(this.user.OnRefresh, () => {
            if (!this.UserForm.dirty) this.LoadUserForm();
        });
    }

    LoadUserForm(): void {
        const { photo, firstname, lastname, phone: phonenumber, email } = this.user;
        this._email = email;
        this._showLanguage();
        this.UserForm.patchValue({ photo: photo || NO_PHOTO, firstname, lastname, phonenumber, email });
        this._unchanged();
    }

    // Language

    get SupportedLanguages(): PickerOption[] {
        return this._languages;
    }
    private _languages: PickerOption[] = [];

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
        if (!code || (code === this._given && this.user.lang)) return;
        this._given = code;
        if (code === this.user.lang) return;
        this.user.lang = code;
        void this.user.DoCommit();
        this._lang.SetLanguage(code);
    }

    private _showLanguage(): void {
        this._languages = this._lang.GetLanguages().map(({ lang, flag }) => ({
            text: this.tr(`@language_${lang}`),
            cssicon: `fi fi-${flag.toLowerCase()}`,
            value: lang,
        }));
        this._given = this._lang.GetLanguage(true);
        this.UserForm.patchValue({ language: { text: this.tr(`@language_${this._given}`), value: this._given } });
    }

    // Changes

    checkAvailableUser({ value }: AbstractControl): Promise<ValidationErrors | null> {
        return value === this._email ? Promise.resolve(null) : checkAvailable(this._data.Available(value));
    }

    async OnChangesAccept(): Promise<void> {
        if (this.busy()) return;
        const { photo, firstname, lastname, phonenumber, email } = this.UserForm.getRawValue();
        const isNewMail = email !== this._email;
        this.user.email = email;
        this.user.photo = photo === NO_PHOTO ? null : photo;
        this.user.firstname = firstname;
        this.user.lastname = lastname;
        this.user.phone = phonenumber;
        this.busy.set(true);
        const isAccepted = await this.user.DoCommit(isNewMail);
        this.busy.set(false);
        if (!isAccepted) return;
        this._unchanged();
        if (isNewMail) await this.OnMailChanged(email ?? '');
        this.OnClose();
    }

    async OnChangesCancel(): Promise<void> {
        if (this.UserForm.dirty) {
            console.log('[EDIT USER] confirm changes lost');
            const [title, message] = ['@changes_lost_confirm_tittle', '@changes_lost_confirm_message'];
            if (!(await this._alert.Ask(this.tr(title), this.tr(message)))) return;
        }
        this.LoadUserForm();
        this.OnClose();
    }

    /** The server sends the mail when it has the change. */
    async OnMailChanged(newmail: string): Promise<true> {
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

    /** The fields report what the form wrote into them, some of them only after they are drawn. */
    private _unchanged(): void {
        this.UserForm.markAsPristine();
        setTimeout(() => {
            this.UserForm.markAsPristine();
            this.Redraw();
        });
    }

    private _keepingChanges(work: () => void): void {
        const isChanged = this.UserForm.dirty;
        work();
        if (!isChanged) this._unchanged();
    }
}
