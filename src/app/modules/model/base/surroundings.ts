import type { InvoiceLetter } from '@wire/invoice-numbers';
import type { ChangeRecord, UpdateRow } from '@wire/records';
import type { TableName } from '@wire/tables';
import type { Observable } from 'rxjs';
import type { BaseObject } from './base-object';
import type { DataObject } from './data-object';
import type { Place } from '../place';
import type { DocumentChain } from '../tax/document-chain';
import type { QrCode } from '../qr-code';
import type { Session } from '../session';
import type { Storage } from './storage';
import type { Ticket } from '../ticket';
import type { TicketChange } from '../ticket-change';

/** How a model object is built; every key is optional. */
export interface ModelOptions {
    /** Built from data, and never sent to the server. */
    volatile?: boolean;
    /** Holds a volatile object and what it references, in place of the main registry. */
    storage?: Storage;
}

/** A change record on its way: complete once its object's data is ready (a photo may have to be read first). */
export interface PendingChange {
    readonly item: BaseObject;
    readonly record: Promise<ChangeRecord | null>;
}

export interface RefreshClock {
    /** False while bulk work holds the refresh tick back. */
    readonly Enable: boolean;
    readonly OnRefreshTick: Observable<void>;
}

/** A server row, a restored change record, or the data of a public record. */
export type Row = Partial<UpdateRow> & Record<string, unknown>;

/** What a venue's options set on this device. */
export interface DevicePreferences {
    isKiosk: boolean;
    ViewMode: string | null;
    ViewTheme: string | null;
    ZoomLevel: number;
    Scrollbar: boolean;
    LoggerCampaign: string | null;
}

/** What a new ticket gets from the server before its first commit. */
export interface NewTicket {
    readonly objid: string;
    readonly orderno: string | null;
    readonly series: string | null;
    readonly invceno: string | null;
}

/** The invoice issued last in a series, to which the next signed document is chained. */
export interface LastInvoice {
    /** Local date, "dd-mm-yyyy". */
    readonly created: string;
    readonly series: string;
    readonly invoice: string;
    /** The beginning of its signature. */
    readonly tbai: string | null;
    /** The identifier of its document, which names its issuer. */
    readonly id?: string | null;
    /** The one before it, for a device that dies before the document is safe, and signs the same invoice again. */
    readonly before?: LastInvoice | null;
}

/**
 * All that the object model asks of the world around it. In the application `dataService` fulfils it, on the server and
 * in tests something smaller does.
 */
export interface ModelSurroundings {
    /** The main registry: the one live object of every record. */
    readonly storage: Storage;
    readonly Clock: RefreshClock;
    readonly OnRefreshCompleted: Observable<void>;
    /** Ends when each row that has come is applied: until then something may be without what came along with it. */
    WhenApplied(): Promise<void>;
    /** The root address of the REST server, with a slash at its end. */
    readonly baseURL: string;

    /** This device's identifier. */
    readonly device: string;
    /** The name of this device in its venue; its series of invoices is named after it. */
    readonly serial: string;
    /** Whether numbers and tax records are made here. For guests the server makes them. */
    readonly IsStaff: boolean;
    /** The zone of the dates on documents, where it is not the device's own. */
    readonly timezone?: string;
    readonly documents: DocumentChain;
    readonly session: Session | null;
    /** The venue that this device works in. */
    readonly place: Place | null;
    /** The table of the guest who uses this device. */
    readonly qrcode: QrCode | null;
    /** None where there is no device to set up. */
    readonly preferences: DevicePreferences | null;

    /** The table-name factory: a new object of the table's class, neither registered nor filled. */
    NewObject(table: TableName, objid: string | null, options?: ModelOptions): DataObject;
    PushChange(changes: PendingChange[]): void;
    /**
     * Hands the pending records on; false when they were refused. Each object is told what became of its record, by its
     * `OnAccepted` or `OnRefused`. Where records are kept on the device, `onStore` is called just before.
     */
    CommitChanges(force?: boolean, onStore?: () => void): Promise<boolean>;
    FetchByObjid(table: TableName, objid: string): Promise<{ errorcode: number; info?: Row }>;
    /** Asks the server; `params` follow the common ones. Rejects on an HTTP failure. */
    DoRequest(
        path: string,
        params?: Record<string, string | number>,
    ): Promise<{ errorcode: number } & Record<string, unknown>>;
    CreateTicket(ticket: Ticket): Promise<NewTicket | null>;
    /** The next number of a series, which counts as used from now on; null when there is none to be had. */
    NextInvoice(letter: InvoiceLetter): Promise<string | null>;
    GetLastInvoice(place: Place): Promise<LastInvoice | null>;
    SetLastInvoice(change: TicketChange): void;
    LogTicketAction(ticket: Ticket): Promise<void>;
    /** The bytes of a stored file, or null when it cannot be had. */
    FetchFile(url: string): Promise<Uint8Array | null>;
    /** Tells the user of a trouble that lasts, by the name of its text. */
    Warn(text: string, values?: readonly string[]): void;
    /** The picture at an address as PNG in base64, or null when it cannot be read. */
    ReadPicture(url: string): Promise<string | null>;
}
