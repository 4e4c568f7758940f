import type { Extra } from '../../../../modules/model/extra';
import type { Offer } from '../../../../modules/model/offer';
import type { PlaceArea } from '../../../../modules/model/place-area';
import type { Product } from '../../../../modules/model/product';
import type { ProductOption } from '../../../../modules/model/product-option';
import type { QrCode } from '../../../../modules/model/qr-code';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketOffer } from '../../../../modules/model/ticket-offer';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import type { Waiter } from '../../../../modules/model/waiter';
import type { PanelArgs, PanelRequest, ViewMode } from '../../../../modules/view-service';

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
        if (this._main === 'cart' && this._args.ticket) this._cart = this._args.ticket;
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

    /** How many panels lie over the tables: an order or the settings, and what is open beside or over them. */
    get Depth(): number {
        return Number(this._main !== 'view') + Number(this._isCovered);
    }

    /** What closes the topmost panel. */
    get Behind(): PanelRequest {
        return this._isCovered ? { scnd: null, args: null } : { main: 'view', scnd: null, args: null };
    }

    /** An order is itself an argument. */
    private get _isCovered(): boolean {
        return this._main === 'view' ? this.IsOpen : this._scnd !== null;
    }

    /** The second column of a wide screen has something to show. */
    get NeedsRight(): boolean {
        if (this._main !== 'view') return false;
        if (this._scnd === null) return this.Ticket !== null;
        return ['cash', 'account'].includes(this._scnd) || (this.Args && EDITORS.includes(this._scnd));
    }

    get Ticket(): Ticket | null {
        return this._main === 'view' ? (this._args.ticket ?? null) : null;
    }

    get Tickets(): boolean {
        return this._main === 'view' && this._scnd === null && (!this.Args || 'ticket' in this._args);
    }

    get Cart(): Ticket | null {
        return this._main === 'cart' ? this._cart : null;
    }

    get CtPr(): Product | null {
        return this.Cart && (this._args.product ?? null);
    }

    get Amount(): number {
        return (this.CtPr && this._args.amount) ?? 1;
    }

    get Options(): readonly ProductOption[] {
        return (this.CtPr && this._args.options) ?? NO_OPTIONS;
    }

    get CtTp(): TicketProduct | null {
        return this.Cart && (this._args.ticketproduct ?? null);
    }

    get CtTo(): TicketOffer | null {
        return this.Cart && (this._args.ticketoffer ?? null);
    }

    get Cash(): boolean {
        return 'cash' in this._args;
    }

    get Account(): boolean {
        return 'account' in this._args;
    }

    get Area(): PlaceArea | null {
        return this._args.area ?? null;
    }

    get Table(): QrCode | null {
        return this._args.qrcode ?? null;
    }

    get Product(): Product | null {
        return this.Cart ? null : (this._args.product ?? null);
    }

    get Offer(): Offer | null {
        return this._args.offer ?? null;
    }

    get Extra(): Extra | null {
        return this._args.extra ?? null;
    }

    get Waiter(): Waiter | null {
        return this._args.waiter ?? null;
    }
}

/** One list for all: a new one would count as a change of the panel's input at each redraw. */
const NO_OPTIONS: readonly ProductOption[] = [];
