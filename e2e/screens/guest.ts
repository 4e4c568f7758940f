import type { Locator, Page } from 'playwright-core';

/** A guest's phone at a table. */
export class Guest {
    /** The phone has said where it is since its last start. */
    isLocated = false;

    constructor(readonly page: Page) {}

    async shown(): Promise<this> {
        await this.at('guest-make-order').waitFor();
        return this;
    }

    /** What the guest sees of this name now. */
    at(id: string): Locator {
        return this.page.getByTestId(id).locator('visible=true');
    }

    async tap(...ids: string[]): Promise<void> {
        for (const id of ids) await this.at(id).first().click();
    }

    /** Puts products of the menu's first page on the order; each is chosen without options. */
    async choose(...products: string[]): Promise<void> {
        if (await this.at('guest-make-order').isVisible()) await this.tap('guest-make-order');
        for (const product of products) await this.tap(`order-product-${product}-thumbnail`, 'productview-add-button');
    }

    /** Taps something that asks where the phone is, and agrees to tell. */
    async tapHere(id: string): Promise<void> {
        await this.tap(id);
        if (this.isLocated) return;
        await this.page.getByTestId('modal-alert-button-ok').click();
        this.isLocated = true;
    }

    async send(): Promise<void> {
        // The message shows for a moment only, which can come late on a busy machine.
        const sent = this.page.getByText('COMANDA ENVIADA').waitFor({ timeout: 90_000 });
        await Promise.all([sent, this.tapHere('order-submit-ticket')]);
        await this.shown();
    }

    /** Ends the payment on the page that stands in for PayPal. */
    async endPayment(answer: 'Pagar' | 'Cancelar'): Promise<void> {
        await this.page.getByRole('button', { name: answer, exact: true }).click();
    }
}
