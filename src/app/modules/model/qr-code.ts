import type { TableStatus } from '@wire/statuses';
import type { AskWaiter } from './ask-waiter';
import type { BaseObject } from './base/base-object';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { DrawItem } from './draw-item';
import type { ExtraQrCode } from './extra-qr-code';
import type { Place } from './place';
import type { PlaceArea } from './place-area';
import type { Session } from './session';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';
import { commitChanged } from './orders/changed-tickets';

export interface QrCodeData {
    status: TableStatus | null;
    place: Place | null;
    prefix: string | null;
    number: string | null;
    area: PlaceArea | null;
    draw: DrawItem | null;
    /** The access code of the table's QR link, for staff only. */
    authorization: string | null;
    readonly sessions: readonly Session[];
    readonly requests: readonly AskWaiter[];
    readonly tickets: readonly Ticket[];
    readonly extras: readonly ExtraQrCode[];
}

export class QrCodeData extends DataObject {
    static {
        describe(this, 'QRCODE', { parent: 'place' });
    }

    AddSession(session: Session): void {
        this.AddChild('sessions', session);
    }

    DelSession(session: Session): void {
        this.DelChild('sessions', session);
    }

    AddRequest(request: AskWaiter): void {
        this.AddChild('requests', request);
    }

    DelRequest(request: AskWaiter): void {
        this.DelChild('requests', request);
    }

    AddTicket(ticket: Ticket): void {
        this.AddChild('tickets', ticket);
    }

    DelTicket(ticket: Ticket): void {
        this.DelChild('tickets', ticket);
    }
}

/** Table 2 comes before table 10. */
export function byNumber(one: QrCode, other: QrCode): number {
    return Number(one.number) - Number(other.number);
}

/** A table of the venue, with the QR code through which its guests come in. */
export class QrCode extends QrCodeData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('QRCODE', objid, data, options);
    }

    /** The address of the table's QR picture. */
    get qrcode(): string {
        return `${this.data.baseURL}qrcode/qr_${this.objid}_code.png`;
    }

    /** The tickets that are still at this table: one that was moved stays in the list of the old one. */
    override get tickets(): readonly Ticket[] {
        return (this.GetChildren('tickets') as readonly Ticket[]).filter(ticket => ticket.qrcode === this);
    }

    /** Those of a ticket that was moved went along with it. */
    override get requests(): readonly AskWaiter[] {
        return (this.GetChildren('requests') as readonly AskWaiter[]).filter(request => request.qrcode === this);
    }

    override get area(): PlaceArea | null {
        return this.GetChild('area') as PlaceArea | null;
    }

    /** The drawn table moves along. */
    override set area(area: PlaceArea | null) {
        if (this.SetChild('area', area)) this.FieldChanged('area');
        if (!this.draw) return;
        this.draw.area = area;
        area?.AddDrawable(this.draw);
    }

    get IsDelivery(): boolean {
        return false;
    }

    get IsValid(): boolean {
        return isLive(this.status);
    }

    get IsBusy(): boolean {
        // A table has hundreds of old tickets: they are not put in order, and asked for nothing but their age.
        const isOpen = (ticket: Ticket) =>
            ticket.IsRecent && ticket.qrcode === this && ticket.IsValid && (ticket.ToPayment || ticket.ToPrepare);
        return this._lists['tickets']?.Some(ticket => isOpen(ticket as Ticket)) ?? false;
    }

    /** Somebody at the table is waiting for the staff. */
    get Attention(): boolean {
        return this.requests.some(request => request.IsValid && request.IsRecent);
    }

    get IsOnline(): boolean {
        return this.sessions.some(session => session.IsActive);
    }

    override get Children(): readonly BaseObject[] {
        return this.draw ? [...this.requests, this.draw] : this.requests;
    }

    override async DoCommit(force = false): Promise<boolean> {
        const accepted = await super.DoCommit(force);
        return (await commitChanged(this.tickets, force)) && accepted;
    }
}
