import { Injectable, inject } from '@angular/core';
import { ErrorCode } from '@wire/errors';
import { syncService } from '../sync-service';
import { fromBase64 } from '../model/values/base64';
import { languageService } from './language-service';
import { failureText, refusalText } from './service-error';

/** Fetches files through the server, which gives them to the sessions that may have them. */
@Injectable({ providedIn: 'root' })
export class downloadService {
    private readonly _sync = inject(syncService);
    private readonly _language = inject(languageService);

    /** The file's bytes; rejects with a text for the user. */
    async file(url: string): Promise<Uint8Array<ArrayBuffer>> {
        const answer = await this._sync.DoRequest('common/download.php', { url }, null, false).catch(failure => {
            throw failureText(this._language, failure);
        });
        if (answer.errorcode !== ErrorCode.Success) throw refusalText(this._language, answer.errorcode);
        return fromBase64(String(answer['base64'] ?? ''));
    }
}
