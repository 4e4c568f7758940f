import { methodOf, paymentOf, type PaymentCode } from '@wire/payments';
import type { ChangeRecord } from '@wire/records';
import { readRefunds, writeRefunds } from '@wire/refunds';
import { isCalledOff, isOpen, type TicketStatus } from '@wire/statuses';
import type { TableName } from '@wire/tables';
import { INVOICE_MAX_PRICE } from '@wire/taxes';
import { RECENT_MS } from '@wire/time';
import { uuidv4 } from '@wire/uuid';
import type { Subject } from 'rxjs';
import type { AskWaiter } from './ask-waiter';
import type { BaseObject } from './base/base-object';
import type { DataObject } from './base/data-object';
import { ChargedAccount } from './orders/charged-account';
import { GivenBack } from './orders/given-back';
import { knownZone } from './values/local-time';
import { PriceParts, priceParts, shareOut, splitTax, toCents } from './values/price-parts';
import type { Product } from './product';
import type { ProductOption } from './product-option';
import type { Session } from './session';
import { sharedTime } from './values/shared-clock';
import type { ModelOptions, ModelSurroundings, NewTicket, PendingChange, Row } from './base/surroundings';
import { knownPayment, TakenPayment } from './orders/taken-payment';
import { TicketCommit } from './orders/ticket-commit';
import { TicketControl } from './orders/ticket-control';
import type { TicketData } from './ticket-data';
import { type CartChange, TicketEdits } from './orders/ticket-edits';
import type { TicketExtra } from './ticket-extra';
import type { TicketInvoice } from './ticket-invoice';
import type { TicketOffer } from './ticket-offer';
import { TicketProduct } from './ticket-product';
import { TicketRecords } from './orders/ticket-records';
import { type Terms, TicketUpdate } from './orders/ticket-update';

export { TicketData } from './ticket-data';
export type { CartChange } from './orders/ticket-edits';
export type { PaymentCode } from '@wire/payments';

const PAYMENT_REQUESTS: readonly (string | null)[] = ['PAYCASH', 'PAYCARD', 'REFUND'];

/** Something that printers have to hear of; `isauto` when it comes of a payment that was taken here. */
export interface TicketEvent {
    readonly ticket: Ticket;
    readonly event: 'OnPrint' | 'OnDrawer' | 'OnStore' | 'OnCommit';
    readonly isauto: boolean;
}

/** What was typed when a product was ordered. */
export interface ItemInfo {
    readonly fixedp?: number | null;
    readonly market?: number | null;
    readonly weight?: number | null;
}

export interface SplitPrice {
    readonly base: PriceParts & { Val: number };
    readonly tax: PriceParts & { Val: number };
    readonly total: PriceParts & { Val: number };
    readonly rate: number;
}

/** The lists whose objects make up the ticket's price. */
const CHARGED = ['products', 'offers', 'extras'] as const;

const valued = (value: number) => ({ ...priceParts(value), Val: value });

/** An order and its bill, at a table or at the bar. */
export class Ticket extends TicketRecords {
    /** A payment that waits until the invoice which the ticket needs has been made. */
    pendpay: PaymentCode | null = null;
    private _control: TicketControl | null = null;
    private _sums: TicketUpdate | null = null;
    private readonly _commit = new TicketCommit(this);
    private _print_requested = false;
    private _dopen_requested = false;
    private _onpay_requested = false;
    private _edits: TicketEdits | null = null;
    /** The payment that had been heard of here before the ticket was changed: the server may know of another one. */
    private _payment = '';
    /** Payments that have come since, and about which somebody here has done something: that is no second payment. */
    private readonly _handled = new Set<string>();
    private _money: TakenPayment | null = null;
    private _back: GivenBack | null = null;
    private _charged: ChargedAccount | null = null;
    /** The call for it that was made here last. Before that is sent, a colleague may move the order to another table. */
    private _call: AskWaiter | null = null;

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKET', objid, data, options);
    }

    // Events

    get OnPrint(): Subject<{ isauto: boolean }> {
        return this._Stream('OnPrint');
    }

    get OnDrawer(): Subject<{ isauto: boolean }> {
        return this._Stream('OnDrawer');
    }

    get OnModify(): Subject<CartChange> {
        return this._Stream('OnModify');
    }

    get OnCancel(): Subject<void> {
        return this._Stream('OnCancel');
    }

    /** What was changed is stored now: what goes with it can be stored in the same step. */
    get OnStore(): Subject<void> {
        return this._Stream('OnStore');
    }

    get OnCommit(): Subject<void> {
        return this._Stream('OnCommit');
    }

    get OnPayment(): Subject<void> {
        return this._Stream('OnPayment');
    }

    /**
     * Tells the venue as well, whose printing follows all tickets: the screen on which this one was changed may be gone
     * by now.
     */
    Announce(event: TicketEvent['event'], isauto = false): void {
        (this[event] as Subject<unknown>).next({ isauto });
        this.place?.OnTicket.next({ ticket: this, event, isauto });
    }

    private get _update(): TicketUpdate {
        return (this._sums ??= new TicketUpdate(this));
    }

    get TicketControl(): TicketControl {
        return (this._control ??= new TicketControl(this));
    }

    /** The zone of the dates on its papers; none where only this device's own clock is left to go by. */
    get timezone(): string | undefined {
        return knownZone(this.place?.address?.timezone) ?? this.data.timezone;
    }

    // Items

    /** A unit that has moved to another ticket stays in the list of the old one. */
    override get products(): readonly TicketProduct[] {
        return (this.GetChildren('products') as readonly TicketProduct[]).filter(item => item.ticket === this);
    }

    override get offers(): readonly TicketOffer[] {
        return this._OwnOf('offers') as readonly TicketOffer[];
    }

    override get extras(): readonly TicketExtra[] {
        return this._OwnOf('extras') as readonly TicketExtra[];
    }

    override get invoices(): readonly TicketInvoice[] {
        return this._OwnOf('invoices') as readonly TicketInvoice[];
    }

    /** The same holds for what the server gives to an order of its own, with the second of two payments. */
    private _OwnOf(list: string): readonly DataObject[] {
        return this.GetChildren(list).filter(part => {
            const ticket = part.GetChild('ticket');
            // What has not come yet names no ticket; and the copy in a report has the parts of the live one.
            return !ticket || ticket === this || (ticket.objid !== null && ticket.objid === this.objid);
        });
    }

    get IsEmpty(): boolean {
        return this.Length === 0;
    }

    get Length(): number {
        return this.products.filter(item => item.IsValid).length;
    }

    override get Children(): readonly BaseObject[] {
        const { products, requests, offers, extras, invoices, changes } = this;
        const calls = new Set(this._call ? [...requests, this._call] : requests);
        return [...products, ...calls, ...offers, ...extras, ...invoices, ...changes];
    }

    /** A new unit of a product with its options; it is on the ticket only when `CartAdd` has put it there. */
    ToCart(
        product: Product,
        options: readonly ProductOption[],
        info: ItemInfo | null = null,
        comments: string | null = null,
    ): TicketProduct {
        const fixedp = info?.fixedp ?? null;
        const item = new TicketProduct(null, this.data, this._options);
        item.ticket = this;
        item.product = product;
        item.comments = comments;
        item.fixed = fixedp !== null;
        item.market = info?.market ?? null;
        item.weight = info?.weight ?? null;
        item.status = 'AC';
        for (const option of options) item.CartAdd(option);
        item.price = item.TotalPrice;
        item.charge = fixedp ?? item.ChargePrice;
        return item;
    }

    CartAdd(...items: TicketProduct[]): void {
        for (const item of items) this._Add(item);
        this.DoUpdate();
    }

    /** Without `todelete` the caller has given the unit its status already. */
    CartDel(item: TicketProduct, todelete = true): void {
        this._Remove(item, todelete);
        this.DoUpdate();
    }

    /** One unit in place of another, worked out once: an offer that held the old one takes the new one in. */
    CartSet(old: TicketProduct, item: TicketProduct | null): void {
        // What disappears from the bill is only what the new one costs less.
        if (item) old.price = Math.max(0, toCents((old.price ?? 0) - (item.price ?? 0)));
        this._Remove(old, true);
        if (item) this._Add(item);
        this.DoUpdate();
    }

    /** Takes everything off, or only some units. */
    CartClear(items: readonly TicketProduct[] = this.products): void {
        for (const item of items) this._Remove(item, true);
        this.DoUpdate();
    }

    DoChange(operation: CartChange['operation'], product: TicketProduct | null): void {
        const change = { operation, product };
        (this._edits ??= new TicketEdits()).Add(change);
        this.OnModify.next(change);
        this.place?.OnCartChange.next();
    }

    /** What was changed here since somebody last took it; null when nothing was. */
    get Edits(): TicketEdits | null {
        return this._edits;
    }

    TakeEdits(): TicketEdits | null {
        const edits = this._edits;
        this._edits = null;
        return edits;
    }

    private _Add(item: TicketProduct): void {
        this.AddProduct(item);
        this.DoChange('add', item);
    }

    private _Remove(item: TicketProduct, todelete: boolean): void {
        if (todelete) item.status = 'DE';
        this.DoChange('del', item);
    }

    override get comments(): string | null {
        return this.Record.comments as string | null;
    }

    override set comments(text: string | null) {
        if (text === this.comments) return;
        this.DoChange('set', null);
        if (this.patchValue(this.Record, 'comments', text)) this.FieldChanged('comments');
    }

    // Status

    override get status(): TicketStatus | null {
        return this.Record.status as TicketStatus | null;
    }

    /** Any status may follow any other. Where nobody follows the preparation, what is paid is ready too. */
    override set status(value: TicketStatus | null) {
        // A corrected method is no new payment, also when the order has been served since.
        if (value === 'PD' && this.paidon && this.IsPaid) return;
        if (value === 'PD' && this.status !== 'PD' && this.place?.IsDirect) this._SetStatus('RD');
        this._SetStatus(value);
    }

    private _SetStatus(value: TicketStatus | null): void {
        // An order that was ready can be made ready again when something has come onto it since.
        if (value === this.status && (value !== 'RD' || this.IsReady)) return;
        if (value && ['AC', 'PD', 'DE', 'CC'].includes(value)) this._RemoveRequests();
        // Units that are cancelled ask whether the ticket has been paid, which its new status does not tell.
        for (const item of this.products) item.status = value;
        if (this.patchValue(this.Record, 'status', value)) this.FieldChanged('status');
        this._UpdateFlags();
        if (value === 'PD') Object.assign(this, { paidon: new Date(sharedTime()), payid: uuidv4() });
        if (value === 'PR' || value === 'AC') this.payment = null;
        if (value === 'PP') this.paidby = this.data.session;
        this.DoRefresh(this.table, true);
        this.place?.DoRefresh(this.table, true);
    }

    override patchValue(dst: Record<string, unknown>, property: string, value: unknown): boolean {
        const before = dst[property];
        const changed = super.patchValue(dst, property, value);
        if (changed && property === 'status' && before && value === 'PD') this.OnPayment.next();
        return changed;
    }

    /** A cancelled order without anything on it is a deleted one. */
    DoCancel(silent = false): void {
        if (this.IsEmpty) {
            this.status = 'DE';
            return;
        }
        if (!silent) this.OnCancel.next();
        for (const item of this.products) if (item.status === 'AC' && !item.IsServed) this.DoChange('del', item);
        this.status = 'CC';
    }

    override DoUpdate(): void {
        this._UpdateFlags();
        this.DoRefresh(this.table, true);
        // Whoever works on the ticket sees its sum at once, also while rows that arrive hold the redraws back.
        if (!this.data.Clock.Enable) this._EmitRefresh();
    }

    /** The offers and supplements that could be had when the ticket was last composed or edited. */
    get Terms(): Terms | null {
        return this._update.Terms;
    }

    /**
     * Chooses offers and supplements anew for what is on the ticket now, as an open editor does: of those that can be had
     * now, or of those with which it was agreed.
     */
    Reckon(agreed: Terms | null = null): void {
        const { isopen, isagreed } = this;
        this._update.IsOrdered = this.isopen = true;
        this.isagreed = agreed !== null;
        if (agreed) this._update.Terms = agreed;
        this.DoUpdate();
        this._update.IsOrdered = false;
        Object.assign(this, { isopen, isagreed });
    }

    /** The marks that tell what became of all units, and what the status means for supplements. */
    private _UpdateFlags(): void {
        if (this.IsComplete) {
            const valid = this.products.filter(item => item.IsValid);
            const toPay = valid.some(item => item.HasEvent('PP') && !item.HasEvent('PD'));
            this._SetFlagValue('TicketReady', this._AreUnitsReady);
            this._SetFlagValue('TicketToPay', toPay);
            this._SetFlagValue('TicketPaid', this._AreUnitsPaid);
        }
        const { status } = this;
        for (const applied of this.extras) {
            const once = applied.extra?.type === 'TICKET';
            if (status === 'CC' && once) applied.status = this.IsPaid ? 'UN' : 'DE';
            if (status === 'DE' && once) applied.status = 'DE';
        }
    }

    get IsPaid(): boolean {
        return this.status === 'PD' || this.account !== null || this._GetFlagValue('TicketPaid');
    }

    /** Its money has come: what is taken off has to be given back. */
    get IsSettled(): boolean {
        return this.IsPaid && !this.IsToPay;
    }

    get IsToPay(): boolean {
        return this.status === 'PP' || (this.status !== 'PD' && this._GetFlagValue('TicketToPay'));
    }

    /** The units tell best: something may have come onto the ticket, or have been served, on another device. */
    get IsReady(): boolean {
        if (this.IsComplete) return this._AreUnitsReady;
        return this.status === 'RD' || this._GetFlagValue('TicketReady');
    }

    /** What was refunded before the ticket was opened again says nothing of the units that have come since. */
    private get _AreUnitsPaid(): boolean {
        const valid = this.products.filter(item => item.IsValid);
        const isOpenAgain = this.paidon === null && valid.every(({ status }) => status === 'DE');
        return valid.length > 0 && !isOpenAgain && valid.every(item => item.HasEvent('PD'));
    }

    /** Nothing is left to prepare. What waits for its refund needs no cook. */
    private get _AreUnitsReady(): boolean {
        const valid = this.products.filter(item => item.IsValid);
        return valid.length > 0 && valid.every(item => item.status !== 'AC' || item.HasEvent('RD'));
    }

    get IsPayPal(): boolean {
        return this.IsToPay && this.payment === 'PAYPAL';
    }

    get IsRecent(): boolean {
        const since = sharedTime() - RECENT_MS;
        return (this.created?.getTime() ?? 0) > since || (this.paidon?.getTime() ?? 0) > since;
    }

    /** What is still to be paid stays with its table, however long its guests sit there. */
    get IsCurrent(): boolean {
        return this.IsRecent || this.ToPayment;
    }

    get IsValid(): boolean {
        if (!this.IsLoaded && !this.ToCommit) return false;
        if (this.status === 'CC') return this.ToRefund !== null;
        return this.status !== 'PR' && this.status !== 'DE';
    }

    /** Its offers and supplements cost something: it is valid, or being composed. */
    get IsCharged(): boolean {
        return this.status === 'PR' || this.IsValid;
    }

    /** Cancelled, with nothing left to give back. */
    get IsCancelled(): boolean {
        return isCalledOff(this.status) && this.ToRefund === null;
    }

    get ToCancel(): boolean {
        return this.status === 'CC';
    }

    InSession(session: Session): boolean {
        return this.session === session && this.IsValid && this.IsRecent;
    }

    // Payment

    override get payment(): PaymentCode | 'UNKNOWN' | null {
        const stored = this.Record.payment as string | null;
        if (!stored) return this.IsPaid ? 'UNKNOWN' : null;
        return methodOf(stored);
    }

    override set payment(value: PaymentCode | null) {
        // An order that is being changed here may still look open when a colleague was paid for it.
        if (this.IsPaid) this._Handle();
        if (value && !this.IsPaid) {
            const drawer =
                (value === 'PAYCASH' && this.place?.OpenOnCash) || (value === 'PAYCARD' && this.place?.OpenOnCard);
            this.DoPrint(Boolean(drawer), true, true);
            // What staff took off before was never charged, so it can't be given back either; nor was what came twice.
            const free = this.extras.filter(applied => applied.status === 'UN' || !applied.Counts);
            for (const applied of free) applied.status = 'DE';
            // From now on the units keep their charges, and those may come of two devices.
            if (this.IsComplete) this._update.ChargeUnits();
        }
        // All that was paid is sent with the payment, an account's too: another device may be changing it at this moment.
        if (value && !this.IsSettled) {
            for (const applied of [...this.offers, ...this.extras]) if (applied.IsValid) applied.Touch();
            this.FieldChanged('price');
        }
        if (this.patchValue(this.Record, 'payment', value)) this.FieldChanged('payment');
        if (value) this.status = value === 'PAYACCOUNT' ? 'PP' : 'PD';
        else {
            this.paidby = null;
            this.given = null;
            this.paidon = null;
            this.payid = null;
        }
    }

    /** Whoever takes money, or gives it back, knows of the payment that is shown. */
    private _Handle(): void {
        const shown = paymentOf(this.Change);
        if (shown) this._handled.add(shown);
    }

    /** Notes that the money for these units goes back, `once` of which was charged for the ticket and not for them. */
    GiveBack(items: readonly TicketProduct[], amount: number, once: number): void {
        this._Handle();
        const charges = items.map(item => item.OfferCharge());
        const shares = shareOut(toCents(amount - once), charges);
        const amounts = Object.fromEntries(items.map((item, at) => [item.objid ?? item._uuid, shares[at]]));
        if (once) amounts[''] = once;
        const payment = paymentOf(this.Change);
        this.refunds = writeRefunds([...readRefunds(this.refunds), { id: uuidv4(), payment, amounts }]);
    }

    override get account(): TicketData['account'] {
        return this.GetChild('account') as TicketData['account'];
    }

    override set account(account: TicketData['account']) {
        if (this.SetChild('account', account)) {
            this.FieldChanged('account');
            if (!this.paidon) this.payid = account && uuidv4();
        }
        if (account && this.patchValue(this.Record, 'payment', 'PAYACCOUNT')) this.FieldChanged('payment');
    }

    // Requests of the table

    get requests(): readonly AskWaiter[] {
        return this.qrcode?.requests.filter(request => request.ticket === this) ?? [];
    }

    get request(): AskWaiter | null {
        return this.requests.find(request => request.IsValid) ?? null;
    }

    set request(request: AskWaiter | null) {
        if (request) {
            this._call = request;
            this.qrcode?.AddRequest(request);
        } else if (this.request) this.request.status = 'DE';
    }

    private _RemoveRequests(): void {
        const { request } = this;
        if (request && PAYMENT_REQUESTS.includes(request.reason)) request.status = 'DE';
        this.qrcode?.DoRefresh('ASKWAITER');
    }

    /** So large a ticket needs an invoice of its own. */
    get ToInvoice(): boolean {
        return !this.IsCancelled && (this.price ?? 0) >= INVOICE_MAX_PRICE;
    }

    // Printing

    /** With `oncommit` the next commit prints, when the ticket has its number. */
    DoPrint(drawer = false, isauto = false, oncommit = false): void {
        if (!oncommit) {
            this.Announce('OnPrint', isauto);
            return;
        }
        this._print_requested = true;
        this._dopen_requested ||= drawer;
        this._onpay_requested ||= isauto;
    }

    /** What the next commit has to print and open. A later payment asks for itself. */
    TakePrintRequests(): { print: boolean; drawer: boolean; isauto: boolean } {
        const requests = {
            print: this._print_requested,
            drawer: this._dopen_requested,
            isauto: this._onpay_requested,
        };
        this._print_requested = this._dopen_requested = this._onpay_requested = false;
        return requests;
    }

    // Commits

    get IsCommitting(): boolean {
        return this.Numbered !== null;
    }

    /** Ends when the commits under way have their numbers and records; null while there is none. */
    get Numbered(): Promise<void> | null {
        return this._commit.Running;
    }

    override DoCommit(force = true): Promise<boolean> {
        return this._commit.DoCommit(force);
    }

    /** The server has made room for the ticket, which is updated there from now on. */
    OnCreated({ objid, orderno, series, invceno }: NewTicket): void {
        const isInRecord = !this._toInsert;
        this.OnResolve(objid);
        this._toInsert = false;
        this._isLoaded = true;
        this.Record.orderno = orderno;
        if (invceno && !this.invceno) Object.assign(this, { series, invceno });
        if (isInRecord) this.DoRefresh(this.table);
        else this.FieldChanged('status');
    }

    // Amounts and short forms

    /**
     * Two devices may have added to an order at the same time, each with a sum of its own: what is still to be paid is
     * always added up.
     */
    override get price(): number | null {
        const isOwed = !this.IsPaid && isOpen(this.status) && !this.IsVolatile && this.IsRecent;
        return isOwed && this.IsComplete ? this._update.Price : (this.Record.price as number | null);
    }

    override set price(price: number | null) {
        if (this.patchValue(this.Record, 'price', price)) this.FieldChanged('price');
    }

    get Price(): PriceParts & { Val: number } {
        return valued(this.price ?? 0);
    }

    get SplitPrice(): SplitPrice {
        const total = toCents(this.price ?? 0);
        const { base, tax } = splitTax(total, this.taxrate);
        return { base: valued(base), tax: valued(tax), total: valued(total), rate: this.taxrate };
    }

    get OrderNo(): string | null {
        return this.orderno?.replace(/^[^-]*-/, '') || null;
    }

    get TableNo(): number | null {
        return this.qrcode ? parseInt(this.qrcode.number ?? '') : null;
    }

    get BarTicket(): boolean {
        return this.qrcode === null;
    }

    /** Who took the order: the staff, or a guest through the table's QR code. */
    get source(): 'SF' | 'QR' | 'BR' {
        if (!this.session) return 'BR';
        return this.session.user ? 'SF' : 'QR';
    }

    // Lists of what is to be done

    get ProductsToPrepare() {
        return this.TicketControl.ProductsToPrepare;
    }

    get ProductsDelivered() {
        return this.TicketControl.ProductsDelivered;
    }

    get ProductsToRefund() {
        return this.TicketControl.ProductsToRefund;
    }

    get ProductsCancelled() {
        return this.TicketControl.ProductsCancelled;
    }

    get OffersToRefund() {
        return this.TicketControl.OffersToRefund;
    }

    get OffersToDeliver() {
        return this.TicketControl.OffersToDeliver;
    }

    get ExtrasToPrepare() {
        return this.TicketControl.ExtrasToPrepare;
    }

    get ExtrasToRefund() {
        return this.TicketControl.ExtrasToRefund;
    }

    get ExtrasToDeliver() {
        return this.TicketControl.ExtrasToDeliver;
    }

    get ToPrepare(): boolean {
        return this.TicketControl.ToPrepare;
    }

    get ToPayment(): boolean {
        return this.TicketControl.ToPayment;
    }

    get ToRefund(): string | null {
        return this.TicketControl.ToRefund;
    }

    // Rows and refreshes

    /** What was changed here and not sent yet wins over the row, field by field. */
    protected override get _CanUpdate(): boolean {
        return true;
    }

    override OnUpdate(row: Row): boolean {
        // Only announced yet: its row holds nothing, and must not pass for an answer to what is on its way.
        if (row.status === 'PA') {
            console.log('[WARNING] Receiving ticket in pending activation state');
            return false;
        }
        const before = this.IsLoaded ? this.status : null;
        const changed = super.OnUpdate(row);
        if (before && before !== 'PD' && this.status === 'PD') {
            this.OnPayment.next();
            // Where payment comes first, whoever took it tells the kitchen of all that was paid.
            if (this.place?.IsPrepay) this.TakeEdits();
        }
        return changed;
    }

    protected override _OnUpdate(row: Row): void {
        const isChanged = this.IsLoaded && (this.IsChanged || this.IsHandingOn || this._hasChangedItems());
        if (!isChanged) this._payment = paymentOf(row);
        super._OnUpdate(row);
        const amount = this._back?.Overruled(row) ?? 0;
        if (amount > 0) this.place?.OnBackTwice.next({ ticket: this, amount });
        const meant = this._charged?.Overruled(row);
        if (meant) void this.data.WhenApplied().then(() => this._tellOtherAccount(meant));
        const overruled = this._money?.Overruled(row);
        // What only that payment covers is an order of its own now, whose rows may come next.
        if (overruled) void this.data.WhenApplied().then(() => this._tellPaidTwice(overruled));
    }

    private _tellPaidTwice(payment: string): void {
        const order = this.place?.tickets.find(({ payid }) => payid === payment);
        if (!order || order.ToRefund) this.place?.OnPaidTwice.next({ ticket: this, order: order ?? null });
    }

    private _tellOtherAccount(meant: string): void {
        const account = this.place?.payaccounts.find(({ objid }) => objid === meant);
        if (account) this.place!.OnOtherAccount.next({ ticket: this, meant: account });
    }

    override Restore(change: ChangeRecord): void {
        // The stored row may have a payment that nobody here had heard of: half of each would be an order opened again.
        const isHeard = change.seen?.includes(this._payment) ?? true;
        super.Restore(isHeard ? change : { ...change, changed: undefined });
        (this._money ??= new TakenPayment()).Sent(change);
        (this._back ??= new GivenBack()).Sent(change);
        (this._charged ??= new ChargedAccount()).Sent(change);
        this._payment = knownPayment(change);
    }

    /** Its own record says which payment was known here when something on it was changed. */
    protected override _CollectChanges(changes: PendingChange[]): void {
        if (this._hasChangedItems()) this.Touch();
        super._CollectChanges(changes);
    }

    protected override _ChangesTaken(record: ChangeRecord): void {
        super._ChangesTaken(record);
        record.seen = [...new Set([this._payment, ...this._handled])];
        this._handled.clear();
        (this._money ??= new TakenPayment()).Sent(record);
        (this._back ??= new GivenBack()).Sent(record);
        (this._charged ??= new ChargedAccount()).Sent(record);
        this._payment = knownPayment(record);
    }

    /** Somebody works on the ticket here. What the server sends has its sums already. */
    private get _IsWorked(): boolean {
        // During a load thousands of units come before their tickets, and each would look at the others.
        return this.isopen || this.IsChanged || (this.IsLoaded && this._hasChangedItems());
    }

    private _hasChangedItems(): boolean {
        // Units that have moved to another ticket are still listed here.
        const isChanged = (child: DataObject) => child.IsChanged && child.GetChild('ticket') === this;
        return CHARGED.some(name => this._lists[name]?.Some(isChanged));
    }

    protected override get _IsFollowed(): boolean {
        return super._IsFollowed || this._IsWorked;
    }

    override DoRefresh(table: TableName, now = false): void {
        this._control?.Invalidate();
        super.DoRefresh(table, now);
    }

    /** Works out offers, supplements and sums, where that is done here. */
    Recalculate(): void {
        if (this._IsWorked && this.IsComplete) this._update.OnUpdate();
    }

    /** The same after news. What others add while a payment is on its way was not paid with it. */
    Recheck(): void {
        if (!this.IsPaid || !this.IsCommitting) this.Recalculate();
    }

    protected override _EmitRefresh(): void {
        this.Recheck();
        this._control?.OnUpdate();
        super._EmitRefresh();
    }
}
