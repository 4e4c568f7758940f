/*
 * Sends the application's HTTP requests, through the native client inside the phone shell and
 * through the browser's transport elsewhere. `get` and `post` pass `_whileOnline`, which turns
 * them away while the server counts as unreachable, then `_checked`, which has `_online` test the
 * server after a failure, and end in `_send`, where the limit runs and the answer is picked.
 * `head` skips the first step; `check` skips both, so that it can go out while `IsOnline` is
 * false.
 */
import { Injectable, OnDestroy, inject } from '@angular/core';
import { Observable } from 'rxjs';
import { AppConstants } from '../../app-constants';
import {
    HttpAnswer,
    HttpFailure,
    HttpHeaders,
    HttpRequest,
    HttpResponseType,
    HttpSerializer,
    browserRequest,
    nativeRequest,
    packed,
} from './http-clients';
import { onlineService } from './online-service';
import { nativeShell, networkState, transport } from './transport';

export type { HttpFailure, HttpHeaders, HttpResponseType, HttpSerializer } from './http-clients';

const DEFAULT_LIMIT_MS = 60_000;
const SHORT_LIMIT_MS = 5_000;
/** The phone's own client doesn't tell of a long answer that is on its way, and gives up by itself once nothing comes. */
const UNSEEN_MS = 10 * 60_000;
const OFFLINE: HttpFailure = { status: 0 };

/**
 * The application's HTTP client. Each request starts at the subscription and delivers one value, or fails with one
 * `HttpFailure`. All limits are milliseconds; an absent argument means its default.
 */
@Injectable({ providedIn: 'root' })
export class httpService implements OnDestroy {
    static readonly serializer = {
        json: 'json',
        text: 'text',
        utf8: 'utf8',
        urlencoded: 'urlencoded',
        multipart: 'multipart',
        raw: 'raw',
    } as const satisfies Record<HttpSerializer, HttpSerializer>;

    private readonly _transport = inject(transport);
    private readonly _native = inject(nativeShell);
    private readonly _online = new onlineService(this, inject(networkState)(this._native()));

    get headers(): HttpHeaders {
        return { Accept: 'text/html', 'Content-Type': 'application/x-www-form-urlencoded' };
    }

    get IsOnline(): boolean {
        return this._online.isOnline;
    }

    get OnOnline(): Observable<boolean> {
        return this._online.OnOnlineChanged;
    }

    get<T = unknown>(
        url: string,
        credentials: boolean | null = true,
        headers?: HttpHeaders | null,
        responseType?: HttpResponseType | null,
        timeout?: number | null,
    ): Observable<T> {
        // The spread comes first so that the named fields after it win over the defaults of
        // `_request`. `??` replaces only null and undefined: `credentials` false stays false, and
        // a `timeout` of 0 stays 0.
        return this._whileOnline({
            ...this._request('GET', url, headers, timeout ?? DEFAULT_LIMIT_MS),
            credentials: credentials ?? true,
            responseType: responseType ?? 'json',
        });
    }

    post<T = unknown>(
        url: string,
        body: unknown,
        headers?: HttpHeaders | null,
        responseType?: HttpResponseType | null,
        serializer?: HttpSerializer | null,
        timeout?: number | null,
    ): Observable<T> {
        return this._whileOnline({
            ...this._request('POST', url, headers, timeout ?? DEFAULT_LIMIT_MS),
            body,
            responseType: responseType ?? 'json',
            serializer: serializer ?? 'json',
        });
    }

    /** Whether the address holds a file of the content type that the headers name. */
    head(url: string, headers: HttpHeaders = this.headers): Observable<boolean> {
        // The headers serve twice: they are sent, and their `Content-Type` is the value the answer
        // must equal exactly. An answer that arrives with another status or type gives false, not
        // a failure.
        const request = this._request('HEAD', url, headers, SHORT_LIMIT_MS);
        return this._checked(
            request,
            answer => answer.status === 200 && answer.contentType === headers['Content-Type'],
        );
    }

    /** Asks the server for a sign of life. A failure starts no further check. */
    check(): Observable<unknown> {
        const url = `${AppConstants.baseURL}base/online.php`;
        return this._send(this._request('GET', url, null, SHORT_LIMIT_MS), answer => answer.body);
    }

    /**
     * `_online` was made with `new`, so Angular does not know it and its end has to be passed on
     * by hand.
     */
    ngOnDestroy(): void {
        this._online.OnDestroy();
    }

    private _request(
        method: HttpRequest['method'],
        url: string,
        headers: HttpHeaders | null | undefined,
        timeout: number,
    ): HttpRequest {
        return {
            method,
            url,
            headers: headers ?? this.headers,
            serializer: 'json',
            responseType: 'json',
            credentials: true,
            timeout,
        };
    }

    private _whileOnline<T>(request: HttpRequest): Observable<T> {
        return new Observable(observer => {
            // Looked up at each subscription, not when the method is called, so subscribing again
            // later sees the state of that moment.
            if (this.IsOnline) return this._checked(request, answer => answer.body as T).subscribe(observer);
            // The failure waits for a new turn, so it never arrives inside `subscribe`, before the
            // caller holds the subscription; unsubscribing by then cancels it.
            const turn = setTimeout(() => observer.error(OFFLINE));
            return () => clearTimeout(turn);
        });
    }

    /** The request, with a check of the server after a failure. */
    private _checked<T>(request: HttpRequest, pick: (answer: HttpAnswer) => T): Observable<T> {
        return new Observable(observer =>
            this._send(request, pick).subscribe({
                next: value => observer.next(value),
                complete: () => observer.complete(),
                error: (failure: HttpFailure) => {
                    observer.error(failure);
                    this._HttpError(failure);
                },
            }),
        );
    }

    private _HttpError(failure: HttpFailure): void {
        this._online.checkOnline(online => {
            if (online && failure.status === 0) console.error('[http] HTTP request received error 0');
        });
    }

    private _send<T>(asked: HttpRequest, pick: (answer: HttpAnswer) => T): Observable<T> {
        return new Observable(observer => {
            const request = packed(asked);
            const abort = new AbortController();
            const isUnseen = this._native() && typeof request.responseType === 'function';
            // Without news of progress the limit is stretched to at least `UNSEEN_MS`: the default
            // of 60_000 becomes 600_000, while 900_000 would stay.
            const patience = isUnseen ? Math.max(UNSEEN_MS, request.timeout) : request.timeout;
            const giveUp = () => {
                // Closes the observer before the abort, so a rejection that the abort brings about
                // finds it closed and is dropped.
                observer.error({ status: 0, message: 'no answer in time' } satisfies HttpFailure);
                abort.abort();
            };
            let limit = setTimeout(giveUp, patience);
            // A large venue takes minutes over a slow line: given up in the middle, it would begin anew for ever.
            const goOn = () => {
                // The limit measures silence, not the whole duration: with 60_000, a call after 50
                // seconds moves the end to 110. Once the observer is closed no new timer may
                // start, as the teardown that would clear it has already run.
                clearTimeout(limit);
                if (!observer.closed) limit = setTimeout(giveUp, patience);
            };
            // The native request gets neither the signal nor `goOn`: after an unsubscribe its
            // result is just ignored.
            const answer = this._native()
                ? nativeRequest(request)
                : browserRequest(this._transport, request, abort.signal, goOn);
            answer.then(
                value => {
                    observer.next(pick(value));
                    observer.complete();
                },
                (error: unknown) => observer.error(asFailure(error)),
            );
            return () => {
                clearTimeout(limit);
                abort.abort();
            };
        });
    }
}

/**
 * Gives a rejection the shape callers rely on: an object with a numeric `status` passes unchanged,
 * while `new TypeError('Failed to fetch')` becomes status 0 with the message "TypeError: Failed to
 * fetch".
 */
function asFailure(error: unknown): HttpFailure {
    return typeof (error as HttpFailure)?.status === 'number'
        ? (error as HttpFailure)
        : { status: 0, message: String(error) };
}
