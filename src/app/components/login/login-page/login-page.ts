import { ChangeDetectionStrategy, Component, Input, effect, inject, signal, viewChild } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import type { Place } from '../../../modules/model/place';
import type { User } from '../../../modules/model/user';
import { viewService } from '../../../modules/view-service';
import { UiVisibleComponent } from '../../common/ui-visible/ui-visible-component';
import { LoginScreen } from '../login-screen/login-screen';
import { PlaceScreen } from '../place-screen/place-screen';
import { UserScreen } from '../user-screen/user-screen';

const AHEAD_MS = 500;

/** Shows the login, the venue chooser or the venue. Each is made when it is first seen, and then only hidden. */
@Component({
    selector: 'login-access',
    imports: [LoginScreen, PlaceScreen, UiVisibleComponent, UserScreen],
    templateUrl: './login-page.html',
    styleUrl: './login-page.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LoginPage extends languageSupport {
    @Input() user: User | null = null;
    @Input() place: Place | null = null;

    protected readonly view = inject(viewService);
    /** The code of the next screens may load: a session that resumes needs it at once, a first visit the form first. */
    protected readonly ahead = signal(new URLSearchParams(location.search).has('token'));
    private readonly _login = viewChild(LoginScreen);
    private readonly _shown = signal<ReadonlySet<string>>(new Set());

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged);
        effect(ended => {
            if (!this._login()?.IsVisible) return;
            const timer = setTimeout(() => this.ahead.set(true), AHEAD_MS);
            ended(() => clearTimeout(timer));
        });
    }

    SetVisible(key: string): void {
        this._shown.update(shown => new Set(shown).add(key));
    }

    IsVisible(key: string): boolean {
        return this._shown().has(key);
    }
}
