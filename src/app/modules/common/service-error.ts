import type { HttpFailure } from './http-clients';
import type { languageService } from './language-service';

/** The text for a request that was refused with an `errorcode`. */
export function refusalText(language: languageService, errorcode: number): string {
    return language.tr(`@service_request_error_${errorcode}`);
}

/** The text for a request that got no usable answer; status 0 while the device is offline. */
export function failureText(language: languageService, failure: unknown): string {
    return language.tr('@http_request_error', [(failure as HttpFailure | null)?.status ?? 0]);
}
