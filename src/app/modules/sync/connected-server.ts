import { ErrorCode } from '@wire/errors';
import { Subject, Subscription } from 'rxjs';
import { compareClocks } from '../model/values/shared-clock';
import type { ClientSession } from './client-session';
import type { Answer, RequestServer } from './requests';
import { httpStatus } from './requests';

const CREATE = 'model/conn/create.php';
const UPDATE = 'model/conn/update.php';
const DELETE = 'model/conn/delete.php';
const CANCEL = 'model/conn/cancel.php';

const LIMIT_MS = 10_000;
/** A connection that stays behind ends by itself. */
const DELETE_LIMIT_MS = 2_000;

/** From a table's name to the id of the row that this device follows. */
export type Triggers = Record<string, string>;

/** The connection that the server keeps for this device: what it follows, and the way to end a held request. */
export class ConnectedServer {
    readonly OnExpired = new Subject<void>();
    private readonly _subscription: Subscription;
    private _connected = false;
    /** The triggers that the server last accepted, as text. */
    private _recorded: string | null = null;
    private _updating: Promise<boolean> | null = null;

    constructor(
        private readonly _session: ClientSession,
        private readonly _request: RequestServer,
        expired: () => void,
    ) {
        this._subscription = this.OnExpired.subscribe(expired);
    }

    get Triggers(): Triggers {
        const { qrcode, place, user, session } = this._session;
        if (qrcode?.objid) return { QRCODE: qrcode.objid, ...(qrcode.place?.objid && { PLACE: qrcode.place.objid }) };
        if (place?.objid) return { PLACE: place.objid, ...(place.user?.objid && { USER: place.user.objid }) };
        if (user?.objid) return { USER: user.objid };
        return { SESSION: `${session}` };
    }

    async CreateConnection(): Promise<boolean> {
        if (this._connected) return false;
        this._connected = true;
        const triggers = this.Triggers;
        const asked = Date.now();
        const answer = await this._send(CREATE, undefined, triggers);
        if (answer?.errorcode === ErrorCode.Success) {
            // Before anything is sent that was recorded without a network.
            if (answer['reference']) compareClocks(Number(answer['reference']) * 1000, asked);
            this._recorded = JSON.stringify(triggers);
            console.log(`[CONNECTED] Connected to server (id: ${answer['connection']})`);
            return true;
        }
        // Without an answer nobody knows whether the server has it, and creating it again does no harm.
        this._connected = false;
        if (answer) this._refused(answer, 'creating connection');
        return false;
    }

    /**
     * Answers whether the server follows what this device follows now. One request at a time: an update that overtakes
     * the creation would be refused, as if the session had expired.
     */
    async UpdateConnection(timestamp: string | number): Promise<boolean> {
        while (this._updating) await this._updating;
        this._updating = this._update(timestamp).finally(() => (this._updating = null));
        return this._updating;
    }

    private async _update(timestamp: string | number): Promise<boolean> {
        if (!this._session.session) return false;
        if (!this._connected) return this.CreateConnection();
        const triggers = this.Triggers;
        const text = JSON.stringify(triggers);
        if (text === this._recorded) return true;
        const answer = await this._send(UPDATE, { timestamp }, triggers);
        if (!answer) return false;
        if (answer.errorcode === ErrorCode.Success) {
            this._recorded = text;
            console.log('[CONNECTED] Server configuration updated..');
            return true;
        }
        this._connected = false;
        this._refused(answer, 'updating service');
        return false;
    }

    async DeleteConnection(): Promise<boolean> {
        if (!this._connected) return false;
        this._connected = false;
        const answer = await this._send(DELETE, undefined, undefined, DELETE_LIMIT_MS);
        if (!answer) return false;
        if (answer.errorcode === ErrorCode.Success) console.log('[CONNECTED] Disconnected from service');
        else console.error(`[CONNECTED] Error [${answer.errorcode}] deleting connection`);
        this._recorded = null;
        const gone = answer.errorcode === ErrorCode.Success || answer.errorcode === ErrorCode.NotAuthorized;
        this._connected = !gone;
        return gone;
    }

    /** Asks the server to answer the held synchronisation request now. */
    async CancelRefresh(limit = LIMIT_MS): Promise<boolean> {
        if (!this._connected) return false;
        const answer = await this._send(CANCEL, undefined, undefined, limit);
        if (!answer) return false;
        if (answer.errorcode === ErrorCode.Success) return true;
        console.error(`[CONNECTED] Error [${answer.errorcode}] sending cancelation`);
        return false;
    }

    OnDestroy(): void {
        this._subscription.unsubscribe();
    }

    private _refused({ errorcode }: Answer, what: string): void {
        if (errorcode === ErrorCode.NotAuthorized || errorcode === ErrorCode.NotFound) this.OnExpired.next();
        else console.error(`[CONNECTED] Error [${errorcode}] ${what}`);
    }

    /** The answer, or null when none came. */
    private async _send(
        path: string,
        params?: Record<string, string | number>,
        body?: Triggers,
        limit = LIMIT_MS,
    ): Promise<Answer | null> {
        try {
            return await this._request<Answer>(path, params, body, false, limit);
        } catch (error) {
            const status = httpStatus(error);
            if (status !== 0) console.error(`[REQUEST] Error [${status}] in http request '${path}'`);
            return null;
        }
    }
}
