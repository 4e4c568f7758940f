/*
 * Plays a staff member who works in a venue on a test device while the network fails and the
 * device crashes. `Open` starts the device and waits until the venue is loaded, `Step` takes one
 * random action, and `Crash` ends the run, after which `Open` builds a new `data`. The list of
 * orders belongs to the person and not to the device, so it outlasts a crash and is the record
 * against which tickets are checked when they are found again.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Transport } from '../../common/transport';
import { dataService } from '../../data-service';
import { AskWaiter } from '../../model/ask-waiter';
import type { DataObject } from '../../model/data-object';
import type { Place } from '../../model/place';
import type { Product } from '../../model/product';
import type { QrCode } from '../../model/qr-code';
import type { Ticket } from '../../model/ticket';
import type { Dice } from '../../sync/testing/dice';
import { TestDevice } from '../../sync/testing/test-device';
import { STEADY, UnsteadyNetwork } from '../../sync/testing/unsteady-network';
import { viewService } from '../../view-service';
import { PASSWORD } from '../../../../../server/testing/serve';

/** What a person has been told is done, and must find again whatever happens. */
export interface Order {
    /**
     * Also written into the ticket's `comments`, which is how `Find` recognises the ticket in a
     * later run.
     */
    readonly name: string;
    /**
     * A lower bound for the units on the ticket; `_ticket` fails when fewer are there.
     */
    lines: number;
    /**
     * 'AC' while units can be added, 'PD' from the moment `_pay` has chosen the order.
     */
    status: string;
    /**
     * Null until the first commit has succeeded, then copied again from the ticket after each
     * further one.
     */
    invoice: string | null;
}

/** Fails with what was waited for. */
export async function until(what: string, holds: () => boolean, limit = 40_000): Promise<void> {
    // The condition is tested before the clock, so one that holds already returns without any
    // wait.
    const end = Date.now() + limit;
    while (!holds()) {
        if (Date.now() > end) throw new Error(`${what}: still not so after ${limit / 1000} s`);
        await wait(10);
    }
}

export function all<T extends DataObject>(data: dataService, table: T['table']): T[] {
    return [...data.storage.Objects(table)] as T[];
}

/** A person of the staff with a device that loses its network and its battery. */
export class Colleague {
    readonly orders: Order[] = [];
    readonly network: UnsteadyNetwork;
    readonly device: TestDevice;
    /**
     * Set by `Open` and replaced at each start, so objects read from an earlier one must not be
     * kept across a crash.
     */
    data!: dataService;
    /**
     * Keeps counting across crashes, so two orders of a person don't get the same name.
     */
    private _count = 0;

    constructor(
        readonly name: string,
        private readonly _email: string,
        private readonly _place: string,
        private readonly _dice: Dice,
        server: Transport,
    ) {
        this.network = new UnsteadyNetwork(server, _dice);
        this.device = new TestDevice(this.network.Transport);
    }

    /** Opens the application: the device remembers its user and the venue, also without a network. */
    async Open(): Promise<void> {
        const { injector } = this.device.Start();
        this.data = injector.get(dataService);
        injector.get(viewService).Access = 'LOGIN';
        // Without a stored session a login is needed, so the network is mended and its faults are
        // set aside for just that long.
        if (!(await this.data.DoStored())) {
            this.network.Mend();
            const { faults } = this.network;
            this.network.faults = STEADY;
            await this._login();
            this.network.faults = faults;
        }
        await this.data.SetPlace(this.data.Recall<Place>('PLACE', this._place));
        await this.Loaded();
    }

    Loaded(): Promise<void> {
        return until(`${this.name} has loaded the venue`, () => this.device.Run.sync.LoadStage === 9);
    }

    /**
     * `orders` is left as it is, since the next run has to find these tickets again.
     */
    Crash(): void {
        this.data.ngOnDestroy();
        this.device.Crash();
    }

    async Step(): Promise<void> {
        // Paid orders drop out here. A roll of 3 or 4 adds a unit and 5 or 6 pays, but with no
        // open order any roll places a new one, so nothing is picked from an empty list.
        const open = this.orders.filter(({ status }) => status === 'AC');
        const roll = this._dice.Below(10);
        if (roll < 3 || !open.length) await this._order();
        else if (roll < 5) await this._add(this._dice.Pick(open));
        else if (roll < 7) await this._pay(this._dice.Pick(open));
        else if (roll < 8) await this._change();
        else if (roll < 9) await this._call();
        else await this._settle();
    }

    /** The ticket of an order, which is there again after each start. */
    Find(order: Order): Ticket | undefined {
        return all<Ticket>(this.data, 'TICKET').find(({ comments }) => comments === order.name);
    }

    /**
     * A rejected login counts like a refused one: both are tried again after 100 ms, until 20 s
     * have passed.
     */
    private async _login(): Promise<void> {
        const end = Date.now() + 20_000;
        for (;;) {
            const done = await this.data.DoLogin(this._email, PASSWORD, true).catch(() => false);
            if (done) return;
            if (Date.now() > end) throw new Error(`${this.name} cannot log in`);
            await wait(100);
        }
    }

    private async _order(): Promise<void> {
        const ticket = this.data.place!.CreateTicket(this._dice.Pick(all<QrCode>(this.data, 'QRCODE')));
        ticket.isopen = true;
        const order: Order = { name: `${this.name} ${++this._count}`, lines: 0, status: 'AC', invoice: null };
        // Counts down to 0 inclusive, so a start of 2 adds three units and a start of 0 still adds
        // one.
        for (let units = this._dice.Below(3); units >= 0; units--) this._addUnit(ticket, order);
        ticket.comments = order.name;
        ticket.status = 'AC';
        this.data.place!.DelCart(ticket);
        await this._confirm(ticket, order);
        // Noted after the commit has succeeded; a refused order throws before it gets here.
        this.orders.push(order);
    }

    private async _add(order: Order): Promise<void> {
        const ticket = this._ticket(order);
        this._addUnit(ticket, order);
        await this._confirm(ticket, order);
    }

    private async _pay(order: Order): Promise<void> {
        const ticket = this._ticket(order);
        ticket.payment = 'PAYCASH';
        // From here on `Step` no longer offers this order for more units or a second payment.
        order.status = 'PD';
        await this._confirm(ticket, order);
    }

    /** What everybody may change at the same time: the last one wins, on all devices. */
    private async _change(): Promise<void> {
        const product = this._dice.Pick(all<Product>(this.data, 'PRODUCT'));
        if (!product?.IsLoaded) return;
        product.status = this._dice.Pick(['AC', 'UN']);
        // The answer is not looked at, unlike in `_confirm`, so a refused change doesn't end the
        // run.
        await product.DoCommit();
    }

    private async _call(): Promise<void> {
        const table = this._dice.Pick(all<QrCode>(this.data, 'QRCODE'));
        const request = new AskWaiter(null, this.data);
        Object.assign(request, { qrcode: table, status: 'AC', reason: 'REFUND', amount: this._dice.Below(50) });
        table.AddChild('requests', request);
        if (!(await request.DoCommit())) throw new Error(`${this.name}: a request was refused`);
    }

    private async _settle(): Promise<void> {
        const request = this._dice.Pick(all<AskWaiter>(this.data, 'ASKWAITER'));
        // A request that is no longer 'AC' is left alone, as is an empty pick.
        if (!request || request.status !== 'AC') return;
        request.status = 'DE';
        await request.DoCommit(this._dice.Chance(0.5));
    }

    /** What was confirmed is there as a whole after each start, also without a network. */
    private _ticket(order: Order): Ticket {
        const ticket = this.Find(order);
        // A missing ticket counts as 0 units, so the message reads, say, "0 of 3 units". More
        // units than noted pass.
        const lines = ticket?.products.length ?? 0;
        if (!ticket || lines < order.lines)
            throw new Error(`${this.name} has ${lines} of ${order.lines} units of '${order.name}'`);
        return ticket;
    }

    private _addUnit(ticket: Ticket, order: Order): void {
        const product = this._dice.Pick(all<Product>(this.data, 'PRODUCT'));
        ticket.CartAdd(ticket.ToCart(product, []));
        // Counted before the commit; a refusal throws in `_confirm`, so the count isn't used as if
        // it had been confirmed.
        order.lines++;
    }

    private async _confirm(ticket: Ticket, order: Order): Promise<void> {
        if (!(await ticket.DoCommit(this._dice.Chance(0.2)))) throw new Error(`'${order.name}' was refused`);
        // Read after the commit, so a refused one leaves the former number in place.
        order.invoice = ticket.invceno;
    }
}
