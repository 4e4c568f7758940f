import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    Input,
    effect,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { insist } from '../../../modules/common/insist';
import { languageSupport } from '../../../modules/common/language-support';
import { overlayService } from '../../../modules/common/overlay-service';
import type { Place } from '../../../modules/model/place';
import type { User } from '../../../modules/model/user';
import { viewService } from '../../../modules/view-service';
import { UiLate } from '../../common/ui-late/ui-late';
import { UiVisibleComponent } from '../../common/ui-visible/ui-visible-component';
import { FIRST_PANELS } from '../place/shell/first-panels';
import { LoginScreen } from '../login-screen/login-screen';

const AHEAD_MS = 500;
/** The next screen stands by then. */
const FOCUS_MS = 100;

/** Shows the login, the venue chooser or the venue. Each is made when it is first seen, and then only hidden. */
@Component({
    selector: 'login-access',
    imports: [LoginScreen, UiLate, UiVisibleComponent],
    templateUrl: './login-page.html',
    styleUrl: './login-page.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LoginPage extends languageSupport {
    @Input() user: User | null = null;
    @Input() place: Place | null = null;

    private readonly _overlays = inject(overlayService);
    protected readonly view = inject(viewService);
    protected readonly screens = {
        user: () => import('../user-screen/user-screen').then(file => file.UserScreen),
        place: () => import('../place/shell/place-screen').then(file => file.PlaceScreen),
    };
    private readonly _host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private _view = this.view.View;
    private readonly _login = viewChild(LoginScreen);
    private readonly _shown = signal<ReadonlySet<string>>(new Set());

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged, () => this._followView());
        // A session that resumes needs the next screens at once, a first visit the form first.
        if (new URLSearchParams(location.search).has('token')) void this._loadAhead();
        else {
            effect(ended => {
                if (!this._login()?.IsVisible) return;
                const timer = this.Later(AHEAD_MS, () => void this._loadAhead());
                ended(() => timer.unsubscribe());
            });
        }
    }

    SetVisible(key: string): void {
        this._shown.update(shown => new Set(shown).add(key));
    }

    IsVisible(key: string): boolean {
        return this._shown().has(key);
    }

    /** The focus goes with the screen that is left: whoever can't see the next one hears its name. */
    private _followView(): void {
        if (this.view.View === this._view) return;
        this._view = this.view.View;
        this.Later(FOCUS_MS, () => {
            const screen = this._host.querySelector<HTMLElement>(':scope > section:not([hidden])');
            if (!screen?.contains(document.activeElement)) screen?.focus({ preventScroll: true });
        });
    }

    /** One after the other: what is needed sooner must not share the line with the rest. */
    private async _loadAhead(): Promise<void> {
        await Promise.all([insist<unknown>(this.screens.user), insist<unknown>(this.screens.place)]);
        for (const load of Object.values(FIRST_PANELS)) await insist<unknown>(load);
        await this._overlays.LoadAhead();
    }
}
