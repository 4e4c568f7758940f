/*
 * Gives the model everything it expects around it, held in memory, so that tests can steer and
 * inspect it. Changes arrive through PushChange, wait in a list and are accepted or refused by
 * CommitChanges; accepted ones are kept in committed. In the other direction, Apply feeds server
 * rows to the objects in storage and creates those that are not there yet. Tests set fields such
 * as refuses, files, created and last beforehand to decide what the model gets as an answer.
 */
import { invoiceNumber, type InvoiceLetter } from '@wire/invoice-numbers';
import type { ChangeRecord, UpdateRow } from '@wire/records';
import type { TableName } from '@wire/tables';
import { toServerTime } from '@wire/time';
import { Subject } from 'rxjs';
import type { Transaction } from '../../data/commits';
import type { DataObject } from '../base/data-object';
import { DocumentChain } from '../tax/document-chain';
import { MODEL_CLASSES } from '../model-classes';
import type { Place } from '../place';
import type { QrCode } from '../qr-code';
import type { Session } from '../session';
import { Storage } from '../base/storage';
import type { LastInvoice, ModelOptions, ModelSurroundings, NewTicket, PendingChange, Row } from '../base/surroundings';
import type { TicketChange } from '../ticket-change';
import { issueTime } from '../values/local-time';

/** Surroundings for tests of the model: a clock that ticks when it is told to, and a list of what was committed. */
export class TestSurroundings implements ModelSurroundings {
    readonly storage = new Storage();
    private readonly _opened = toServerTime(Date.now());
    readonly OnRefreshCompleted = new Subject<void>();
    readonly baseURL = 'http://localhost/zbo-server/';
    readonly Clock = { Enable: true, OnRefreshTick: new Subject<void>() };
    readonly device = 'test-device';
    readonly serial = 'ABC123';
    readonly IsStaff = true;
    /**
     * Fields are set in the order in which they are written, so while this constructor runs,
     * files, warnings and last do not exist yet.
     */
    readonly documents: DocumentChain = new DocumentChain(this);
    readonly preferences = null;
    timezone?: string;
    session: Session | null = null;
    place: Place | null = null;
    qrcode: QrCode | null = null;
    readonly committed: ChangeRecord[] = [];
    /** Set to make the next commits be refused. */
    refuses = false;
    /** Applies the rows that the server makes of a transaction, where a test cares for them. */
    OnServer: (() => void) | null = null;
    /** What the server answers to the next new tickets. */
    readonly created: NewTicket[] = [];
    readonly numbers: Record<InvoiceLetter, number> = { T: 0, R: 0, A: 0, F: 0 };
    /** The stored files by their addresses. */
    readonly files = new Map<string, string>();
    readonly warnings: string[] = [];
    last: LastInvoice | null = null;
    private _pending: PendingChange[] = [];

    NewObject(table: TableName, objid: string | null, options?: ModelOptions): DataObject {
        return new MODEL_CLASSES[table](objid, this, options);
    }

    async WhenApplied(): Promise<void> {}

    PushChange(changes: PendingChange[]): void {
        this._pending.push(...changes);
    }

    async CommitChanges(): Promise<boolean> {
        // The list is exchanged before the first await, so a change that is pushed during this
        // commit waits for the next one instead of being lost or sent twice.
        const pending = this._pending;
        this._pending = [];
        for (const { item, record } of pending) {
            const change = await record;
            // A record that comes to nothing is passed over: its item hears neither of acceptance
            // nor of refusal.
            if (!change) continue;
            if (this.refuses) {
                item.OnRefused(change);
                continue;
            }
            this.committed.push(change);
            item.OnAccepted(change);
        }
        return !this.refuses;
    }

    /** Commits what the work names; unlike the application's, it holds nobody else up. */
    async InTransaction(work: (transaction: Pick<Transaction, 'SendCommit' | 'ForceCommit'>) => unknown) {
        // Keyed by the object, so one that is named twice is committed once, in the way named
        // last. Nothing is committed until the work has ended, and then one follows the other.
        const commits = new Map<DataObject, () => Promise<unknown>>();
        await work({
            SendCommit: item => commits.set(item, () => item.DoCommit()),
            ForceCommit: item => commits.set(item, () => item.ForceCommit()),
        });
        for (const commit of commits.values()) await commit();
        if (!this.refuses) this.OnServer?.();
        return !this.refuses;
    }

    async FetchByObjid(): Promise<{ errorcode: number; info?: Row }> {
        return { errorcode: 3 };
    }

    async DoRequest(): Promise<{ errorcode: number }> {
        return { errorcode: 4 };
    }

    async CreateTicket(): Promise<NewTicket | null> {
        // Answers are used up in the order in which the test queued them; after that the answer is
        // null.
        return this.created.shift() ?? null;
    }

    async NextInvoice(letter: InvoiceLetter): Promise<string | null> {
        // Counted up before use, so the first T invoice is T00000001. Each letter has its own
        // count.
        return invoiceNumber(letter, ++this.numbers[letter]);
    }

    async GetLastInvoice(): Promise<LastInvoice | null> {
        return this.last;
    }

    SetLastInvoice(change: TicketChange): void {
        const { reason, series, invoice, ticketbai } = change;
        // A cancellation does not become the last invoice, so the entry before it stays.
        if (reason === 'C') return;
        // Holds the day as text, taken now. When the change is given another date later, this
        // entry keeps the day of issue.
        this.last = {
            created: issueTime(change.created, change.ticket?.timezone)[0],
            series: series!,
            invoice: invoice!,
            tbai: ticketbai?.sign ?? null,
            id: ticketbai?.id ?? null,
        };
    }

    async LogTicketAction(): Promise<void> {}

    async FetchFile(url: string): Promise<Uint8Array | null> {
        const text = this.files.get(url);
        // Compared with undefined, so that an empty file gives no bytes and only an absent one
        // gives null.
        return text === undefined ? null : new TextEncoder().encode(text);
    }

    Warn(text: string, values: readonly string[] = []): void {
        this.warnings.push([text, ...values].join(' '));
    }

    async ReadPicture(_url: string): Promise<string | null> {
        return null;
    }

    /** Applies server rows, each to its object, as they would arrive. One that names no time was made just now. */
    Apply(...rows: (Partial<UpdateRow> & { table: TableName; objid: string })[]): void {
        for (const row of rows) {
            const times = { updated: '2027-01-01 12:00:00', created: this._opened };
            // What the row itself says comes last and wins over the default action and times.
            const full = { _actn: 'do_update', ...times, ...row } as Row;
            const key = row.table === 'SESSION' ? (row.id as string) : row._uuid;
            let object = this.storage.GetByRef(row.table, row.objid, key);
            // A new object is put into the storage before it takes in its row, and a later row for
            // the same id finds it there. Rows are applied in the order given.
            if (!object) this.storage.AddObject((object = this.NewObject(row.table, row.objid)));
            object.OnChange(full);
        }
    }

    Get<T extends DataObject>(table: TableName, objid: string): T {
        // The cast hides that an unknown id gives no object, so the row has to be applied first.
        return this.storage.GetByRef(table, objid) as T;
    }

    Tick(): void {
        // Subscribers run before this returns, so a test can check their immediate effects on its
        // next line.
        this.Clock.OnRefreshTick.next();
    }
}
