import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    Injector,
    afterNextRender,
    inject,
    signal,
} from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { merge } from 'rxjs';
import { platformService } from '../../../modules/common/platform-service';
import { viewService } from '../../../modules/view-service';
import { AccountForms } from '../../common/account-forms';
import { IonIcon } from '../../common/icons';
import { UiEntryFrame } from '../../common/ui-entry-frame/ui-entry-frame';
import { UiEye } from '../../common/ui-eye/ui-eye';
import { UiInput } from '../../common/ui-input/ui-input';
import { UiNewPassword } from '../../common/ui-new-password/ui-new-password';

type OwnView = 'LOGIN' | 'RECOVER' | 'REGISTER';

/** Lets the staff in: with the session that this device keeps, a password, or a new account. */
@Component({
    selector: 'ui-login',
    imports: [IonIcon, ReactiveFormsModule, UiEntryFrame, UiEye, UiInput, UiNewPassword],
    templateUrl: './login-screen.html',
    styleUrl: './login-screen.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LoginScreen extends AccountForms {
    private readonly _injector = inject(Injector);
    private readonly _host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    protected readonly view = inject(viewService);
    protected readonly platform = inject(platformService);

    protected readonly ownView = signal<OwnView>('LOGIN');
    protected readonly ShowPassword = signal(false);
    protected readonly remember = signal(false);
    private readonly _visible = signal(false);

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
        afterNextRender(() => this._start(), { injector: this._injector });
    }

    /** Each view begins at its top, and whoever can't see it hears what it asks for. */
    private _start(): void {
        this._host.scrollTop = 0;
        this._host.querySelector('h1')?.focus({ preventScroll: true });
    }

    // Resuming

    StartView(): void {
        this.view.View = this._data.place ? 'PLACE' : this._data.user ? 'USER' : 'LOGIN';
        this._visible.set(true);
    }

    private async _RecoverLogin(): Promise<void> {
        await this._resume();
        this.StartView();
        if (this._data.user || this.view.IsOnline) return;
        // The fields clear the error when they appear.
        afterNextRender(() => setTimeout(() => this._fail(true)), { injector: this._injector });
    }

    // Login

    /** Only a refusal says that the account may be known by the older form of its password. */
    protected async _attempt(username: string, password: string): Promise<boolean> {
        const attempt = (single: boolean) => this._data.DoLogin(username, password, this.remember(), single);
        return (await attempt(false)) || (await attempt(true));
    }

    OnLogin(form: FormGroup): void {
        this.resetError();
        form.reset();
        this.view.View = 'USER';
    }

    OnRememberCheck(event: Event): void {
        this.remember.set((event.target as HTMLInputElement).checked);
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
}
