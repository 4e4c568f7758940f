import { Injectable, inject } from '@angular/core';
import type { InvoiceLetter } from '@wire/invoice-numbers';
import type { ChangeRecord, UpdateRow } from '@wire/records';
import { fromServerTime } from '@wire/time';
import { BehaviorSubject, Subject, firstValueFrom, race, timer } from 'rxjs';
import type { KeptCart } from './model/orders/kept-cart';
import type { SlipBlock, SlipHead } from './model/paper/order-slip';
import type { Printer } from './model/paper/printed-page';
import type { LastInvoice } from './model/base/surroundings';
import { ActionsLog, ActionsReport, LoggedTicket } from './store/actions-log';
import { database, smallStore } from './store/database';
import { DEVICE } from './store/device-key';
import { KeyValues } from './store/key-values';
import { mergeItem } from './store/merged-rows';
import { openPages } from './store/open-pages';
import { addressToken } from './store/page-address';
import { Contents, PageList } from './store/page-list';
import { CacheRecord, RowCache } from './store/row-cache';
import { LastServed, ServedCounters } from './store/served-counters';

/** The login of a user who asked to be remembered. */
export interface StoredLogin {
    deviceid: string;
    session: string;
    username: string;
}

/** What a session was busy with, for a page that is opened again. */
export interface TokenRecord {
    session: string;
    placeid: string | null;
    orderid: string | null;
}

/** An order slip that waits for its printer. */
export interface StoredSlip {
    readonly id: string;
    readonly place: string;
    /** By its id, or while the server has not numbered it by its own identifier. */
    readonly ticket: string;
    /** As it was when the slip was made: its record stays when the venue gets another device, and the reverse. */
    readonly printer: Printer;
    readonly made: number;
    readonly head: SlipHead;
    readonly block: SlipBlock;
}

/** An order that was not sent yet, with the venue and with whose it is. */
export interface StoredCart extends KeptCart {
    readonly place: string;
    readonly who: string;
    readonly at: number;
}

const NO_TOKEN: TokenRecord = { session: '', placeid: null, orderid: null };

interface VersionRecord {
    version: string | number;
    restored: string | number | null;
    expires?: number;
}

export interface SessionCache extends CacheRecord<UpdateRow> {
    deviceid: string;
    sessionid: string;
}

interface PlaceReference {
    readonly objid: string | null;
}

const LOGIN = 'zbo-stored-logindata';
const LOGOUT = 'zbo-stored-logout';
const CHANGES = 'zbo-stored-syncdata';
const SLIPS = 'zbo-stored-orderslips';
const CARTS = 'zbo-stored-carts';
const CAMPAIGN = 'zbo-logger-campaignkey';
const SERVED = 'zbo-stored-ticketserved_';
const VERSION = 'zbo-stored-ddbb_version';
const SESSION_ROWS = 'zbo-stored-ddbb_session';
const PLACE_ROWS = 'zbo-stored-ddbb_place_';
const ACTIONS = 'zbo-stored-actions_place_';

const READ_MS = 1000;
const DAY_MS = 24 * 60 * 60 * 1000;
const SESSION_DAYS = 5;
const TERM_DAYS = 7;

/** After a longer time the server sends less when it sends all anew. */
function isYounger(days: number): (timestamp: string) => boolean {
    return timestamp => {
        const age = Date.now() - (fromServerTime(timestamp)?.getTime() ?? 0);
        if (age < days * DAY_MS) return true;
        console.warn('[STORAGE] Stored data are outdated!');
        return false;
    };
}

/** The application's only access to what outlasts the page. */
@Injectable({ providedIn: 'root' })
export class storeService {
    /** The rows kept on the device are outdated: whoever works with them loads all again, from timestamp 0. */
    readonly OnPurged = new Subject<void>();
    /** The server has gone back to a backup, whose objects may bear the ids of others that are shown here. */
    readonly OnRestored = new Subject<void>();
    /** True while changes that await the server could not be stored and would be lost with the page. */
    readonly OnUnsaved = new BehaviorSubject(false);

    private readonly _values = new KeyValues(inject(database));
    private readonly _small = inject(smallStore);
    private readonly _address = inject(addressToken);
    private readonly _pages = inject(openPages);
    private readonly _changes = new PageList<ChangeRecord>(this._values, this._pages, CHANGES);
    private readonly _slips = new PageList<StoredSlip>(this._values, this._pages, SLIPS);
    private readonly _carts = new PageList<StoredCart>(this._values, this._pages, CARTS);
    /** What the next changes came of. */
    private _staged: { readonly slips?: readonly StoredSlip[]; readonly carts?: readonly StoredCart[] } = {};
    private readonly _caches = new Map<string, RowCache>();
    private readonly _counters = new Map<string, ServedCounters>();
    private readonly _logs = new Map<string, ActionsLog>();
    /** The cache that was loaded last. */
    private _opened: RowCache | null = null;
    private _token: string | null = null;
    /** What the server said last of its database. */
    private _restored: string | number | null = null;
    /**
     * Ends when the counters know the numbers of earlier runs, which a power cut may have taken from the small store. Whoever
     * counts waits for it.
     */
    readonly CountersRestored: Promise<void>;

    constructor() {
        void this.Initialize();
        void this._changes.Claim();
        this.CountersRestored = this._restoreCounters();
    }

    Initialize(): Promise<boolean> {
        return this._values.Initialize();
    }

    /** Browsers clear what a page stores when they need room, unless it is protected: sales may be waiting there. */
    async Protect(): Promise<void> {
        const storage = globalThis.navigator?.storage as StorageManager | undefined;
        try {
            const isProtected = (await storage?.persisted?.()) || (await storage?.persist?.());
            if (!isProtected) console.warn('[STORAGE] The browser may clear what is stored here');
        } catch (error) {
            console.warn('[STORAGE] The browser does not say whether it keeps what is stored here', error);
        }
    }

    SetStoredLogin(login: StoredLogin): void {
        void this._values._SetStorage(LOGIN, login);
    }

    async GetStoredLogin(deviceid: string): Promise<StoredLogin | null> {
        const login = await this._values._GetStorage<StoredLogin>(LOGIN);
        return login?.deviceid === deviceid ? login : null;
    }

    DelStoredLogin(): Promise<void> {
        return this._values._DelStorage(LOGIN);
    }

    /** The session that a logout without a network has left open on the server. */
    GetPendingLogout(): Promise<string | null> {
        return this._values._GetStorage<string>(LOGOUT);
    }

    async SetPendingLogout(session: string | null): Promise<void> {
        await this._values._SetStorage(LOGOUT, session);
    }

    /** Answers whether the list is stored; most callers need not wait. */
    async SetChanges(changes: readonly ChangeRecord[]): Promise<boolean> {
        const { slips, carts } = this._staged;
        this._staged = {};
        const others: Contents[] = [];
        if (slips) others.push({ list: this._slips, items: slips });
        if (carts) others.push({ list: this._carts, items: carts });
        const stored = await (others.length ? this._changes.SetWith(others, changes) : this._changes.Set(changes));
        if (this.OnUnsaved.value === stored) this.OnUnsaved.next(!stored);
        return stored;
    }

    /** What this page has stored, and what pages that have ended left behind; the newest last. */
    GetChanges(): Promise<ChangeRecord[] | null> {
        return this._changes.Get();
    }

    /** What pages have left behind that ended after this one began. `keep` stores it with this page's own. */
    AdoptChanges(keep: (changes: readonly ChangeRecord[]) => Promise<boolean>): Promise<void> {
        return this._changes.Adopt(keep);
    }

    ClearChanges(): Promise<void> {
        return this._changes.Clear();
    }

    /** The same list as for `SetSlips`, stored in one step with the changes that it came of. */
    StageSlips(slips: readonly StoredSlip[]): void {
        this._staged = { ...this._staged, slips };
    }

    /** The orders that were not sent yet. */
    async SetCarts(carts: readonly StoredCart[]): Promise<boolean> {
        if (!this._staged.carts) return this._carts.Set(carts);
        this.StageCarts(carts);
        return true;
    }

    /** The same without an order whose changes are stored next: a device that dies then has it in the one or the other. */
    StageCarts(carts: readonly StoredCart[]): void {
        this._staged = { ...this._staged, carts };
    }

    async GetCarts(): Promise<readonly StoredCart[]> {
        return (await this._carts.Get()) ?? [];
    }

    /** The order slips that no printer has taken yet. */
    async SetSlips(slips: readonly StoredSlip[]): Promise<boolean> {
        if (!this._staged.slips) return this._slips.Set(slips);
        this.StageSlips(slips);
        return true;
    }

    async GetSlips(): Promise<readonly StoredSlip[]> {
        return (await this._slips.Get()) ?? [];
    }

    AdoptSlips(keep: (slips: readonly StoredSlip[]) => Promise<boolean>): Promise<void> {
        return this._slips.Adopt(keep);
    }

    async SetToken(token: string | null): Promise<void> {
        this._token = token;
        await this._address(token);
    }

    /** Changes the named fields alone: a session that starts and a venue that opens write at the same time. */
    UpdateToken(change: Partial<TokenRecord>): void {
        if (this._token) void this._values._MergeStorage(this._token, { ...NO_TOKEN, ...change }, change);
    }

    async RecoverToken(): Promise<TokenRecord | null> {
        return this._token ? this._values._GetStorage(this._token) : null;
    }

    async ReleaseToken(): Promise<void> {
        if (this._token) await this._values._DelStorage(this._token);
        await this.SetToken(null);
    }

    async GetDevice(): Promise<string | null> {
        return this._small.getItem(DEVICE) ?? this._values._GetStorage(DEVICE);
    }

    SetDevice(device: string): void {
        this._setSmall(DEVICE, device);
        void this._values._SetStorage(DEVICE, device);
    }

    /** The next number of the letter's series, which counts as used from now on; without a letter the last invoice. */
    GetLastTicket(place: PlaceReference, serial: string, letter: InvoiceLetter): string;
    GetLastTicket(place: PlaceReference, serial: string, letter?: null): LastInvoice | null;
    GetLastTicket(place: PlaceReference, serial: string, letter?: InvoiceLetter | null): string | LastInvoice | null {
        const served = this._served(place, serial);
        return letter ? served.Next(letter) : served.Last;
    }

    /**
     * The last invoice of all pages of this browser. What another one has just written reaches the small store of this one
     * later than the database, which may be out of order.
     */
    async ReadLastTicket(place: PlaceReference, serial: string): Promise<LastInvoice | null> {
        const served = this._served(place, serial);
        await firstValueFrom(race(served.Restore(), timer(READ_MS)));
        return served.Last;
    }

    /** The next number of the letter's series, which no other page of this browser gets, also not at the same moment. */
    async DrawNumber(place: PlaceReference, serial: string, letter: InvoiceLetter): Promise<string> {
        for (;;) {
            const number = this.GetLastTicket(place, serial, letter);
            if ((await this._pages?.Draw(`zbo-number-${serial}-${number}`)) ?? true) return number;
        }
    }

    /** Counts a number that the server gave out as used; false when this device may have used it already. */
    ClaimTicket(place: PlaceReference, serial: string, invceno: string): boolean {
        return this._served(place, serial).Claim(invceno);
    }

    SetLastTicket(place: PlaceReference, serial: string, values: Partial<LastServed>): void {
        this._served(place, serial).Take(values);
    }

    GetLoggerCampaign(): string | null {
        return this._small.getItem(CAMPAIGN);
    }

    SetLoggerCampaign(name: string | null): void {
        if (name) this._setSmall(CAMPAIGN, name);
        else this._small.removeItem(CAMPAIGN);
    }

    async CheckObsoleteData(version: string | number, restored: string | number | null): Promise<boolean> {
        const record = await this._values._GetStorage<VersionRecord>(VERSION);
        console.log('[STORAGE] Checking for server version update..');
        // Another page of this device may have noticed it first, and this one still shows what was there before.
        const known = this._restored ?? record?.restored;
        this._restored = restored;
        const isOther = !!known && known !== restored;
        const isObsolete = this._isObsolete(record, version, restored) || isOther;
        if (isObsolete) await this._purge(cache => (isOther ? cache.Drop() : cache.Outdate()));
        else console.log('[STORAGE] Server version is valid.');
        const term = new Date();
        term.setDate(term.getDate() + TERM_DAYS);
        const expires = (!isObsolete && record?.expires) || term.getTime();
        await this._values._SetStorage(VERSION, { version, restored, expires } satisfies VersionRecord);
        if (isOther) this.OnRestored.next();
        return true;
    }

    async ForceObsoleteData(): Promise<void> {
        await this._values._SetStorage(VERSION, { version: 0, restored: 0 } satisfies VersionRecord);
    }

    async LoadSessionData(deviceid: string | null, sessionid: string | null): Promise<SessionCache | null> {
        if (!deviceid || !sessionid) return null;
        const record = await this._open(SESSION_ROWS).Load(`${deviceid} ${sessionid}`, isYounger(SESSION_DAYS));
        return record && ({ deviceid, sessionid, ...record } as SessionCache);
    }

    /** Adds the rows of an answer to the cache that was loaded last. Answers in the end whether they are stored. */
    async SaveSessionData(
        deviceid: string | null,
        sessionid: string | null,
        rows: readonly UpdateRow[],
        timestamp: string,
    ): Promise<boolean> {
        if (!deviceid || !sessionid || !rows.length) return false;
        console.log(`[STORAGE] writting [${rows.length}] entries for session`);
        return this._cache(SESSION_ROWS).Save(`${deviceid} ${sessionid}`, rows, timestamp);
    }

    /** The session's rows are outdated. */
    ClearSessionData(): Promise<void> {
        return this._cache(SESSION_ROWS).Outdate();
    }

    async LoadPlaceData(placeid: string | null): Promise<CacheRecord<UpdateRow> | null> {
        if (!placeid) return null;
        const record = await this._open(PLACE_ROWS + placeid).Load(null, isYounger(TERM_DAYS));
        return record as CacheRecord<UpdateRow> | null;
    }

    /** As `SaveSessionData`. */
    async SavePlaceData(placeid: string | null, rows: readonly UpdateRow[], timestamp: string): Promise<boolean> {
        if (!placeid || !rows.length) return false;
        console.log(`[STORAGE] writing [${rows.length}] entries for place (${placeid}) @ ${timestamp}`);
        return this._cache(PLACE_ROWS + placeid).Save(null, rows, timestamp);
    }

    /** The venue's rows are outdated. */
    ClearPlaceData(placeid: string): Promise<void> {
        return this._cache(PLACE_ROWS + placeid).Outdate();
    }

    /** The outdated rows of what was loaded last: all that there is while the server can't be reached. */
    async LoadOutdatedData(): Promise<CacheRecord<UpdateRow> | null> {
        return ((await this._opened?.LoadOutdated()) ?? null) as CacheRecord<UpdateRow> | null;
    }

    async LogTicketAction(place: PlaceReference, ticket: LoggedTicket): Promise<void> {
        await this._log(place).Add(ticket);
    }

    GetActionsLog(place: PlaceReference, first: Date, last: Date): Promise<ActionsReport> {
        return this._log(place).Report(first, last);
    }

    _MergeItem<T extends object>(stored: T | null | undefined, row: T): T {
        return mergeItem(stored, row);
    }

    private _isObsolete(record: VersionRecord | null, version: string | number, restored: string | number | null) {
        if (!record) return false;
        if (record.expires !== undefined && record.expires < Date.now()) {
            console.warn('[STORAGE] Stored data are obsolete (more than 7 days old)!');
            return true;
        }
        if (record.version === version && record.restored === restored) return false;
        const valid = `valid for version '${record.version}, restored at: ${record.restored}'`;
        console.warn(`[STORAGE] Stored data are obsolete (${valid})!`);
        return true;
    }

    private async _purge(end: (cache: RowCache) => Promise<void>): Promise<void> {
        const places = (await this._values.Keys()).filter(key => key.startsWith(PLACE_ROWS));
        const keys = new Set([SESSION_ROWS, ...this._caches.keys(), ...places.map(key => key.split('#')[0])]);
        await Promise.all([...keys].map(key => end(this._cache(key))));
        this.OnPurged.next();
    }

    private _cache(key: string): RowCache {
        let cache = this._caches.get(key);
        if (!cache) this._caches.set(key, (cache = new RowCache(this._values, key, key !== SESSION_ROWS)));
        return cache;
    }

    /** One target is followed at a time: rows that still arrive for the last one must not reach its cache. */
    private _open(key: string): RowCache {
        this._caches.forEach(cache => cache.Close());
        return (this._opened = this._cache(key));
    }

    private _log({ objid }: PlaceReference): ActionsLog {
        const key = ACTIONS + objid;
        let log = this._logs.get(key);
        if (!log) this._logs.set(key, (log = new ActionsLog(this._values, key)));
        return log;
    }

    private _served({ objid }: PlaceReference, serial: string): ServedCounters {
        return this._countersOf(`${SERVED}${objid}_${serial}`);
    }

    private async _restoreCounters(): Promise<void> {
        const keys = (await this._values.Keys()).filter(key => key.startsWith(SERVED));
        await Promise.all(keys.map(key => this._countersOf(key).Restore()));
    }

    private _countersOf(key: string): ServedCounters {
        let counters = this._counters.get(key);
        if (!counters) this._counters.set(key, (counters = new ServedCounters(this._small, this._values, key)));
        return counters;
    }

    private _setSmall(key: string, text: string): void {
        try {
            this._small.setItem(key, text);
        } catch (error) {
            console.warn(`[STORAGE] could not write '${key}'`, error);
        }
    }
}
