import { Injectable, OnDestroy, inject } from '@angular/core';
import { ErrorCode } from '@wire/errors';
import { MOST_LOG_LINES } from '@wire/log-lines';
import { Subscription } from 'rxjs';
import { LogRecord, LogLevel, captureConsole, logRecord } from './common/console-capture';
import { storeService } from './store-service';
import { Answer, syncService } from './sync-service';

const PATH = 'logger/writer.php';

/** While a campaign runs on this device, what the application writes to the console also goes to the server. */
@Injectable({ providedIn: 'root' })
export class logsService implements OnDestroy {
    private readonly _store = inject(storeService);
    private readonly _sync = inject(syncService);

    private _campaign: string | null = null;
    private _authtok: string | null = null;
    /** The server has answered whether it opens the campaign. */
    private _answered = false;
    private _opening: object | null = null;
    private _queue: LogRecord[] = [];
    private _ticks: Subscription | null = null;
    private readonly _release = captureConsole((level, args) => this.Queue(level, args[0], args.slice(1)));

    constructor() {
        const stored = this._store.GetLoggerCampaign();
        if (stored) void this.Start(stored);
    }

    get Campaign(): string | null {
        return this._campaign;
    }

    /** Opens a campaign. While the server can't be reached the lines wait, and each second it is asked again. */
    async Start(campaign: string): Promise<void> {
        this._campaign = campaign;
        this._answered = false;
        this._opening = null;
        this._ticks?.unsubscribe();
        this._ticks = this._sync.Clock.OnOneSecondTick.subscribe(() => void this.Flush());
        await this._open();
    }

    /** Closes the campaign for good. */
    Stop(): Promise<void> {
        this._store.SetLoggerCampaign(null);
        return this.Suspend();
    }

    /** Closes the campaign until the application starts again, as at the end of a session. */
    async Suspend(): Promise<void> {
        this._ticks?.unsubscribe();
        this._ticks = null;
        this._campaign = null;
        this._opening = null;
        this._queue = [];
        if (!this._authtok) return;
        const answer = await this._send({ command: 'END', authtok: this._authtok });
        if (answer?.errorcode === ErrorCode.Success) this._authtok = null;
    }

    /** Without a campaign nobody will read the line, so that it is not kept. */
    Queue(level: LogLevel, message: unknown, extras: readonly unknown[] = []): void {
        if (this._campaign === null) return;
        this._queue.push(logRecord(level, message, extras));
        this._trim();
    }

    async Flush(): Promise<void> {
        if (!this._answered) return this._open();
        const logs = this._queue;
        this._queue = [];
        if (!this._authtok || !logs.length) return;
        const answer = await this._send({ command: 'LOG', authtok: this._authtok, logs });
        if (!answer) this._putBack(logs);
        else if (answer.errorcode === ErrorCode.Invalid || answer.errorcode === ErrorCode.Expired) {
            this._authtok = null;
            this._answered = false;
            await this._open(logs);
        }
    }

    ngOnDestroy(): void {
        this._release();
        this._ticks?.unsubscribe();
    }

    private async _open(logs: readonly LogRecord[] = []): Promise<void> {
        if (this._opening) return this._putBack(logs);
        const opening = (this._opening = {});
        const source = this._campaign;
        const answer = await this._send({ command: 'INI', source, ...(logs.length ? { logs } : {}) });
        // Another campaign has begun, or this one has ended.
        if (this._opening !== opening) return;
        this._opening = null;
        if (!answer) return this._putBack(logs);
        this._answered = true;
        if (answer.errorcode === ErrorCode.Success) this._authtok = String(answer['authtok']);
        this._store.SetLoggerCampaign(source);
    }

    private _send(body: Readonly<Record<string, unknown>>): Promise<Answer | null> {
        return this._sync.DoRequest(PATH, null, body, false).catch(() => null);
    }

    private _putBack(logs: readonly LogRecord[]): void {
        if (this._campaign === null) return;
        this._queue = [...logs, ...this._queue];
        this._trim();
    }

    private _trim(): void {
        if (this._queue.length > MOST_LOG_LINES) this._queue.splice(0, this._queue.length - MOST_LOG_LINES);
    }
}
