/*
 * Plays somebody at a table who orders, asks to pay, calls the staff or withdraws requests, as the
 * dice decide. Step picks one act at a time and goes through the guest service of the device. What
 * is ordered gets its name from the shared evening before it is sent, and is confirmed there only
 * once the device shows the order as through. The token from the last entry is kept between
 * entries, until the table is given up.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Transport } from '../../common/transport';
import { guestService } from '../../guest/guest-service';
import { ProductChoice } from '../../model/catalogue/product-choice';
import { missingUnits, openBills, pendingOrder, type WaiterPayment } from '../../model/orders/guest-actions';
import type { Product } from '../../model/product';
import type { Ticket } from '../../model/ticket';
import type { Dice } from '../../sync/testing/dice';
import type { UpdateRow } from '@wire/records';
import type { Evening } from './evening';
import { Person } from './person';

/** Somebody at a table, who orders with a phone. */
export class Guest extends Person {
    /**
     * Null until the first entry succeeds, and again once the table is given up; in between it is
     * handed back at the next entry.
     */
    private _token: string | null = null;

    constructor(
        name: string,
        private readonly _table: UpdateRow,
        readonly evening: Evening,
        dice: Dice,
        protected readonly _server: Transport,
    ) {
        super(name, dice, _server, 'GUEST');
    }

    /**
     * Three steps in a hundred give up the table. Otherwise a roll of 0 to 4 orders, 5 or 6 asks
     * to pay, 7 calls, and 8 or 9 withdraws the open requests.
     */
    async Step(): Promise<void> {
        if (this._dice.Chance(0.03)) return this._giveUpTable();
        const roll = this._dice.Below(10);
        if (roll < 5) await this._order();
        else if (roll < 7) await this._ask(this._chosen());
        else if (roll < 8) await this._service.Call(this.data.qrcode!);
        else await this._service.Withdraw(this._service.OpenRequests(this.data.qrcode!));
    }

    /** Each pays for all at the table, or for some of it. */
    protected _chosen(): readonly Ticket[] {
        const bills = openBills(this.data.qrcode!);
        // The second way tosses for each bill, so the list may come out empty.
        return this._dice.Chance(0.5) ? bills : bills.filter(() => this._dice.Chance(0.5));
    }

    /** The next ones sit down, with a phone that has not been here. */
    private async _giveUpTable(): Promise<void> {
        await this.Idle();
        this.Leave();
        // Has to be cleared before Open, as _enter passes it on: the next guests would otherwise
        // come in with the token of the last ones.
        this._token = null;
        await this.Open();
    }

    protected get _service(): guestService {
        return this.device.Run.injector.get(guestService);
    }

    /** The order that was sent. */
    protected async _order(): Promise<Ticket | null> {
        const table = this.data.qrcode!;
        // An order that this session has not finished is taken up again, so the cart may already
        // hold units from an earlier step.
        const cart = pendingOrder(table, this.data.session) ?? this.place.CreateTicket(table);
        cart.isopen = true;
        const menu = this.place.products.filter(
            ({ status, IsLoaded, MarketPrice, IsWeighted }) =>
                status === 'AC' && IsLoaded && !MarketPrice && !IsWeighted,
        ) as Product[];
        // One or two units, or none when nothing on the menu can be ordered; whatever the cart
        // held before still goes on.
        const units = menu.length
            ? Array.from({ length: 1 + this._dice.Below(2) }, () => {
                  const choice = new ProductChoice(this._dice.Pick(menu));
                  for (const category of choice.Categories) {
                      const options = choice.OptionsOf(category);
                      if (options.length && this._dice.Chance(0.5))
                          choice.Choose(category, this._dice.Pick(options), true);
                  }
                  // Naming enters the unit in the evening as unconfirmed, so it may be missing
                  // later without being a fault.
                  return cart.ToCart(choice.product, choice.Options, null, this.evening.Name(this.name));
              })
            : [];
        cart.CartAdd(...units);
        if (this._dice.Chance(0.4)) await wait(this._dice.Below(400));
        // What has run out since is told when the order is sent, and taken off then.
        const missing = missingUnits(cart);
        // In the other three cases of ten the missing units stay in, and the order is sent with
        // them.
        if (missing.length && this._dice.Chance(0.7)) cart.CartClear(missing);
        if (this._dice.Chance(0.05)) {
            await this._service.DropOrder(cart);
            return null;
        }
        if (!(await this._service.SendOrder(cart))) return null;
        // The phone says that it is sent.
        const isHeard = cart.status === 'AC' && ![cart, ...cart.products].some(({ InCommit }) => InCommit);
        // Units that are no longer 'AC' were not accepted, so nobody may expect to find them. An
        // order not yet through is still returned, with its units unconfirmed.
        if (isHeard) this.evening.Confirm(cart.products.filter(({ status }) => status === 'AC'));
        return cart;
    }

    protected async _ask(tickets: readonly Ticket[]): Promise<void> {
        const method = this._dice.Pick<WaiterPayment>(['PAYCASH', 'PAYCARD']);
        await this._service.AskPayment(tickets, method);
    }

    /** The address of the page remembers the session. */
    protected override async _resume(): Promise<boolean> {
        return false;
    }

    protected override async _enter(): Promise<boolean> {
        const { objid, authorization } = this._table;
        const isIn = await this.data.DoAccess(objid, authorization as string, this._token);
        // Taken over only after a successful entry, so a failed one leaves the former token for
        // the next attempt.
        if (isIn) this._token = this.data.Token;
        return isIn;
    }
}
