import { setTimeout as wait } from 'node:timers/promises';
import type { Transport } from '../../common/transport';
import type { DataObject } from '../../model/base/data-object';
import { AskWaiter } from '../../model/ask-waiter';
import type { Place } from '../../model/place';
import type { Product } from '../../model/product';
import { ProductChoice } from '../../model/catalogue/product-choice';
import type { QrCode } from '../../model/qr-code';
import type { Ticket } from '../../model/ticket';
import type { TicketProduct } from '../../model/ticket-product';
import { slipService } from '../../slip-service';
import { storeService } from '../../store-service';
import { Dice } from '../../sync/testing/dice';
import { PASSWORD } from '../../../../../server/testing/serve';
import { changeCart, priceByHand, typedWith } from './cart-acts';
import { type Evening, nameOf } from './evening';
import { all, KEPT_MS, Person } from './person';
import { Receipts } from './receipts';
import { answerTable, waitingTables } from './table-calls';
import { place, type TicketAct, TICKET_ACTS } from './ticket-acts';

type Act = () => Promise<void> | void;

/** Nobody taps on anything before they have looked at the screen. */
const LOOK_MS = 200;

/** Somebody of the staff, who orders, serves and takes the money with a device. */
export class Colleague extends Person {
    readonly receipts = new Receipts();

    constructor(
        name: string,
        private readonly _email: string,
        private readonly _venue: string,
        readonly evening: Evening,
        dice: Dice,
        private readonly _server: Transport,
    ) {
        super(name, dice, _server, 'LOGIN');
    }

    /** The same person with a device that has never been here. */
    Double(): Colleague {
        return new Colleague('a new device', this._email, this._venue, this.evening, new Dice(1), this._server);
    }

    get dice(): Dice {
        return this._dice;
    }

    override async Open(): Promise<void> {
        await super.Open();
        const { evening, name, place } = this;
        this.receipts.Follow(place);
        // What an order of its own asks for goes back with the rest.
        place.OnPaidTwice.subscribe(({ ticket, order }) => order ?? evening.GiveBack(name, ticket));
        place.OnBackTwice.subscribe(({ ticket, amount }) => evening.AskBack(name, ticket, amount));
        this.FollowSlips();
        await wait(LOOK_MS);
    }

    override Crash(): void {
        this.receipts.Forget();
        super.Crash();
    }

    override Leave(): void {
        this.receipts.Forget();
        super.Leave();
    }

    /** Opening the venue prints what has been waiting. */
    FollowSlips(): void {
        this.device.Run.injector.get(slipService).Follow(this.place);
    }

    /** What no printer has taken goes out when the venue is opened again. */
    async PrintAll(): Promise<void> {
        const store = this.device.Run.injector.get(storeService);
        for (let tries = 0; (await store.GetSlips()).length; tries++) {
            if (tries === 100) throw new Error(`${this.name} cannot print`);
            if (tries % 10 === 0) this.FollowSlips();
            await wait(100);
        }
    }

    async Step(): Promise<void> {
        const acts = this._acts;
        const sum = acts.reduce((total, [share]) => total + share, 0);
        let roll = this._dice.Below(sum);
        for (const [share, act] of acts) if ((roll -= share) < 0) return act();
    }

    /** What can be done on this device now, each with how often it is done. */
    protected get _acts(): [share: number, act: Act][] {
        return [
            [8, () => this._order()],
            [1, () => this._call()],
            [1, () => this._answer()],
            [0.3, () => this._changeShift()],
            [0.3, () => this._loadAnew()],
            ...this._calls,
            ...this.tickets.flatMap(ticket => {
                const fitting = Object.entries(TICKET_ACTS).filter(([, act]) => act.fits(ticket, this));
                return fitting.map(([name, act]): [number, Act] => [act.share, () => this._do(name, act, ticket)]);
            }),
        ];
    }

    /** Where somebody comes to the table for the money. */
    private get _calls(): [number, Act][] {
        const tables = this.place.TableService ? waitingTables(this) : [];
        return tables.map(table => [2, () => answerTable(table, this)]);
    }

    get Tables(): readonly QrCode[] {
        return this.place.tables.filter(({ IsValid }) => IsValid);
    }

    /** The tickets of the evening that the device has whole. */
    get tickets(): readonly Ticket[] {
        return this.place.tickets.filter(({ IsValid, IsComplete, IsLoaded }) => IsValid && IsComplete && IsLoaded);
    }

    /** Some units for an order, chosen as people do on the screens. */
    Choose(ticket: Ticket): TicketProduct[] {
        const menu = this.place.products.filter(({ status, IsLoaded }) => status === 'AC' && IsLoaded) as Product[];
        if (!menu.length) return [];
        return Array.from({ length: 1 + this._dice.Below(3) }, () => {
            const choice = new ProductChoice(this._dice.Pick(menu));
            for (const category of choice.Categories) {
                if (this._dice.Chance(0.5)) choice.Choose(category, this._dice.Pick(choice.OptionsOf(category)), true);
            }
            const info = {
                ...typedWith(choice.product, this._dice),
                ...(this.evening.hasAll && priceByHand(this._dice)),
            };
            return ticket.ToCart(choice.product, choice.Options, info, this.evening.Name(this.name));
        });
    }

    /** As the screens do: what is done is safe on the device, and the network has its time. */
    async Send(...objects: readonly DataObject[]): Promise<void> {
        const isSent =
            objects.length === 1
                ? await objects[0].DoCommit(false)
                : await this.data.InTransaction(transaction =>
                      objects.forEach(object => transaction.SendCommit(object)),
                  );
        if (!isSent) throw new Error(`${this.name}: a change was refused`);
    }

    private _do(name: string, act: TicketAct, ticket: Ticket): Promise<void> {
        const units = ticket.products.map(item => `${nameOf(item)} ${item.status}`);
        console.log(`[EVENING] ${this.name}: ${name} ${ticket.objref} (${units.join(', ')}) for ${ticket.price}`);
        return act.Do(ticket, this);
    }

    private async _order(): Promise<void> {
        const cart = this.place.CreateTicket(this._dice.Pick([null, ...this.Tables]));
        cart.isopen = true;
        const units = this.Choose(cart);
        cart.CartAdd(...units);
        if (this.evening.hasAll) changeCart(cart, this._dice);
        await this.Linger();
        console.log(`[EVENING] ${this.name}: takes ${cart.products.map(nameOf).join(', ')}`);
        // Somebody calls, and the table has to wait: its order stays in the cart.
        if (this._dice.Chance(0.1)) cart.isopen = false;
        else await place(cart, this);
    }

    /** People talk while they order, and the others go on working. */
    async Linger(): Promise<void> {
        if (this._dice.Chance(0.4)) await wait(this._dice.Below(400));
    }

    /** The phone ends the page in the middle of an order, which has been kept by then. */
    async Reload(): Promise<void> {
        await wait(KEPT_MS);
        await this.Idle();
        this.Crash();
        await this.Open();
    }

    private async _call(): Promise<void> {
        const table = this._dice.Pick(this.Tables);
        const request = new AskWaiter(null, this.data);
        Object.assign(request, { qrcode: table, status: 'AC' });
        table.AddRequest(request);
        if (!(await request.DoCommit())) throw new Error(`${this.name}: a call was refused`);
    }

    private async _answer(): Promise<void> {
        const open = all<AskWaiter>(this.data, 'ASKWAITER').filter(({ IsValid, reason }) => IsValid && !reason);
        if (!open.length) return;
        const request = this._dice.Pick(open);
        request.status = 'DE';
        await request.DoCommit(this._dice.Chance(0.5));
    }

    /** The device is handed on, and comes back. */
    private async _changeShift(): Promise<void> {
        await this.Idle();
        console.log(`[EVENING] ${this.name}: logs out`);
        await this.data.DoLogout();
        this.Leave();
        await this.Open();
    }

    /** Somebody who doubts what the screen shows has all of it loaded again. */
    private async _loadAnew(): Promise<void> {
        await this.Idle();
        const store = this.device.Run.injector.get(storeService);
        await store.ClearSessionData();
        await store.ClearPlaceData(this.place.objid!);
        this.Leave();
        await this.Open();
    }

    protected override async _resume(): Promise<boolean> {
        if (!(await this.data.DoStored())) return false;
        await this._select();
        return true;
    }

    protected override async _enter(): Promise<boolean> {
        if (!(await this.data.DoLogin(this._email, PASSWORD, true))) return false;
        await this._select();
        return true;
    }

    private _select(): Promise<void> {
        return this.data.SetPlace(this.data.Recall<Place>('PLACE', this._venue));
    }
}
