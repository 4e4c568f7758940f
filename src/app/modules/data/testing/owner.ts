/*
 * Adds to the acts of a colleague those of somebody who runs the venue: changing products, offers,
 * extras and tables, blocking accounts, moving cash and closing the till. Changes are made on the
 * objects of the device's own place and then committed. Money from settled accounts is also
 * entered in the shared evening, which keeps its own record of what was taken. CloseUp ends an
 * evening in a fixed order, and HasDocuments waits for the documents of the recorded changes.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { ProductSaver } from '../../jobs/save-product';
import { debtOf, settleAccount } from '../../jobs/settle-account';
import { owedBy } from '../../model/till/account-tickets';
import type { Extra } from '../../model/extra';
import { QrCode, byNumber } from '../../model/qr-code';
import type { Offer } from '../../model/offer';
import type { Product } from '../../model/product';
import { draftOf } from '../../model/catalogue/product-draft';
import { closeTill, moveCash } from '../../model/till/till';
import { Colleague } from './colleague';
import { until } from './person';
import { METHODS, refund } from './ticket-acts';

/** Works like the others, and looks after the menu, the till, the accounts and the printers. */
export class Owner extends Colleague {
    /**
     * The inherited acts stay in the list. Print service state is read when that act runs, so it
     * switches to the opposite of what holds then.
     */
    protected override get _acts(): ReturnType<() => Colleague['_acts']> {
        return [
            ...super._acts,
            [1, () => this._editProduct()],
            [1, () => this._runOut()],
            [1, () => this._changeOffer()],
            [0.5, () => this._changeExtra()],
            [0.5, () => this._changeTables()],
            [0.5, () => this._blockAccount()],
            [0.5, () => this._closeKitchen()],
            [1, () => this._moveCash()],
            [1, () => this.CloseTill()],
            [1, () => this.SettleAccounts()],
            [1, () => this.SetPrinting(!this.place.printsvc?.IsOnline)],
        ];
    }

    /** At midnight all that is owed is given back or settled, and the till is closed. */
    async CloseUp(): Promise<void> {
        // Refunds and settlements come before the till is closed, so that their money falls into
        // the period that ends. They run one after the other.
        for (const ticket of this.tickets.filter(({ ToRefund }) => ToRefund)) await refund.Do(ticket, this);
        await this.SettleAccounts();
        // Payments of this second belong to the next period.
        await wait(1100);
        await this.CloseTill();
        // Closing the till only leaves changes on the device; the evening is over once none of
        // them is waiting to be sent.
        await until('all is sent', () => this.device.Run.sync.Changes.length === 0);
    }

    /** The server looks once a minute, and a device that could not read the certificate tries again after a while. */
    HasDocuments(): Promise<void> {
        // Read afresh at every look, so changes that arrive during the wait count too. Those with
        // reason 'T' need no document.
        const changes = () => this.place.tickets.flatMap(ticket => ticket.changes);
        const unsigned = () => changes().filter(({ reason, ticketbai }) => reason !== 'T' && !ticketbai);
        return until('every record has its document', () => !unsigned().length, 90_000).catch(() => {
            // Listed again after the wait has failed, so the message names just the records that
            // still lack a document.
            const names = unsigned().map(({ reason, series, invoice }) => `${reason} ${series} ${invoice}`);
            throw new Error(`no document of ${names.join(', ')}`);
        });
    }

    /** While the print service is away, slips wait for it. */
    async SetPrinting(isOn: boolean): Promise<void> {
        // The place must have a print service by now.
        const service = this.place.printsvc!;
        service.status = isOn ? 'ONLINE' : 'OFFLINE';
        await service.DoCommit(true);
    }

    async CloseTill(): Promise<void> {
        closeTill(this.place);
        await this.place.DoCommit(true);
    }

    async SettleAccounts(): Promise<void> {
        for (const account of this.place.payaccounts) {
            const owed = owedBy(account);
            const debt = debtOf(owed);
            // Noted before settling, so the evening gets the sums as they stood when the debt was
            // worked out. A missing price counts as 0.
            const amounts = owed.map(({ price }) => price ?? 0);
            const method = this.evening.hasAll ? this._dice.Pick(METHODS) : 'PAYCARD';
            // An account that owes nothing, or whose settlement ends in any other way, leaves no
            // taking behind.
            if (!owed.length || (await settleAccount(this.data, account, debt, method)) !== 'settled') continue;
            // One taking for each ticket: debts of 12 and 8 are entered as two sums, not as 20.
            // The account becomes the cashier of the units, so IsCashier then refuses everybody on
            // the staff for them.
            for (const [at, ticket] of owed.entries()) this.evening.Take('the account', ticket, amounts[at]);
        }
    }

    /** Orders keep the old record, and its price. */
    private async _editProduct(): Promise<void> {
        const product = this._dice.Pick(this.place.products.filter(({ IsValid, IsLoaded }) => IsValid && IsLoaded));
        const draft = draftOf(product as Product);
        // From 1.00 to 9.99: a roll of 250 gives 3.50.
        draft.price = 1 + this._dice.Below(900) / 100;
        await new ProductSaver(this.data).SaveProduct(this.place, product as Product, draft);
    }

    private async _runOut(): Promise<void> {
        const product = this._dice.Pick(this.place.products.filter(({ IsValid, IsLoaded }) => IsValid && IsLoaded));
        // Works both ways: what had run out is available again when it is picked the next time.
        product.available = !product.available;
        await product.DoCommit();
    }

    /** An offer begins, ends, or costs something else: each time it is a new record. */
    private async _changeOffer(): Promise<void> {
        const shown = this._dice.Pick(
            this.place.offers.filter(({ IsValid, IsLoaded }) => IsValid && IsLoaded),
        ) as Offer;
        // Old and new record go out in one transaction, so the venue is not left with both offers
        // or with neither. The copy is made before the shown one is set to 'DE', and costs between
        // 4.00 and 5.99.
        await this.data.InTransaction(transaction => {
            const copy = shown.Copy();
            copy.allday = !shown.allday;
            copy.price = 4 + this._dice.Below(200) / 100;
            shown.status = 'DE';
            copy.CopyOf = null;
            for (const item of [shown, copy]) transaction.SendCommit(item);
            this.place.AddOffer(copy);
        });
    }

    private async _changeExtra(): Promise<void> {
        const shown = this._dice.Pick(
            this.place.extras.filter(({ IsValid, IsLoaded }) => IsValid && IsLoaded),
        ) as Extra;
        // Replaced in the same way as an offer, at a whole price from 1 to 10.
        await this.data.InTransaction(transaction => {
            const copy = shown.Copy();
            copy.price = 1 + this._dice.Below(10);
            shown.status = 'DE';
            copy.CopyOf = null;
            for (const item of [shown, copy]) transaction.SendCommit(item);
            this.place.AddExtra(copy);
        });
    }

    /** One more table, or one less, though somebody may sit there. */
    private async _changeTables(): Promise<void> {
        // The table with the highest number; there must be at least one.
        const last = this.Tables.toSorted(byNumber).at(-1)!;
        if (this.Tables.length < 4) {
            const table = new QrCode(null, this.data);
            Object.assign(table, { place: this.place, number: String(this.place.nextTableNo), status: 'PA' });
            this.place.AddTable(table);
            await this.place.DoCommit();
        } else {
            // With four tables or more the last one goes, so their number stays small however long
            // the evening is.
            last.status = 'DE';
            await last.DoCommit();
        }
    }

    private async _blockAccount(): Promise<void> {
        const account = this._dice.Pick(this.place.payaccounts);
        // A blocked account is opened again, so accounts don't all end up blocked.
        account.status = account.IsBlocked ? 'AC' : 'BL';
        await account.DoCommit();
    }

    /** Guests can't order there then. */
    private async _closeKitchen(): Promise<void> {
        this.place.IsKitOpen = !this.place.IsKitOpen;
        await this.place.DoCommit();
    }

    private async _moveCash(): Promise<void> {
        // Between -50 and 49, so cash goes out as well as in: a roll of 20 moves -30.
        moveCash(this.place, this._dice.Below(100) - 50, 'Cambio');
        await this.place.DoCommit();
    }
}
