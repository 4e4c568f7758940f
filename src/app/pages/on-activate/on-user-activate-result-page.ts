import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { UiAccountResult } from '../../components/login/ui-account-result/ui-account-result';
import { languageSupport } from '../../modules/common/language-support';

/** Says how the activation of an account ended; opened from its e-mail. */
@Component({
    selector: 'on-activate-page',
    imports: [UiAccountResult],
    templateUrl: './on-user-activate-result-page.html',
    styleUrl: './on-user-activate-result-page.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnUserActivateResultPage extends languageSupport {
    protected readonly lines = ['proceed_l1', 'proceed_l2', 'proceed_l3'];
    private readonly _router = inject(Router);

    /** The staff entry starts afresh, in the language of this page. */
    async DoLogin(): Promise<void> {
        await this._router.navigate(['/index'], { queryParams: { lang: this._lang.GetLanguage(true) } });
        location.reload();
    }
}
