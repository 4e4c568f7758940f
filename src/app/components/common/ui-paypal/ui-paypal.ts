/*
 * Takes the browser to a payment page for the given tickets. `OnPayment` asks the guest service
 * for a target and its form values, and `PayPalRedirect` builds a form from them and submits it.
 * Requests go through one `OneAtATime`, which also supplies `busy`, and none starts while a ticket
 * lacks its `objid`.
 */
import { ChangeDetectionStrategy, Component, DOCUMENT, ElementRef, Input, inject, viewChild } from '@angular/core';
import { AppConstants } from '../../../app-constants';
import { languageSupport } from '../../../modules/common/language-support';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { toastService } from '../../../modules/common/toast-service';
import { type CheckoutPage, guestService } from '../../../modules/guest/guest-service';
import type { Ticket } from '../../../modules/model/ticket';
import type { RequestParams } from '../../../modules/sync-service';

/** Pays tickets online: the browser leaves the application with a form that the server has prepared. */
@Component({
    selector: 'ui-paypal-ticket',
    templateUrl: './ui-paypal.html',
    styleUrl: './ui-paypal.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPaypalTicket extends languageSupport {
    @Input({ required: true }) tickets: readonly Ticket[] = [];
    /** Further parameters of the request. */
    @Input() args: Readonly<Record<string, string | number | null>> = {};

    private readonly _requests = new OneAtATime();
    protected readonly busy = this._requests.isBusy;
    private readonly _form = viewChild.required<ElementRef<HTMLElement>>('ppalform');
    private readonly _document = inject(DOCUMENT);
    private readonly _guest = inject(guestService);
    private readonly _toast = inject(toastService);

    /** The server can't be asked to be paid for what it does not have yet. */
    get IsReady(): boolean {
        // The length is tested because `every` is true for an empty list.
        return this.tickets.length > 0 && this.tickets.every(({ objid }) => objid);
    }

    async OnPayment(): Promise<void> {
        if (this.IsReady) await this._requests.Do(() => this._pay());
    }

    private async _pay(): Promise<void> {
        this._toast.ShowWait();
        try {
            const page = await this._guest.Checkout(this.tickets, this._params);
            // Without a page the browser stays where it is. The wait notice goes away in that case
            // and after an error too.
            if (page) this.PayPalRedirect(page);
        } finally {
            this._toast.HideWait();
        }
    }

    /** Values are set as they are, never read as markup. */
    PayPalRedirect({ post, data }: CheckoutPage): void {
        const form = this._document.createElement('form');
        // With `_top` the answer replaces the whole window, even if the application runs inside a
        // frame.
        Object.assign(form, { method: 'post', action: post, target: '_top' });
        for (const [name, value] of Object.entries(data)) {
            form.append(Object.assign(this._document.createElement('input'), { type: 'hidden', name, value }));
        }
        const submit = Object.assign(this._document.createElement('button'), { type: 'submit' });
        form.append(submit);
        if (AppConstants.paypalImages) {
            const src = `${AppConstants.paypalImages}/es_XC/i/scr/pixel.gif`;
            form.append(Object.assign(this._document.createElement('img'), { src, alt: '', width: 1, height: 1 }));
        }
        // Replaces the form of an earlier attempt. The new one has to be in the document, since
        // browsers don't submit a detached form.
        this._form().nativeElement.replaceChildren(form);
        // The timer lets the current task end first, including the `finally` that hides the wait
        // notice. The click works even if the data has a field called `submit`, which would cover
        // the form's method of that name.
        setTimeout(() => submit.click());
    }

    private get _params(): RequestParams {
        const address = new URLSearchParams(location.search);
        // The address comes last, so its `validQR` and `table` win over those in `args`. Only null
        // is dropped: `?table=4` with `args` of `{ tip: null }` gives `{ table: '4' }`, while
        // `?table=` keeps an empty text.
        const known = { ...this.args, validQR: address.get('validQR'), table: address.get('table') };
        const given = Object.entries(known).filter(([, value]) => value !== null);
        return Object.fromEntries(given) as RequestParams;
    }
}
