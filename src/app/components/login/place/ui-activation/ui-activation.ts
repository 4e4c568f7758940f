/*
 * Shows a notice as one large button, and a click requests the activation mail for the user's
 * address. Whether the account needs activating is not checked here, so the parent decides when
 * the notice stands. A sent mail is confirmed in a dialog that names the address.
 */
import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import { alertService } from '../../../../modules/common/alert-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { toastService } from '../../../../modules/common/toast-service';
import { dataService } from '../../../../modules/data-service';
import type { User } from '../../../../modules/model/user';
import { viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';

/** Tells a person whose account is not activated yet, and sends the activation mail once more. */
@Component({
    selector: 'ui-activation',
    imports: [IonIcon],
    template: `
        <button
            type="button"
            class="zb-notice"
            data-state="danger"
            [attr.data-id]="name"
            (click)="SendActivationMail()"
        >
            <ion-icon class="zb-icon" name="warning-outline" aria-hidden="true" />
            <b>{{ tr('@warning_user_not_active_title') }}</b>
            <span>{{ tr('@warning_user_not_active_message') }}</span>
            <ion-icon class="zb-icon go" name="chevron-forward-outline" aria-hidden="true" />
        </button>
    `,
    styleUrl: './ui-activation.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiActivation extends languageSupport {
    /**
     * Read at the moment of the click, so a user replaced by the parent is the one the next mail
     * goes to.
     */
    @Input({ required: true }) user!: User;
    /** The `data-id` of its button. */
    @Input({ required: true }) name = '';

    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    private readonly _toast = inject(toastService);
    private readonly _view = inject(viewService);

    async SendActivationMail(): Promise<void> {
        const { email } = this.user;
        // Without an address there is nowhere to send the mail, and the click does nothing.
        if (!email) return;
        if (!(await this._data.DoActivate(email))) {
            // From here a failure is reported only while offline. In both cases the method returns
            // before the dialog, which would otherwise claim that a mail was sent.
            if (!this._view.IsOnline) this._toast.ShowAlert('danger', this.tr('@service_request_error_4'));
            return;
        }
        // The address becomes part of the text, so the person sees which mailbox to look in.
        const message = this.tr('@user_activation_mail_sent_message', [email]);
        await this._alert.Tell(this.tr('@user_activation_mail_sent_title'), message, true);
    }
}
