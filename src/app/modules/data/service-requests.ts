import { Injectable, inject } from '@angular/core';
import { ErrorCode } from '@wire/errors';
import { downloadService } from '../common/download-service';
import { languageService } from '../common/language-service';
import { toastService } from '../common/toast-service';
import { fromBase64 } from '../model/values/base64';
import { Answer, RequestParams, syncService } from '../sync-service';
import { parseRows } from '../sync/parse-answer';
import { httpStatus } from '../sync/requests';
import { offerFile } from './files';

export interface RequestOptions {
    readonly params?: RequestParams;
    readonly body?: unknown;
    /** How long the answer may take, in milliseconds. */
    readonly limit?: number;
    /** The name of a list that may be long: it is read in steps, between which the page stays free. */
    readonly rows?: string;
    /** The text to show when no answer came. Without one only the log hears of it: offline is a normal state. */
    readonly unreached?: string;
}

/**
 * The door through which screens and services ask the server. Failures end here, as a line in the log and, for a
 * refusal, a message to the user.
 */
@Injectable({ providedIn: 'root' })
export class ServiceRequests {
    private readonly _sync = inject(syncService);
    private readonly _lang = inject(languageService);
    private readonly _toast = inject(toastService);
    private readonly _download = inject(downloadService);

    /** The answer, whatever its code, or null when none came. */
    async Ask(path: string, { params, body, limit, rows, unreached }: RequestOptions = {}): Promise<Answer | null> {
        try {
            const reader = rows ? parseRows(rows) : null;
            return await this._sync.DoRequest(path, params, body, true, null, reader, null, limit);
        } catch (error) {
            this.LogFailure(path, error);
            if (unreached) this.Warn(unreached);
            return null;
        }
    }

    /** The answer of a success; null when none came, and when the server refused, which is shown. */
    async AskOrTell(path: string, options?: RequestOptions): Promise<Answer | null> {
        const answer = await this.Ask(path, options);
        return answer && this.Accepted(path, answer);
    }

    /** The answer of a success. A refusal is shown. */
    Accepted(path: string, answer: Answer): Answer | null {
        if (answer.errorcode === ErrorCode.Success) return answer;
        console.error(`[SERVICE] Error [${answer.errorcode}] in '${path}'`);
        this.Warn(`@service_request_error_${answer.errorcode}`);
        return null;
    }

    /** The bytes of a stored file, or null when it cannot be had. */
    FetchFile(url: string): Promise<Uint8Array | null> {
        return this._download.file(url).catch(() => null);
    }

    /**
     * Fetches a file and hands it to the user; rejects with the reason as a text when it cannot be had. One that its
     * address holds already needs no server, which could not read it either.
     */
    async Download(url: string, filename: string, type: string, download: boolean, target: string | null) {
        console.log(`[DOWNLOAD] url: '${url.split(';base64,')[0]}'`);
        this._toast.ShowWait();
        const bytes = await this._bytes(url).finally(() => this._toast.HideWait());
        offerFile(new Blob([bytes], { type }), filename, download, target);
        return true;
    }

    private async _bytes(url: string): Promise<Uint8Array<ArrayBuffer>> {
        return url.startsWith('data:') ? fromBase64(url.split(',')[1]) : this._download.file(url);
    }

    Warn(text: string, values?: readonly string[], duration?: number): void {
        this._toast.ShowAlert('danger', this._lang.tr(text, values), duration);
    }

    LogFailure(path: string, error: unknown): void {
        console.error(`[REQUEST] Error [${httpStatus(error)}] in http request '${path}'`);
    }
}
