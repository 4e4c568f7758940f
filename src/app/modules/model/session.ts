import type { RowStatus } from '@wire/statuses';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { QrCode } from './qr-code';
import { sharedTime } from './values/shared-clock';
import type { User } from './user';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

const ACTIVE_MS = 60_000;
const RECHECKED_MS = 6 * 60 * 60 * 1000;

export interface SessionData {
    readonly status: RowStatus | null;
    readonly id: string | null;
    readonly deviceid: string | null;
    user: User | null;
    qrcode: QrCode | null;
}

export class SessionData extends DataObject {
    static {
        describe(this, 'SESSION');
    }
}

/** The server's record of one device's access. The application only reads sessions. */
export class Session extends SessionData {
    private _lastcheck: number | null = null;
    private _interval: number | null = null;

    /** With `id`, the session of that identifier, which has no server id until its row comes. */
    constructor(objid: string | null, data: ModelSurroundings, id?: string | ModelOptions | null) {
        super('SESSION', objid, data);
        // Not by an option: what the session's rows name is as real as any other object.
        this._isVolatile = true;
        this._toInsert = false;
        if (typeof id === 'string') this.Record['id'] = id;
    }

    override get _uuid(): string {
        return this.id ?? super._uuid;
    }

    override set _uuid(value: string | null) {
        super._uuid = value;
    }

    /** Lets go whoever waits for the session's first row. */
    override DoUpdate(): void {
        this._EmitUpdated();
    }

    /** Whether the device is at work now. Reading it asks the server again from time to time, while there is hope. */
    get IsActive(): boolean {
        const updated = this.updated?.getTime();
        const now = sharedTime();
        if (this.status !== 'AC' || !updated || updated <= now - RECHECKED_MS) return false;
        if (updated > now - ACTIVE_MS) return true;
        // At random, so that the marks of many devices are not asked for in the same moment.
        this._interval ??= this._getRandomInt(60_000, 62_000);
        if (this._lastcheck === null || this._lastcheck + this._interval < now) {
            this._lastcheck = now;
            this._interval = null;
            void this._check();
        }
        return false;
    }

    _getRandomInt(min: number, max: number): number {
        return min + Math.floor(Math.random() * (max - min));
    }

    private async _check(): Promise<void> {
        await this.ForceRefresh();
        this.user?.DoRefresh(this.table);
        this.qrcode?.DoRefresh(this.table);
    }
}
