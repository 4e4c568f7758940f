import { ChangeDetectionStrategy, Component, Injector, afterNextRender, inject, signal } from '@angular/core';
import {
    AbstractControl,
    FormControl,
    FormGroup,
    ReactiveFormsModule,
    ValidationErrors,
    Validators,
} from '@angular/forms';
import { merge } from 'rxjs';
import { AppConstants } from '../../../app-constants';
import { alertService } from '../../../modules/common/alert-service';
import { languageSupport } from '../../../modules/common/language-support';
import { dataService } from '../../../modules/data-service';
import { viewService } from '../../../modules/view-service';
import { PASSWORD_LENGTH, checkAvailable, checkConfirmation } from '../../common/account-checks';
import { IonIcon } from '../../common/icons';
import { UiEntryFrame } from '../../common/ui-entry-frame/ui-entry-frame';
import { UiEye } from '../../common/ui-eye/ui-eye';
import { UiInput } from '../../common/ui-input/ui-input';

type OwnView = 'LOGIN' | 'RECOVER' | 'REGISTER';

const LICENCE = 'html/license/license.html';
/** Between the "mail sent" dialog and the form that it leads back to. */
const AFTER_DIALOG_MS = 100;

const text = (...checks: ((control: AbstractControl) => ValidationErrors | null)[]) =>
    new FormControl<string | null>(null, [Validators.required, ...checks]);

/** Lets the staff in: with the session that this device keeps, a password, or a new account. */
@Component({
    selector: 'ui-login',
    imports: [IonIcon, ReactiveFormsModule, UiEntryFrame, UiEye, UiInput],
    templateUrl: './login-screen.html',
    styleUrl: './login-screen.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LoginScreen extends languageSupport {
    private readonly _data = inject(dataService);
    private readonly _alert = inject(alertService);
    private readonly _injector = inject(Injector);
    protected readonly view = inject(viewService);

    protected readonly minlength = PASSWORD_LENGTH;
    protected readonly ownView = signal<OwnView>('LOGIN');
    protected readonly busy = signal(false);
    protected readonly recoverError = signal(false);
    protected readonly ShowPassword = signal(false);
    protected readonly ShowPassword1 = signal(false);
    protected readonly ShowPassword2 = signal(false);
    private readonly _visible = signal(false);
    private readonly _loginError = signal(false);
    private _remember = false;

    readonly LoginForm = new FormGroup({
        username: text(Validators.email),
        password: text(Validators.minLength(PASSWORD_LENGTH)),
    });
    readonly RecoverForm = new FormGroup({ usermail: text(Validators.email) });
    readonly RegisterForm = new FormGroup(
        {
            username: new FormControl<string | null>(null, {
                validators: [Validators.required, Validators.email],
                asyncValidators: control => this.checkAvailableUser(control),
            }),
            password: text(Validators.minLength(PASSWORD_LENGTH)),
            confirm: text(Validators.minLength(PASSWORD_LENGTH)),
            licence: new FormControl<boolean | null>(null, [Validators.required, this.checkLicenseAgree]),
        },
        this.checkConfirmPassword,
    );

    /** The last login got no answer. */
    offline = false;

    constructor() {
        super();
        this.view.Kiosk = false;
        if (this.view.View === 'LOGIN') void this._RecoverLogin();
        this.Follow(merge(this.view.OnViewChanged, this.view.OnKiosk));
    }

    get IsVisible(): boolean {
        return this._visible();
    }

    set View(view: OwnView) {
        this.ownView.set(view);
    }

    // Resuming

    StartView(): void {
        this.view.View = this._data.place ? 'PLACE' : this._data.user ? 'USER' : 'LOGIN';
        this._visible.set(true);
    }

    private async _RecoverLogin(): Promise<void> {
        const token = new URLSearchParams(location.search).get('token');
        try {
            if (!token || !(await this._data.DoToken(token))) await this._data.DoStored();
        } catch (error) {
            console.error('[LOGIN] could not resume the session', error);
        }
        this.StartView();
        if (this._data.user || this.view.IsOnline) return;
        // The fields clear the error when they appear.
        afterNextRender(() => setTimeout(() => this._fail(true)), { injector: this._injector });
    }

    // Login

    get loginError(): boolean {
        return this._loginError();
    }
    set loginError(shown: boolean) {
        this._loginError.set(shown);
    }

    async doLogin(): Promise<void> {
        await this._once(async () => {
            if (await this._doLogin()) this.OnLogin(this.LoginForm);
        });
    }

    /** Only a refusal says that the account may be known by the older form of its password. */
    private async _doLogin(): Promise<boolean> {
        const { username, password } = this.LoginForm.value;
        const attempt = (single: boolean) => this._data.DoLogin(username ?? '', password ?? '', this._remember, single);
        try {
            if ((await attempt(false)) || (await attempt(true))) return true;
            this._fail(false);
        } catch {
            this._fail(true);
        }
        return false;
    }

    private _fail(offline: boolean): void {
        this.offline = offline;
        this.loginError = true;
    }

    resetError(): void {
        this.loginError = false;
    }

    OnLogin(form: FormGroup): void {
        this.resetError();
        form.reset();
        this.view.View = 'USER';
    }

    /** Enter logs in whatever the fields hold; a button that has the focus keeps its own meaning. */
    protected OnEnter(event: Event): void {
        if (!(event.target instanceof HTMLInputElement)) return;
        event.preventDefault();
        if (!(event as KeyboardEvent).repeat) void this.doLogin();
    }

    OnRememberCheck(event: Event): void {
        this._remember = (event.target as HTMLInputElement).checked;
    }

    /** A device with a keyboard of its own on the screen doesn't take the choice. */
    protected OnKioskCheck(event: Event): void {
        const toggle = event.target as HTMLInputElement;
        this.view.Kiosk = toggle.checked;
        toggle.checked = this.view.Kiosk;
    }

    OnShowPassword(): void {
        this.ShowPassword.update(shown => !shown);
    }
    OnShowPassword1(): void {
        this.ShowPassword1.update(shown => !shown);
    }
    OnShowPassword2(): void {
        this.ShowPassword2.update(shown => !shown);
    }

    // The other views

    OpenRecover(): void {
        this.recoverError.set(false);
        this.View = 'RECOVER';
    }

    OpenRegister(): void {
        this.View = 'REGISTER';
    }

    CloseView(form: FormGroup): void {
        form.reset();
        this.View = 'LOGIN';
    }

    async doRecover(): Promise<void> {
        await this._once(async () => {
            const email = this.RecoverForm.value.usermail ?? '';
            const isSent = await this._data.DoRecover(email);
            this.recoverError.set(!isSent);
            if (isSent) await this.EmailSentAlert(email);
        });
    }

    async EmailSentAlert(email: string): Promise<void> {
        await this._alert.Tell(this.tr('@recover_email_sent'), `${this.tr('@recover_email_check')}: ${email}`, true);
        await new Promise(resolve => setTimeout(resolve, AFTER_DIALOG_MS));
        this.CloseView(this.RecoverForm);
    }

    async doRegister(): Promise<void> {
        await this._once(async () => {
            const { username, password } = this.RegisterForm.value;
            if (await this._data.DoRegister(username ?? '', password ?? '')) this.OnLogin(this.RegisterForm);
        });
    }

    checkAvailableUser({ value }: AbstractControl): Promise<ValidationErrors | null> {
        return checkAvailable(this._data.Available(value));
    }

    checkConfirmPassword(group: AbstractControl): null {
        return checkConfirmation(group);
    }

    checkLicenseAgree({ value }: AbstractControl): ValidationErrors | null {
        return value === true ? null : { license: true };
    }

    ShowLicence(event: Event): void {
        event.preventDefault();
        window.open(AppConstants.homeURL + LICENCE, '_blank', 'noopener');
    }

    /** One request at a time: a second tap must not open a second session, nor register an account twice. */
    private async _once(work: () => Promise<void>): Promise<void> {
        if (this.busy()) return;
        this.busy.set(true);
        try {
            await work();
        } finally {
            this.busy.set(false);
        }
    }
}
