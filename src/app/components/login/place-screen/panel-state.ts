import type { Extra } from '../../../modules/model/extra';
import type { Offer } from '../../../modules/model/offer';
import type { PlaceArea } from '../../../modules/model/place-area';
import type { Product } from '../../../modules/model/product';
import type { QrCode } from '../../../modules/model/qr-code';
import type { Ticket } from '../../../modules/model/ticket';
import type { TicketOffer } from '../../../modules/model/ticket-offer';
import type { TicketProduct } from '../../../modules/model/ticket-product';
import type { Waiter } from '../../../modules/model/waiter';
import type { PanelArgs, PanelRequest, ViewMode } from '../../../modules/view-service';

const MODES: Readonly<Record<string, ViewMode>> = { view: 'VIEW', edit: 'EDIT', cart: 'CART' };
const EDITORS = ['area', 'table', 'product', 'offer', 'extra', 'waiter'];

/** Which panels the venue shell shows, and on which objects they work. */
export class PanelState {
    private _main: string | null = null;
    private _scnd: string | null = null;
    private _args: PanelArgs = {};
    private _cart: Ticket | null = null;
    /** The arguments of a panel that has closed, but still shows until they go. */
    private _closing: PanelArgs | null = null;

    Apply(request: PanelRequest): void {
        const { main, scnd, args } = request;
        if (args !== undefined) this._args = { ...args };
        if (scnd !== undefined) this._scnd = scnd;
        if (main !== undefined) this._main = main;
        if (scnd === null && args === undefined) this._closing = this._args;
        if (this._main === 'cart' && this._args['ticket']) this._cart = this._args['ticket'] as Ticket;
    }

    /**
     * A panel may close in two steps, and empties its arguments a moment after itself. True when another one has been
     * opened in between: it keeps its own.
     */
    IsOvertaken({ main, scnd, args }: PanelRequest): boolean {
        if (args !== null || main !== undefined || scnd !== undefined) return false;
        const closing = this._closing;
        this._closing = null;
        return closing !== null && closing !== this._args;
    }

    get Published(): PanelRequest {
        return { main: this._main, scnd: this._scnd, args: this._args };
    }

    get Mode(): ViewMode | null {
        return MODES[this._main ?? ''] ?? null;
    }

    get Second(): string | null {
        return this._scnd;
    }

    get Args(): boolean {
        return Object.keys(this._args).length > 0;
    }

    /** Something lies over the ticket list. */
    get IsOpen(): boolean {
        return this._scnd !== null || this.Args;
    }

    /** The second column of a wide screen has something to show. */
    get NeedsRight(): boolean {
        if (this._main !== 'view') return false;
        if (this._scnd === null) return this.Ticket !== null;
        return ['cash', 'account'].includes(this._scnd) || (this.Args && EDITORS.includes(this._scnd));
    }

    get Ticket(): Ticket | null {
        return this._main === 'view' ? this._arg('ticket') : null;
    }

    get Tickets(): boolean {
        return this._main === 'view' && this._scnd === null && (!this.Args || 'ticket' in this._args);
    }

    get Cart(): Ticket | null {
        return this._main === 'cart' ? this._cart : null;
    }

    get CtPr(): Product | null {
        return this.Cart && this._arg('product');
    }

    get Amount(): number {
        return (this.CtPr && this._arg<number>('amount')) ?? 1;
    }

    get Options(): readonly unknown[] {
        return (this.CtPr && this._arg<readonly unknown[]>('options')) ?? NO_OPTIONS;
    }

    get CtTp(): TicketProduct | null {
        return this.Cart && this._arg('ticketproduct');
    }

    get CtTo(): TicketOffer | null {
        return this.Cart && this._arg('ticketoffer');
    }

    get Cash(): boolean {
        return 'cash' in this._args;
    }

    get Account(): boolean {
        return 'account' in this._args;
    }

    get Area(): PlaceArea | null {
        return this._arg('area');
    }

    get Table(): QrCode | null {
        return this._arg('qrcode');
    }

    get Product(): Product | null {
        return this.Cart ? null : this._arg('product');
    }

    get Offer(): Offer | null {
        return this._arg('offer');
    }

    get Extra(): Extra | null {
        return this._arg('extra');
    }

    get Waiter(): Waiter | null {
        return this._arg('waiter');
    }

    private _arg<T>(key: string): T | null {
        return (this._args[key] as T | null | undefined) ?? null;
    }
}

/** One list for all: a new one would count as a change of the panel's input at each redraw. */
const NO_OPTIONS: readonly unknown[] = [];
