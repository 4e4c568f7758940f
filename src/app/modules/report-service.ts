import { Injectable, OnDestroy, inject } from '@angular/core';
import type { UpdateRow } from '@wire/records';
import { REPORTED_TABLES } from '@wire/reports';
import type { TableName } from '@wire/tables';
import { Subject, Subscription } from 'rxjs';
import { dataService } from './data-service';
import { ServiceRequests } from './data/service-requests';
import type { DataObject } from './model/base/data-object';
import type { PayAccount } from './model/pay-account';
import type { Place } from './model/place';
import { sharedTime } from './model/values/shared-clock';
import { isServerId, type Storage } from './model/base/storage';
import type { Ticket } from './model/ticket';
import type { TicketProduct } from './model/ticket-product';
import { TimeSlice } from './store/time-slice';
import { syncService, type RequestParams } from './sync-service';

/** What the reports show: a span of time, and the steps between which they add up. */
export interface PeriodRecord {
    readonly ini: Date;
    readonly end: Date;
    readonly steps: readonly { readonly date: Date; readonly text: string }[];
}

export type PeriodLength = 'DAY' | 'WEEK' | 'MONTH' | '3MONTH' | 'YEAR';

/** What is chosen for the period. */
export interface PeriodConfig {
    readonly step: PeriodLength;
    /** The period's first day, at 00:00. */
    readonly inidate: Date;
    /** The chosen day of the month. A shorter month takes its last day instead, and the next one this day again. */
    readonly day: number;
    /** When every report day starts, as it was typed. */
    readonly time: string;
}

/** What was sold of one product in the period. */
export interface ProductSales {
    readonly objid: string;
    readonly name: string | null;
    readonly price: number | null;
    readonly items: readonly { readonly objid: string; readonly inoffer: boolean; readonly charge: number }[];
}

interface ProductsAnswer {
    readonly products: readonly ProductSales[];
    /** Units of earlier answers that were returned or cancelled since. */
    readonly unsold: readonly string[];
    readonly timestamp: string;
}

/** A list that grows with each load: the server sends only what has changed since its last answer. */
interface Grown<T> {
    /** The venue and period that the list belongs to. */
    readonly of: string;
    timestamp: string | number;
    readonly entries: Map<string, T>;
}

const MEMO_MS = 10_000;
/** A month at one go. */
const PART_MS = 32 * 86_400_000;
/** So many details at one go; then the server answers others. */
const PART_IDS = 500;
const seconds = (time: Date | undefined) => (time ? time.getTime() / 1000 : 0);

/** A long span is asked for in parts, between which the server answers others: their beginnings and ends. */
export function* partsOf(ini: Date, end: Date, length = PART_MS): Generator<[since: number, until: number]> {
    for (let since = ini.getTime(); since < end.getTime(); since += length) {
        yield [since, Math.min(since + length, end.getTime())];
    }
}

function* spansOf(timestamp: unknown, ini: Date, end: Date) {
    // What has changed since an earlier answer is little.
    const length = timestamp ? end.getTime() - ini.getTime() : PART_MS;
    for (const [since, until] of partsOf(ini, end, length)) yield { dateini: since / 1000, dateend: until / 1000 };
}

/** The server answers in this order, so there is seldom much to sort. */
function ascending<T extends { readonly objid: string | null }>(entries: ReadonlyMap<string, T>): T[] {
    return [...entries.values()].sort((one, other) => Number(one.objid) - Number(other.objid));
}

function addSales(sales: Map<string, ProductSales>, products: readonly ProductSales[]): void {
    for (const product of products) {
        const known = sales.get(product.objid);
        const items = new Map([...(known?.items ?? []), ...product.items].map(item => [item.objid, item]));
        sales.set(product.objid, known ? { ...product, items: ascending(items) } : product);
    }
}

/** Takes out units that no longer count as sold, and the products of which none is left. */
function withdraw(sales: Map<string, ProductSales>, unsold: ReadonlySet<string>): void {
    if (unsold.size === 0) return;
    for (const [objid, product] of sales) {
        const items = product.items.filter(item => !unsold.has(item.objid));
        if (items.length === 0) sales.delete(objid);
        else if (items.length < product.items.length) sales.set(objid, { ...product, items });
    }
}

/**
 * The venue's past: tickets and sales that the live objects no longer hold, as objects of their own. A list is null when
 * it could not be loaded, or when another period was chosen meanwhile: that is not the same as no sales.
 */
@Injectable({ providedIn: 'root' })
export class reportService implements OnDestroy {
    private readonly _data = inject(dataService);
    private readonly _sync = inject(syncService);
    private readonly _requests = inject(ServiceRequests);

    readonly OnPeriodChanged = new Subject<void>();
    /** The settings of the period chooser; only kept here. */
    Config: PeriodConfig | null = null;
    /** The period is the latest one, of whichever day the reports are opened on. */
    IsLatest = true;

    private _period: PeriodRecord | null = null;
    private _income: Grown<Ticket> | null = null;
    private _products: Grown<ProductSales> | null = null;
    private readonly _memo = new Map<string, Promise<Ticket[] | null>>();
    private readonly _accounts = new Map<string, readonly Ticket[]>();
    private readonly _followed = new Subscription();

    constructor() {
        this._followed.add(this._sync.OnExpired.subscribe(() => this._ResetReports()));
        // Something may have changed, here or elsewhere: what was loaded before is no longer shared.
        this._followed.add(this._data.OnRefreshCompleted.subscribe(() => this._memo.clear()));
    }

    ngOnDestroy(): void {
        this._followed.unsubscribe();
    }

    get Period(): PeriodRecord | null {
        return this._period;
    }

    set Period(period: PeriodRecord | null) {
        this._period = period;
        this.OnPeriodChanged.next();
    }

    /** All tickets of the period. */
    async LoadIncome(place: Place | null): Promise<readonly Ticket[] | null> {
        if (!place || !this._period) return [];
        const { ini, end } = this._period;
        const list = (this._income = this._listFor(place, this._income));
        let complete: string | null = null;
        for await (const part of this._ticketParts({ place: place.objid, timestamp: list.timestamp }, ini, end)) {
            // Another venue or period has been chosen meanwhile: the answer belongs to nobody.
            if (!part || list !== this._income) return null;
            for (const ticket of part.tickets) list.entries.set(ticket.objid!, ticket);
            // What has changed since the first part was answered comes with the next load.
            complete ??= part.timestamp;
        }
        list.timestamp = complete ?? list.timestamp;
        return ascending(list.entries);
    }

    /** What was sold of each product in the period. */
    async LoadProducts(place: Place | null): Promise<readonly ProductSales[] | null> {
        if (!place || !this._period) return [];
        const list = (this._products = this._listFor(place, this._products));
        const { ini, end } = this._period;
        // Another load may renew the list's own meanwhile.
        const { timestamp } = list;
        let complete: string | null = null;
        for (const span of spansOf(timestamp, ini, end)) {
            const params = { place: place.objid, timestamp, ...span };
            const answer = await this._requests.AskOrTell('place/productlst.php', { params });
            if (!answer || list !== this._products) return null;
            const { products, unsold, timestamp: answered } = answer as unknown as ProductsAnswer;
            withdraw(list.entries, new Set(unsold));
            addSales(list.entries, products);
            complete ??= answered;
        }
        list.timestamp = complete ?? list.timestamp;
        return ascending(list.entries);
    }

    /** Tickets with all that is on them. One that the live objects hold is given as it lives. */
    async TicketObjects(objids: readonly string[] | null): Promise<readonly Ticket[]> {
        return (await this._details('place/ticketnfo.php', objids, 'TICKET', 'create-tickets')) as Ticket[];
    }

    /** The units sold of products in the period. */
    async ProductObjects(objids: readonly string[] | null): Promise<readonly TicketProduct[]> {
        const path = 'place/productnfo.php';
        const built = await this._details(path, objids, 'TICKETPRODUCT', 'create-products', this._span);
        return built as TicketProduct[];
    }

    LoadCreatedTickets(place: Place | null, ini: Date, end: Date): Promise<readonly Ticket[] | null> {
        return this._LoadTickets(place, ini, end, false);
    }

    /** The tickets that were changed or paid between these times. */
    LoadUpdatedTickets(place: Place | null, ini: Date, end: Date): Promise<readonly Ticket[] | null> {
        return this._LoadTickets(place, ini, end, true);
    }

    /** The valid tickets of an account from the last year. A load that failed is tried again at the next call. */
    async AccountTickets(account: PayAccount): Promise<readonly Ticket[] | null> {
        const known = this._accounts.get(account.objref);
        if (known) return known;
        const [ini, end] = [new Date(sharedTime()), new Date(sharedTime())];
        ini.setFullYear(ini.getFullYear() - 1);
        // The server's clock may be ahead of this one, and the newest tickets are owed too.
        end.setDate(end.getDate() + 1);
        const loaded = await this._LoadTickets(account.place, ini, end, true);
        if (!loaded) return null;
        const tickets = loaded.filter(ticket => ticket.IsValid && ticket.account === account);
        this._accounts.set(account.objref, tickets);
        return tickets;
    }

    private _ResetReports(): void {
        this._income = null;
        this._products = null;
    }

    private get _span() {
        return { dateini: seconds(this._period?.ini), dateend: seconds(this._period?.end) };
    }

    private _listFor<T>(place: Place, list: Grown<T> | null): Grown<T> {
        const of = [place.objid, seconds(this._period?.ini), seconds(this._period?.end)].join();
        return list?.of === of ? list : { of, timestamp: 0, entries: new Map() };
    }

    /** Screens that open together ask once: a load is shared for ten seconds, while nothing changes. Null when it failed. */
    private _LoadTickets(place: Place | null, ini: Date, end: Date, updated: boolean): Promise<Ticket[] | null> {
        if (!place) return Promise.resolve([]);
        const unit = (time: Date) => Math.floor(time.getTime() / MEMO_MS);
        const key = [place.objid, updated, unit(ini), unit(end)].join();
        const known = this._memo.get(key);
        if (known) return known;
        const load = this._DoLoadTickets(place, ini, end, updated).then(tickets => {
            if (!tickets) forget();
            return tickets;
        });
        const forget = () => this._memo.get(key) === load && this._memo.delete(key);
        this._memo.set(key, load);
        setTimeout(forget, MEMO_MS);
        return load;
    }

    private async _DoLoadTickets(place: Place, ini: Date, end: Date, updated: boolean): Promise<Ticket[] | null> {
        const tickets = new Map<string, Ticket>();
        for await (const part of this._ticketParts({ place: place.objid, timestamp: 0, updated }, ini, end)) {
            if (!part) return null;
            for (const ticket of part.tickets) tickets.set(ticket.objid!, ticket);
        }
        return [...tickets.values()];
    }

    /** Null where a part could not be had. */
    private async *_ticketParts(params: RequestParams, ini: Date, end: Date) {
        for (const span of spansOf(params['timestamp'], ini, end)) {
            const answer = await this._requests.AskOrTell('place/ticketlst.php', {
                params: { ...params, ...span },
                rows: 'tickets',
            });
            const tickets = answer && (await this._tickets(answer['tickets'] as UpdateRow[]));
            yield tickets && { tickets, timestamp: answer!['timestamp'] as string };
        }
    }

    /** Tickets of their own, whose references find the live objects but leave nothing among them. */
    private _tickets(rows: readonly UpdateRow[]): Promise<Ticket[]> {
        return this._quietly('load-tickets', async () => {
            const storage = this._data.CreateStorage();
            const slice = new TimeSlice();
            const tickets: Ticket[] = [];
            for (const row of rows) {
                if (row.table === 'TICKET') tickets.push(this._ticket(row, storage));
                // The sessions that they name come before them.
                else this._object(row, storage);
                await slice.Rest();
            }
            return tickets;
        });
    }

    private _ticket(row: UpdateRow, storage: Storage): Ticket {
        const ticket = this._data.NewObject('TICKET', row.objid, { volatile: true, storage }) as Ticket;
        ticket.FromData(row);
        return ticket;
    }

    private async _details(
        path: string,
        objids: readonly string[] | null,
        wanted: TableName,
        source: string,
        params?: RequestParams,
    ): Promise<readonly DataObject[]> {
        const parts: DataObject[][] = [];
        for (let from = 0; from < (objids?.length ?? 0); from += PART_IDS) {
            const body = objids!.slice(from, from + PART_IDS);
            const answer = await this._requests.AskOrTell(path, { params, body });
            if (!answer) return [];
            parts.push(await this._quietly(source, () => this._build(answer['updates'] as UpdateRow[], wanted)));
        }
        return parts.flat();
    }

    private async _build(updates: UpdateRow[], wanted: TableName): Promise<DataObject[]> {
        const storage = this._data.CreateStorage();
        const slice = new TimeSlice();
        const built: DataObject[] = [];
        for (const row of this._sync.SortUpdates(updates)) {
            const { table, objid } = row;
            if (!isServerId(objid)) continue;
            if (!REPORTED_TABLES.has(table)) {
                console.error(`[TICKETS] Could not create object '${table}@${objid}'`);
                continue;
            }
            const object = this._object(row, storage);
            if (table === wanted) built.push(object);
            await slice.Rest();
        }
        return built;
    }

    /** The live object of a row as it is, or one built of the row. */
    private _object(row: UpdateRow, storage: Storage): DataObject {
        const { table, objid } = row;
        let object = this._data.GetByRef(table, objid) ?? storage.GetByRef(table, objid);
        if (!object) storage.AddObject((object = this._data.NewObject(table, objid, { volatile: true, storage })));
        // Sessions are always volatile, and a live one may know better since when its device is at work.
        if (object.IsVolatile && !object.IsLoaded) object.FromData(row);
        return object;
    }

    /** No screen redraws while many objects are made. */
    private async _quietly<T>(source: string, work: () => Promise<T>): Promise<T> {
        this._data.Clock.ClockEnable(source, false);
        try {
            return await work();
        } finally {
            this._data.Clock.ClockEnable(source, true);
        }
    }
}
