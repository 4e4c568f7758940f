import { ChangeDetectionStrategy, Component, Input, inject, signal } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import type { Place } from '../../../modules/model/place';
import type { User } from '../../../modules/model/user';
import { viewService } from '../../../modules/view-service';
import { UiVisibleComponent } from '../../common/ui-visible/ui-visible-component';
import { LoginScreen } from '../login-screen/login-screen';
import { PlaceScreen } from '../place-screen/place-screen';
import { UserScreen } from '../user-screen/user-screen';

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
    private readonly _shown = signal<ReadonlySet<string>>(new Set());

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged);
    }

    SetVisible(key: string): void {
        this._shown.update(shown => new Set(shown).add(key));
    }

    IsVisible(key: string): boolean {
        return this._shown().has(key);
    }
}
