/*
 * Holds the forms for login, password recovery and registration, together with the requests they
 * send. A subclass supplies the login attempt itself and what happens after success or on the way
 * back. Login, recovery and registration share one gate, so while one of them is running another
 * is dropped, not queued. Outcomes reach the screen through the error signals, the busy state and
 * the offline field.
 */
import { Directive, inject, signal } from '@angular/core';
import { AbstractControl, FormControl, FormGroup, ValidationErrors, Validators } from '@angular/forms';
import { AppConstants } from '../../app-constants';
import { alertService } from '../../modules/common/alert-service';
import { languageSupport } from '../../modules/common/language-support';
import { OneAtATime } from '../../modules/common/one-at-a-time';
import { dataService } from '../../modules/data-service';
import { PASSWORD_LENGTH, checkAvailable, checkConfirmation } from './account-checks';

const LICENCE = 'html/license/license.html';
/** Between the "mail sent" dialog and the form that it leads back to. */
const AFTER_DIALOG_MS = 100;

/**
 * The address and length checks of Angular accept an empty field, so the required check has to
 * come with them.
 */
const text = (...checks: ((control: AbstractControl) => ValidationErrors | null)[]) =>
    new FormControl<string | null>(null, [Validators.required, ...checks]);

/** Logging in, registering and getting a new password, which staff and customers do alike. */
@Directive()
export abstract class AccountForms extends languageSupport {
    protected readonly _data = inject(dataService);
    protected readonly _alert = inject(alertService);

    protected readonly minlength = PASSWORD_LENGTH;
    /** A second tap must not open a second session, nor register an account twice. */
    private readonly _requests = new OneAtATime();
    protected readonly busy = this._requests.isBusy;
    protected readonly recoverError = signal(false);
    private readonly _loginError = signal(false);
    /** The last login got no answer. */
    offline = false;

    readonly LoginForm = new FormGroup({
        username: text(Validators.email),
        password: text(Validators.minLength(PASSWORD_LENGTH)),
    });
    readonly RecoverForm = new FormGroup({ usermail: text(Validators.email) });
    /**
     * The check for equal passwords sits on the group, so it runs again when either field changes.
     * It writes its error on the confirm field and returns null for the group itself.
     */
    readonly RegisterForm = new FormGroup(
        {
            username: new FormControl<string | null>(null, {
                validators: [Validators.required, Validators.email],
                // The arrow function keeps `this`, which the check needs to reach the data
                // service. The licence and password checks are handed over unbound, so they must
                // not use `this`. Angular asks the server only after the two synchronous checks
                // have passed.
                asyncValidators: control => this.checkAvailableUser(control),
            }),
            password: text(Validators.minLength(PASSWORD_LENGTH)),
            confirm: text(Validators.minLength(PASSWORD_LENGTH)),
            licence: new FormControl<boolean | null>(null, [Validators.required, this.checkLicenseAgree]),
        },
        this.checkConfirmPassword,
    );

    protected abstract _attempt(username: string, password: string): Promise<boolean>;

    /** The form has opened a session. */
    abstract OnLogin(form: FormGroup): void;

    /** Back from the form to the login. */
    abstract CloseView(form: FormGroup): void;

    /**
     * The accessors hide a signal, so subclasses and templates use a plain property while a change
     * still triggers drawing without zone.js.
     */
    get loginError(): boolean {
        return this._loginError();
    }
    set loginError(shown: boolean) {
        this._loginError.set(shown);
    }

    /** With the session that the address names, or with the login that this device keeps. */
    protected async _resume(): Promise<void> {
        const token = new URLSearchParams(location.search).get('token');
        try {
            // The stored login is tried when the address has no token or when its token is
            // refused. If the token request throws, the stored login is not tried.
            if (!token || !(await this._data.DoToken(token))) await this._data.DoStored();
        } catch (error) {
            // The error ends here, so a failed resume does not reject and the caller can go on.
            console.error('[LOGIN] could not resume the session', error);
        }
    }

    async doLogin(): Promise<void> {
        await this._requests.Do(async () => {
            const { username, password } = this.LoginForm.value;
            try {
                if (await this._attempt(username ?? '', password ?? '')) this.OnLogin(this.LoginForm);
                else this._fail(false);
            } catch {
                // A request that throws counts as no answer, while an attempt that returns false
                // counts as a refusal.
                this._fail(true);
            }
        });
    }

    /** Enter logs in whatever the fields hold; a button that has the focus keeps its own meaning. */
    protected OnEnter(event: Event): void {
        if (!(event.target instanceof HTMLInputElement)) return;
        // Stops the browser from submitting the form by itself, also for the repeats of a held
        // key, which are then ignored below.
        event.preventDefault();
        if (!(event as KeyboardEvent).repeat) void this.doLogin();
    }

    protected _fail(offline: boolean): void {
        this.offline = offline;
        this.loginError = true;
    }

    resetError(): void {
        this.loginError = false;
    }

    async doRecover(): Promise<void> {
        await this._requests.Do(async () => {
            const email = this.RecoverForm.value.usermail ?? '';
            const isSent = await this._data.DoRecover(email);
            // Set on both outcomes, so a successful try clears the error of an earlier one. The
            // gate stays closed until EmailSentAlert has finished.
            this.recoverError.set(!isSent);
            if (isSent) await this.EmailSentAlert(email);
        });
    }

    async EmailSentAlert(email: string): Promise<void> {
        await this._alert.Tell(this.tr('@recover_email_sent'), `${this.tr('@recover_email_check')}:`, true, email);
        await new Promise(resolve => setTimeout(resolve, AFTER_DIALOG_MS));
        this.CloseView(this.RecoverForm);
    }

    async doRegister(): Promise<void> {
        await this._requests.Do(async () => {
            const { username, password } = this.RegisterForm.value;
            if (await this._data.DoRegister(username ?? '', password ?? '')) this.OnLogin(this.RegisterForm);
        });
    }

    checkAvailableUser({ value }: AbstractControl): Promise<ValidationErrors | null> {
        // The key marks an address that is taken: an answer of false gives { available: true },
        // while true and null both give no error.
        return checkAvailable(this._data.Available(value));
    }

    checkConfirmPassword(group: AbstractControl): null {
        return checkConfirmation(group);
    }

    checkLicenseAgree({ value }: AbstractControl): ValidationErrors | null {
        // Angular's required check accepts false, so a box that was ticked and then cleared is
        // caught only here.
        return value === true ? null : { license: true };
    }

    ShowLicence(event: Event): void {
        event.preventDefault();
        window.open(AppConstants.homeURL + LICENCE, '_blank', 'noopener');
    }
}
