import type { TableName } from '@wire/tables';
import { Observable, Subject, take } from 'rxjs';
import type { BaseObject } from './base/base-object';
import type { Business } from './business';
import type { PayAccount } from './pay-account';
import { PlaceSettings } from './place-settings';
import type { Product } from './product';
import type { QrCode } from './qr-code';
import { REFRESH_TARGETS, RefreshTarget, targetsOf } from './base/refresh-targets';
import { searchTool } from './catalogue/search-tool';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import { Ticket, type TicketEvent } from './ticket';
import { commitChanged } from './orders/changed-tickets';
import type { User } from './user';

export { PlaceData } from './place-data';

/** Products that score less than this are no hits. */
const SEARCH_THRESHOLD = 30;

/** A venue: the hub of the model, where a change anywhere in it becomes a redraw of the screens that show it. */
export class Place extends PlaceSettings {
    /** A ticket is about to leave the cart. */
    readonly OnCart = new Subject<void>();
    /** Something has come into the cart, has changed in it or has left it. */
    readonly OnCartChange = new Subject<void>();
    readonly OnCommit = new Subject<void>();
    /** One of its tickets is to be printed, opens the drawer, or was committed. */
    readonly OnTicket = new Subject<TicketEvent>();
    /**
     * Money was taken here for a ticket that another device had been paid for already. What that device had not been paid for
     * is an order of its own, which asks for the refund of the rest.
     */
    readonly OnPaidTwice = new Subject<{ readonly ticket: Ticket; readonly order: Ticket | null }>();
    /** So much was given back here that another device had given back already. */
    readonly OnBackTwice = new Subject<{ readonly ticket: Ticket; readonly amount: number }>();
    /** A ticket was put on an account here that another device had put on another one already. */
    readonly OnOtherAccount = new Subject<{ readonly ticket: Ticket; readonly meant: PayAccount }>();
    private readonly _targets = new Map<RefreshTarget, Subject<void>>();
    private _pending: Set<RefreshTarget> | null = null;

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PLACE', objid, data, options);
    }

    // Refreshes

    OnTargetRefresh(target: RefreshTarget): Observable<void> {
        let stream = this._targets.get(target);
        if (!stream) this._targets.set(target, (stream = new Subject<void>()));
        return stream;
    }

    /** Gathers what changed until the next tick of the clock, and then tells it once. */
    override DoRefresh(table: TableName, now = false): void {
        const targets = targetsOf(table);
        if (now && this.data.Clock.Enable) {
            this._DoRefresh(targets);
            return;
        }
        if (!this._pending) {
            this._pending = new Set();
            this.data.Clock.OnRefreshTick.pipe(take(1)).subscribe(() => {
                const gathered = this._pending!;
                // What a follower changes while it is told belongs to the next batch.
                this._pending = null;
                this._DoRefresh(gathered);
            });
        }
        for (const target of targets) this._pending.add(target);
    }

    private _DoRefresh(targets: Iterable<RefreshTarget>): void {
        this._EmitRefresh();
        for (const target of targets) {
            for (const told of target === 'PLACE' ? REFRESH_TARGETS : [target]) this._targets.get(told)?.next();
        }
    }

    // Tickets

    /** The tickets being composed or edited on this device. */
    get cart(): readonly Ticket[] {
        return this.GetChildren('cart') as readonly Ticket[];
    }

    AddCart(ticket: Ticket): void {
        this.AddChild('cart', ticket);
        if (ticket.IsValid && !ticket.CopyOf) this.DelTicket(ticket);
        this.OnCartChange.next();
    }

    DelCart(ticket: Ticket): void {
        this.OnCart.next();
        this.DelChild('cart', ticket);
        if (ticket.IsValid && !ticket.CopyOf) this.AddTicket(ticket);
        this.OnCartChange.next();
    }

    override AddTicket(ticket: Ticket): void {
        super.AddTicket(ticket);
        ticket.qrcode?.AddTicket(ticket);
        this.DoRefresh('TICKET', true);
    }

    override DelTicket(ticket: Ticket): void {
        super.DelTicket(ticket);
        ticket.qrcode?.DelTicket(ticket);
        this.DoRefresh('TICKET', true);
    }

    /** The ticket to work on for a table, or for the bar: the one in the cart, else a new one. */
    CreateTicket(table: QrCode | null): Ticket {
        // An order that is being changed takes in no new one.
        const open = this.cart.filter(
            ({ CopyOf, qrcode, status, IsRecent }) =>
                !CopyOf && qrcode === table && ['PR', 'AC'].includes(status ?? '') && IsRecent,
        );
        for (const ticket of open) ticket.created = null;
        return open.at(-1) ?? this._NewTicket(table);
    }

    private _NewTicket(table: QrCode | null): Ticket {
        const ticket = new Ticket(null, this.data);
        ticket.session = this.data.session;
        ticket.place = this;
        ticket.qrcode = table;
        ticket.taxrate = this.TaxRate;
        ticket.status = 'PR';
        this.AddCart(ticket);
        return ticket;
    }

    // State

    get IsCommited(): boolean {
        return Boolean(this.objid) && !this.ToInsert;
    }

    get IsActive(): boolean {
        return this.status !== 'DE';
    }

    /** A proposal; the server gives a new table its number. */
    get nextTableNo(): number {
        return 1 + this.tables.filter(({ IsValid }) => IsValid).length;
    }

    /** A venue that was never saved belongs to whoever is making it. */
    IsOwner(user: User | null): boolean {
        return user !== null && (this.user ? this.user === user : !this.objid);
    }

    IsWaiter(user: User | null): boolean {
        return user !== null && this.waiters.some(waiter => waiter.user === user);
    }

    // People and products

    /** The clients with the latest invoice first. */
    override get clients(): readonly Business[] {
        const clients = this.GetChildren('clients') as readonly Business[];
        return [...clients].sort((one, other) => (other.last?.getTime() ?? 0) - (one.last?.getTime() ?? 0));
    }

    /** The products that match what somebody typed, best first, after the groups that lead to them. */
    ProductSearch(search: string, group = true): readonly Product[] {
        const hits = new searchTool().doSearch(search, this.products, SEARCH_THRESHOLD);
        if (!group) return hits;
        const groups = new Set<Product>();
        for (const hit of hits) {
            for (let parent = hit.parent; parent && !groups.has(parent); parent = parent.parent) groups.add(parent);
        }
        return [...groups, ...hits];
    }

    // Commits

    override get Children(): readonly BaseObject[] {
        const own = [this.address, this.fiscal, this.paypal, this.printsvc].filter(child => child !== null);
        return [
            ...own,
            ...this.options,
            ...this.links,
            ...this.tables,
            ...this.areas,
            ...this.products,
            ...this.offers,
            ...this.extras,
            ...this.waiters,
            ...this.cashchanges,
            ...this.audits,
            ...this.payaccounts,
        ];
    }

    override async DoCommit(force = false): Promise<boolean> {
        if (this._toInsert) this.user?.AddPlace(this);
        const accepted = await super.DoCommit(force);
        const tickets = await commitChanged(this.tickets, force);
        this.OnCommit.next();
        return accepted && tickets;
    }
}
