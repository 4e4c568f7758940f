/*
 * Posts files to the server in one multipart form; a failed request and an answer that refuses
 * take separate ways, and both end in a throw of what the text helpers make of them.
 */
import { Injectable, inject } from '@angular/core';
import { ErrorCode } from '@wire/errors';
import { firstValueFrom } from 'rxjs';
import { AppConstants } from '../../app-constants';
import { httpService } from './http-service';
import { languageService } from './language-service';
import { failureText, refusalText } from './service-error';

export enum uploadSource {
    attach = 'attach',
}

interface UploadAnswer {
    readonly errorcode: number;
    readonly filename?: string;
}

/** Sends files to the server as a form. */
@Injectable({ providedIn: 'root' })
export class uploadService {
    private readonly _http = inject(httpService);
    private readonly _language = inject(languageService);

    /** The name under which the server stored the upload; rejects with a text for the user. */
    async post(data: Readonly<Record<string, File>>, source?: uploadSource | null): Promise<string> {
        const form = new FormData();
        for (const [name, file] of Object.entries(data)) form.append(name, file, file.name);
        const query = source ? `?source=${source}` : '';
        const url = `${AppConstants.baseURL}common/upload.php${query}`;
        const upload = this._http.post<UploadAnswer>(url, form, null, 'json', httpService.serializer.multipart);
        // Only a request that fails gets here; a refusal arrives as an ordinary answer and is
        // judged below.
        const answer = await firstValueFrom(upload).catch(failure => {
            throw failureText(this._language, failure);
        });
        // Success without a filename counts as a refusal too, since the caller would have nothing
        // to refer to.
        if (answer?.errorcode === ErrorCode.Success && answer.filename) return answer.filename;
        // A missing answer or a code of 0 falls back to Generic.
        throw refusalText(this._language, answer?.errorcode || ErrorCode.Generic);
    }
}
