/*
 * Joins the data parts, the sync service and the object registry behind one injectable service,
 * and passes itself to those parts and to the model objects as their surroundings. Most calls are
 * handed straight on; the logic of its own lies in how events from the sync service reach the
 * registry. A row is matched to a registered object or gets a new one, which is registered first
 * and filled afterwards. Stored changes take a similar path, but need the new objects they refer
 * to in the registry. Transactions wrap a unit of work and end in a flush or an abandon.
 */
import { Injectable, OnDestroy, inject } from '@angular/core';
import { CRC32 } from '@wire/crc32';
import type { InvoiceLetter } from '@wire/invoice-numbers';
import type { ChangeRecord, UpdateRow } from '@wire/records';
import type { TableName } from '@wire/tables';
import { Observable, Subscription } from 'rxjs';
import { AppConstants } from '../app-constants';
import { platformService } from './common/platform-service';
import { goByClockOf } from './common/venue-clock';
import type { Catalog } from './data/catalog';
import { Commits, Transaction } from './data/commits';
import { readPicture } from './data/files';
import { KeptCarts } from './data/kept-carts';
import { Login } from './data/login';
import { FiscalChange, Numbering, UncreatedTicket } from './data/numbering';
import { ServiceRequests } from './data/service-requests';
import { SessionControl } from './data/session-control';
import type { DataObject } from './model/base/data-object';
import { DocumentChain } from './model/tax/document-chain';
import { MODEL_CLASSES } from './model/model-classes';
import { logsService } from './logs-service';
import type { Place } from './model/place';
import type { QrCode } from './model/qr-code';
import type { Session } from './model/session';
import { Storage, isServerId } from './model/base/storage';
import type {
    DevicePreferences,
    LastInvoice,
    ModelOptions,
    ModelSurroundings,
    NewTicket,
    PendingChange,
    Row,
} from './model/base/surroundings';
import type { Ticket } from './model/ticket';
import type { User } from './model/user';
import { knownZone } from './model/values/local-time';
import { storeService } from './store-service';
import type { ActionsReport, LoggedTicket } from './store/actions-log';
import { AccessMode, Answer, MainClock, RequestParams, syncService } from './sync-service';
import { viewService } from './view-service';

export { Transaction } from './data/commits';
export { Storage as dataStorage } from './model/base/storage';

const FETCH = 'model/objidrequest.php';
/** Long enough to be read twice, between two guests. */
const LASTING_MS = 15_000;

/**
 * The one face of the application's data: it keeps the live object of every server row, and screens and objects reach
 * logins, commits, numbers and selections through it. The work is done by its parts in `data/`.
 */
@Injectable({ providedIn: 'root' })
export class dataService implements ModelSurroundings, OnDestroy {
    private readonly _view = inject(viewService);
    private readonly _store = inject(storeService);
    private readonly _platform = inject(platformService);
    private readonly _sync = inject(syncService);
    private readonly _logs = inject(logsService);

    readonly storage = new Storage();
    private readonly _commits = new Commits();
    /**
     * Initialisers run from top to bottom, and this part receives a service whose later fields are
     * still unset. Its constructor can therefore rely only on the fields above it.
     */
    private readonly _control = new SessionControl(this);
    /**
     * Must stay above the login and numbering parts, because both take it as a constructor
     * argument.
     */
    private readonly _requests = inject(ServiceRequests);
    private readonly _login = new Login(this, this._requests);
    private readonly _numbering = new Numbering(this, this._requests);
    private readonly _carts = new KeptCarts(this);
    readonly documents: DocumentChain = new DocumentChain(this);
    private readonly _subscriptions: Subscription[];

    constructor() {
        // A function is passed instead of a zone, so each call of it reads the time zone of the
        // place selected at that moment. With no place or no address, knownZone receives
        // undefined.
        goByClockOf(() => knownZone(this.place?.address?.timezone));
        // The subscriptions are kept so that ngOnDestroy can end them. Rows, identities, kept
        // lists and stored changes each have a stream of their own, and a kept row for an object
        // that is not registered is dropped.
        this._subscriptions = [
            this._sync.OnExpired.subscribe(() => void this._expired()),
            this._sync.OnReleased.subscribe(() => globalThis.location?.reload()),
            this._sync.OnReload.subscribe(change => this._restore(change)),
            this._sync.OnIdentity.subscribe(row => this._identify(row)),
            this._sync.OnKept.subscribe(row => this.GetByRef(row.table, row.objid)?.TakeLists(row)),
            this._sync.OnChange.subscribe(row => this._apply(row)),
        ];
    }

    // Selections

    get session(): Session | null {
        // The selections live in the session control and are read through on each access. No copy
        // is held here that could fall behind after a Set call.
        return this._control.session;
    }

    get user(): User | null {
        return this._control.user;
    }

    get place(): Place | null {
        return this._control.place;
    }

    get qrcode(): QrCode | null {
        return this._control.qrcode;
    }

    get ticket(): Ticket | null {
        return this._control.ticket;
    }

    get catalog(): Catalog {
        return this._control.catalog;
    }

    Start(session: string, access: AccessMode): Promise<boolean> {
        return this._control.Start(session, access);
    }

    Stop(): Promise<void> {
        return this._control.Stop();
    }

    SetUser(user: User | null): Promise<void> {
        return this._control.SetUser(user);
    }

    SetPlace(place: Place | null): Promise<void> {
        return this._control.SetPlace(place);
    }

    SetTable(qrcode: QrCode | null): Promise<void> {
        return this._control.SetTable(qrcode);
    }

    SetTicket(ticket: Ticket | null): Promise<void> {
        return this._control.SetTicket(ticket);
    }

    // This device

    get device(): string {
        return this._sync.Session.device;
    }

    get serial(): string {
        return this._control.serial;
    }

    get IsStaff(): boolean {
        // Decided by how the session was opened, not by whether a user is selected.
        return this._sync.Access === 'LOGIN';
    }

    get baseURL(): string {
        return AppConstants.baseURL;
    }

    get Clock(): MainClock {
        return this._sync.Clock;
    }

    get OnRefreshCompleted(): Observable<void> {
        return this._sync.OnRefreshCompleted;
    }

    WhenApplied(): Promise<void> {
        return this._sync.Pending.WhenIdle();
    }

    /** The key under which this device keeps what the running session was busy with. */
    get Token(): string {
        // The template string makes a text even of a missing session: null becomes 'null', so a
        // key still comes out.
        return this._Token(`${this._sync.Session.session}`, this.device);
    }

    _Token(session: string, device: string): string {
        // The checksum is written in hexadecimal without leading zeros: a value of 255 gives
        // '_ff'. Stored entries are found by this exact text, so another format would lose sight
        // of them.
        return `_${CRC32(session + device).toString(16)}`;
    }

    CRC32(text: string): number {
        return CRC32(text);
    }

    get isKiosk(): boolean {
        // A selected QR code overrules the stored flag: the device then does not count as a kiosk,
        // whatever the platform service holds.
        return !this.qrcode && this._platform._isKiosk;
    }

    set isKiosk(kiosk: boolean) {
        // While a QR code is selected, even true is stored as false. The flag then stays false
        // after the code is deselected, until it is set again.
        this._platform._isKiosk = !this.qrcode && kiosk;
    }

    get ViewMode(): string {
        return this._platform._isMobile ? 'mobile' : 'desktop';
    }

    set ViewMode(mode: string | null) {
        // The comparison is with the mode derived from the platform, not with the mode last
        // written. Null, an empty text and the current mode change nothing.
        if (mode && mode !== this.ViewMode) this._platform._viewMode = mode;
    }

    get ViewTheme(): string {
        return this._view.Theme;
    }

    set ViewTheme(theme: string | null) {
        if (theme && theme !== this.ViewTheme) this._view.Theme = theme;
    }

    get ZoomLevel(): number {
        // A stored level of 0 or none at all reads as 1, the full size.
        return this._platform._zoomLevel || 1;
    }

    set ZoomLevel(zoom: number) {
        // Values outside 0.1 to 1 are ignored, not clamped: 0.5 is stored, while 1.5 leaves the
        // old level in place. NaN fails both comparisons and is ignored too.
        if (zoom >= 0.1 && zoom <= 1) this._platform._zoomLevel = zoom;
    }

    get Scrollbar(): boolean {
        return this._view.Scrollbar;
    }

    set Scrollbar(shown: boolean) {
        this._view.Scrollbar = shown;
    }

    /** The diagnostic campaign that this device takes part in. */
    get LoggerCampaign(): string | null {
        return this._logs.Campaign;
    }

    set LoggerCampaign(campaign: string | null) {
        // An empty text and null both mean no campaign, so setting '' while none is running does
        // nothing. Setting the running campaign again does not restart it.
        if ((campaign || null) === this.LoggerCampaign) return;
        if (campaign) {
            void this._logs.Start(campaign);
            console.log(`[LOGGER] Starting campaign '${campaign}'`);
        } else {
            // Logged before Stop is called, while the getter can still name the campaign that is
            // ending.
            console.log(`[LOGGER] Stopping campaign '${this.LoggerCampaign}'`);
            void this._logs.Stop();
        }
    }

    get preferences(): DevicePreferences {
        // The service carries the preference accessors itself, so objects that write to the
        // preferences run the setters above with their checks.
        return this;
    }

    // The registry

    GetByRef(table: TableName, objid: string | null, uuid?: string | null): DataObject | null {
        return this.storage.GetByRef(table, objid, uuid);
    }

    GetObject(object: DataObject): DataObject | null {
        return this.storage.GetObject(object);
    }

    AddObject(object: DataObject): boolean {
        return this.storage.AddObject(object);
    }

    DelObject(object: DataObject): void {
        this.storage.DelObject(object);
    }

    SetObject(object: DataObject | null): void {
        this.storage.SetObject(object);
    }

    /** Forgets all objects, and ends the diagnostic log until the application starts again. */
    Clear(): void {
        // The carts are left while the registry still holds its objects; clearing comes after.
        this._carts.Leave();
        this.storage.Clear();
        void this._logs.Suspend();
    }

    /** A registry for objects that must stay out of the main one; whoever asks for it releases it. */
    CreateStorage(): Storage {
        return new Storage();
    }

    ReleaseStorage(storage: Storage): void {
        storage.Clear();
    }

    NewObject(table: TableName, objid: string | null, options?: ModelOptions): DataObject {
        // The class is looked up by table name and the service is passed in as the surroundings.
        // The object is not registered here: the caller does that, as Recall does with AddObject.
        return new MODEL_CLASSES[table](objid, this, options);
    }

    /** A new object for a row, neither registered nor filled; null for a table that this version does not know. */
    CreateObject({ table, objid }: Pick<Row, 'table' | 'objid'>): DataObject | null {
        // Rows come from outside, so the table is checked at run time despite its type. An id that
        // isServerId refuses is replaced by null, and the object starts without a server id.
        if (table && table in MODEL_CLASSES) return this.NewObject(table, isServerId(objid) ? objid : null);
        console.error(`[DATA] Could not create object '${table}@${objid}'`);
        return null;
    }

    /** The object of a server id: the registered one, or a new one that its row fills later. */
    Recall<T extends DataObject>(table: TableName, objid: string): T {
        // Looking up first keeps one object per id: a second Recall is meant to find what the
        // first one registered, even before its row has arrived. The cast to T is not checked, so
        // the caller must name the class that fits the table.
        const known = this.GetByRef(table, objid);
        if (known) return known as T;
        const object = this.NewObject(table, objid);
        this.AddObject(object);
        return object as T;
    }

    // Commits

    get OnTransactionCompleted(): Observable<void> {
        return this._commits.OnTransactionCompleted;
    }

    BeginTransaction(): Promise<Transaction> {
        return this._commits.BeginTransaction();
    }

    CommitTransaction(transaction: Transaction, force = false): Promise<boolean> {
        return this._commits.CommitTransaction(transaction, force);
    }

    /**
     * Runs `work` in a transaction of its own, which it closes in every case: its objects are committed when `work` has
     * ended well. False when something was refused.
     */
    async InTransaction(work: (transaction: Transaction) => unknown, force = false): Promise<boolean> {
        const transaction = await this.BeginTransaction();
        try {
            // Awaiting covers both plain and asynchronous work. Work that starts something without
            // returning its promise would be flushed before that has finished.
            await work(transaction);
        } catch (error) {
            // The transaction is abandoned before the error goes on, so the caller sees the
            // rejection and not a false, which stands for a refusal.
            await transaction.Abandon();
            throw error;
        }
        // Placed outside the try, so that Abandon answers only for errors of the work itself.
        return transaction.Flush(force);
    }

    PushChange(changes: PendingChange[]): void {
        this._commits.PushChange(changes);
    }

    CommitChanges(force = false, onStore?: () => void): Promise<boolean> {
        return this._commits.CommitChanges(force, onStore);
    }

    // Logins

    DoLogin(username: string, password: string, remember = false, singlecrc = false): Promise<boolean> {
        return this._login.DoLogin(username, password, remember, singlecrc);
    }

    DoToken(token: string | null | undefined): Promise<boolean> {
        return this._login.DoToken(token);
    }

    DoStored(): Promise<boolean> {
        return this._login.DoStored();
    }

    DoRecover(username: string): Promise<boolean> {
        return this._login.DoRecover(username);
    }

    DoRegister(username: string, password: string): Promise<boolean> {
        return this._login.DoRegister(username, password);
    }

    DoLogout(): Promise<boolean> {
        return this._login.DoLogout();
    }

    DoPassword(oldpassword: string, newpassword: string, singlecrc = false): Promise<boolean> {
        return this._login.DoPassword(oldpassword, newpassword, singlecrc);
    }

    DoAccess(table: string, auth: string, token?: string | null): Promise<boolean> {
        return this._login.DoAccess(table, auth, token);
    }

    DoActivate(username: string): Promise<boolean> {
        return this._login.DoActivate(username);
    }

    Available(username: string): Promise<boolean | null> {
        return this._login.Available(username);
    }

    // Numbers

    CreateTicket(ticket: UncreatedTicket): Promise<NewTicket | null> {
        return this._numbering.CreateTicket(ticket);
    }

    NextInvoice(type: InvoiceLetter): Promise<string | null> {
        return this._numbering.NextInvoice(type);
    }

    GetLastInvoice(place: Place): Promise<LastInvoice | null> {
        return this._numbering.GetLastInvoice(place);
    }

    SetLastInvoice(change: FiscalChange): void {
        this._numbering.SetLastInvoice(change);
    }

    GetActionsLog(place: Place, inidate: Date, enddate: Date): Promise<ActionsReport> {
        return this._store.GetActionsLog(place, inidate, enddate);
    }

    LogTicketAction(ticket: LoggedTicket & { readonly place: Place | null }): Promise<void> {
        // A ticket without a place is not logged. The resolved promise lets callers wait in the
        // same way in both cases.
        return ticket.place ? this._store.LogTicketAction(ticket.place, ticket) : Promise.resolve();
    }

    // Requests

    DoRequest<T = Answer>(url: string, params?: RequestParams | null, post?: unknown, showtoast = true): Promise<T> {
        return this._sync.DoRequest<T>(url, params, post, showtoast);
    }

    FetchByObjid(table: TableName, objid: string): Promise<{ errorcode: number; info?: Row }> {
        // The last argument turns the toast off, so the caller has to look at errorcode itself.
        return this._sync.DoRequest(FETCH, { table, objid }, null, false);
    }

    FetchFile(url: string): Promise<Uint8Array | null> {
        return this._requests.FetchFile(url);
    }

    /** Hands a file to the user: as a download, or opened as a page in `target`. */
    Download(
        url: string,
        filename: string,
        headers: Readonly<Record<string, string>>,
        download = true,
        target: string | null = null,
    ): Promise<boolean> {
        // Of the headers only 'Content-Type' is used, in exactly this spelling; without it an
        // empty type is passed on.
        return this._requests.Download(url, filename, headers['Content-Type'] ?? '', download, target);
    }

    Warn(text: string, values?: readonly string[]): void {
        this._requests.Warn(text, values, LASTING_MS);
    }

    ReadPicture(url: string): Promise<string | null> {
        return readPicture(url);
    }

    ngOnDestroy(): void {
        // The streams are cut first, so that no event reaches the session control or the carts
        // once they are taken down.
        for (const subscription of this._subscriptions) subscription.unsubscribe();
        this._control.OnDestroy();
        this._carts.OnDestroy();
    }

    // Rows

    private _identify(row: UpdateRow): void {
        // Looked up by uuid alone, because the object may not have its server id yet. An identity
        // for an object that is not registered is ignored.
        const object = this.GetByRef(row.table, null, row._uuid);
        if (!object) return;
        // Has to be read before TakeIdentity, which may fill in the id; afterwards a new object
        // could not be told from a known one.
        const isMade = !object.objid;
        object.TakeIdentity(row);
        if (!isMade || object !== this.place) return;
        // It was opened before there was an id to find it by.
        this._sync.KeepPlace(this.place);
        // Reached only when the selected place has just received its first id. Other objects, and
        // a place that already had one, stop at the check above.
        void this._carts.Open();
    }

    private _apply(row: UpdateRow): void {
        const { table, objid } = row;
        // The second key for the lookup depends on the table. A SESSION row goes by its 'id' even
        // if it has a uuid. A PRODUCT row without a uuid goes by 'ctgref': objid '7' with ctgref
        // 'A1' is looked up under '7' and 'A1'. With status 'DE' that step is skipped and only '7'
        // counts.
        let key: string | null | undefined = row._uuid;
        if (table === 'SESSION') key = row['id'] as string | null;
        else if (table === 'PRODUCT' && !key && row['status'] !== 'DE') key = row['ctgref'] as string | null;
        let object = this.storage.GetByRef(table, objid, key);
        if (!object) {
            // A row of an unknown table yields null here, after CreateObject has logged it, and is
            // dropped.
            object = this.CreateObject(row);
            if (!object) return;
            this.storage.AddObject(object);
        }
        // Runs after registration, so whatever looks this object up while it is being filled can
        // find it instead of making a second one.
        object.OnChange(row);
    }

    /** Puts a change that the server does not have yet on top of the rows that came from it. */
    private _restore(change: ChangeRecord): void {
        const { table, objid, _uuid } = change.entrynfo;
        const known = this.storage.GetByRef(table, objid, _uuid);
        // An object that is already registered takes the change directly; the test for missing
        // requirements applies only to one that must be made anew.
        const object = known ?? this.RecoverObject(change);
        if (!object) return;
        if (!known) this.storage.AddObject(object);
        object.Restore(change);
    }

    /** The object of a stored change, not yet filled; null when something new that it needs is missing. */
    RecoverObject({ entrynfo, requires }: ChangeRecord): DataObject | null {
        const { table, objid, _uuid } = entrynfo;
        // Without either identifier the object could not be found again by a later row or
        // identity, so nothing is made.
        if (!objid && !_uuid) {
            console.error(`[DATA] Could not recover object: '${table}' without an identifier`);
            return null;
        }
        // A required object with a server id passes even when it is not registered. One known only
        // by uuid must be there already: { objid: null, _uuid: 'u1' } counts as missing until 'u1'
        // is registered. Changes that others build on must therefore be restored first.
        const isMissing = ({ relation }: (typeof requires)[string]) =>
            !relation.objid && !this.storage.GetByRef(relation.table, null, relation._uuid);
        if (Object.values(requires ?? {}).some(isMissing)) return null;
        const object = this.CreateObject(entrynfo as Row);
        // Set before _restore registers the object, because _identify later finds it by this uuid
        // when the server assigns an id.
        if (object && _uuid) object._uuid = _uuid;
        return object;
    }

    private async _expired(): Promise<void> {
        // Release waits until Stop has finished, so the session control is done with the old
        // session before the sync service lets go of it.
        await this.Stop();
        this._sync.Release();
    }
}
