/*
 * Leads a customer through greeting, login, recovery and registration, with one signal for the
 * page shown and another for the user. On start it tries to resume a session; a session found
 * there ends in OnLogin, which fills the user and returns to the greeting. The forms and the
 * account data come from the base class.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { FormGroup, FormsModule, ReactiveFormsModule } from '@angular/forms';
import type { User } from '../../../modules/model/user';
import { viewService } from '../../../modules/view-service';
import { AccountForms } from '../../common/account-forms';
import { IonIcon } from '../../common/icons';
import { UiImage } from '../../common/ui-image/ui-image';
import { UiInput } from '../../common/ui-input/ui-input';
import { UiLanguage } from '../../common/ui-language/ui-language';
import { UiNewPassword } from '../../common/ui-new-password/ui-new-password';
import { UiLate } from '../../common/ui-late/ui-late';
import { UiTitleBar } from '../../common/ui-title-bar/ui-title-bar';
import { confirmedLogout } from '../../login/confirmed-logout';
import { loadUserEdit } from '../../login/load-user-edit';
import { SidePanel } from '../../common/side-panel';

/**
 * The pages within this component, apart from the application's own views in the view service.
 */
type OwnView = 'INTRO' | 'LOGIN' | 'RECOVER' | 'REGISTER';

/** Greets a customer of home delivery, who may stay a guest, log in or register. */
@Component({
    selector: 'dv-login',
    imports: [
        FormsModule,
        IonIcon,
        ReactiveFormsModule,
        UiImage,
        UiInput,
        UiLanguage,
        UiLate,
        UiNewPassword,
        UiTitleBar,
        SidePanel,
    ],
    templateUrl: './dv-login.html',
    styleUrls: ['../../common/side-panel.css', './dv-login.css'],
    host: { '[class.mobile]': 'view.Mobile' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LoginScreen extends AccountForms {
    protected readonly view = inject(viewService);
    protected readonly _view = signal<OwnView>('INTRO');
    protected readonly _edit = signal(false);
    protected readonly _user = signal<User | null>(null);
    /**
     * Kept as a member because a template reaches only members of its component, not imports.
     */
    protected readonly loadUserEdit = loadUserEdit;
    protected readonly DoLogout = confirmedLogout();
    protected readonly closeEdit = () => this._edit.set(false);
    protected _address = '';

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged);
        void this._RecoverLogin();
        // The user is passed as a function, since there is none yet when the constructor runs and
        // one may come later.
        this.FollowHeld(
            () => this._user(),
            user => user.OnRefresh,
        );
    }

    /** What the customer has typed meanwhile stays, unless a session was found. */
    private async _RecoverLogin(): Promise<void> {
        // The session can be judged only after this has finished.
        await this._resume();
        if (this._data.session) this.OnLogin(this.LoginForm);
    }

    OnLogin(form: FormGroup): void {
        this.resetError();
        // Clears what was typed, the password included, before the page changes.
        form.reset();
        this._user.set(this._data.user);
        this._view.set('INTRO');
    }

    OnRecover(): void {
        // An error from an earlier attempt would otherwise greet the customer on opening the page.
        this.recoverError.set(false);
        this._view.set('RECOVER');
    }

    CloseView(form: FormGroup): void {
        form.reset();
        // Closing goes one step back: from the login to the greeting, from any other form to the
        // login.
        this._view.set(form === this.LoginForm ? 'INTRO' : 'LOGIN');
    }

    /** Staff start with a page of their own: this one is that of a customer. */
    OnPosAccess(): void {
        // Resolved against the base address of the document: with a base path of /shop/ this leads
        // to /shop/index. It loads a new page, so the state held here is lost.
        location.assign(new URL('index', document.baseURI));
    }

    protected _attempt(username: string, password: string): Promise<boolean> {
        return this._data.DoLogin(username, password, true, false);
    }
}
