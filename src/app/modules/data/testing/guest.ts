import type { Transport } from '../../common/transport';
import { guestService } from '../../guest/guest-service';
import { openBills, pendingOrder, type WaiterPayment } from '../../model/orders/guest-actions';
import type { Product } from '../../model/product';
import type { Ticket } from '../../model/ticket';
import type { Dice } from '../../sync/testing/dice';
import type { UpdateRow } from '@wire/records';
import type { Evening } from './evening';
import { Person } from './person';

/** Somebody at a table, who orders with a phone. */
export class Guest extends Person {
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

    async Step(): Promise<void> {
        const roll = this._dice.Below(10);
        if (roll < 5) await this._order();
        else if (roll < 7) await this._ask(openBills(this.data.qrcode!));
        else if (roll < 8) await this._service.Call(this.data.qrcode!);
        else await this._service.Withdraw(this._service.OpenRequests(this.data.qrcode!));
    }

    protected get _service(): guestService {
        return this.device.Run.injector.get(guestService);
    }

    /** The order that was sent. */
    protected async _order(): Promise<Ticket | null> {
        const table = this.data.qrcode!;
        const cart = pendingOrder(table, this.data.session) ?? this.place.CreateTicket(table);
        cart.isopen = true;
        const menu = this.place.products.filter(({ status, IsLoaded }) => status === 'AC' && IsLoaded) as Product[];
        const units = menu.length
            ? Array.from({ length: 1 + this._dice.Below(2) }, () => {
                  return cart.ToCart(this._dice.Pick(menu), [], null, this.evening.Name(this.name));
              })
            : [];
        cart.CartAdd(...units);
        return (await this._service.SendOrder(cart)) ? cart : null;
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
        if (isIn) this._token = this.data.Token;
        return isIn;
    }
}
