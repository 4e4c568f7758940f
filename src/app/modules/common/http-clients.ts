import { fromBase64, toBase64 } from '../model/values/base64';
import type { Transport } from './transport';

export type HttpHeaders = Readonly<Record<string, string>>;
export type HttpSerializer = 'json' | 'text' | 'utf8' | 'urlencoded' | 'multipart' | 'raw';
/** Reads a JSON body as it arrives. The phone's own client does that itself. */
export type BodyReader = (body: ReadableStream<Uint8Array>) => Promise<unknown>;
export type HttpResponseType = 'json' | 'text' | 'blob' | 'arraybuffer' | BodyReader;

/** What a failed request delivers: the status of the refusal, or 0 when no answer came. */
export interface HttpFailure {
    readonly status: number;
    readonly message?: string;
}

export interface HttpRequest {
    readonly method: 'GET' | 'POST' | 'HEAD';
    readonly url: string;
    readonly headers: HttpHeaders;
    readonly body?: unknown;
    readonly serializer: HttpSerializer;
    readonly responseType: HttpResponseType;
    readonly credentials: boolean;
    /** Milliseconds without a sign of the answer until the request counts as unanswered. */
    readonly timeout: number;
}

export interface HttpAnswer {
    readonly status: number;
    readonly contentType: string | null;
    readonly body: unknown;
}

/** What a poor line carries, in characters a millisecond: a stored document of 10 MB takes nine minutes there. */
const SLOWEST_LINE = 25;

/** How the offline worker, or a web server in front of ours, says that ours gave no answer. */
const UNREACHED = 504;

function serialize(body: unknown, serializer: HttpSerializer): BodyInit {
    switch (serializer) {
        case 'json':
            return JSON.stringify(body);
        case 'urlencoded':
            return new URLSearchParams(body as Record<string, string>).toString();
        case 'text':
        case 'utf8':
            return String(body);
        default:
            return body as BodyInit;
    }
}

/** The request with its body as it travels. A slow line gets the time for it, or nothing large would ever arrive. */
export function packed(request: HttpRequest): HttpRequest {
    if (request.method !== 'POST') return request;
    const body = serialize(request.body, request.serializer);
    const uploading = typeof body === 'string' ? Math.round(body.length / SLOWEST_LINE) : 0;
    return { ...request, body, timeout: request.timeout + uploading };
}

async function readBody(answer: Response, type: HttpResponseType, onPiece: () => void): Promise<unknown> {
    if (typeof type === 'function') return answer.body && type(watched(answer.body, onPiece));
    if (type === 'blob') return answer.blob();
    if (type === 'arraybuffer') return answer.arrayBuffer();
    const text = await answer.text();
    if (type === 'text') return text;
    return text === '' ? null : JSON.parse(text);
}

function watched(body: ReadableStream<Uint8Array>, onPiece: () => void): ReadableStream<Uint8Array> {
    return body.pipeThrough(
        new TransformStream<Uint8Array, Uint8Array>({
            transform(piece, next) {
                onPiece();
                next.enqueue(piece);
            },
        }),
    );
}

/** The answer's body, or a failure with its status: half an answer, or a page in place of JSON, is no answer. */
async function accept(answer: Response, request: HttpRequest, onPiece: () => void): Promise<HttpAnswer> {
    try {
        const body = request.method === 'HEAD' ? null : await readBody(answer, request.responseType, onPiece);
        return { status: answer.status, contentType: answer.headers.get('content-type'), body };
    } catch (error) {
        const status = error instanceof SyntaxError ? answer.status : 0;
        throw { status, message: String(error) } satisfies HttpFailure;
    }
}

/** `onPiece` hears of each piece of a long answer, one that is read as it arrives. */
export async function browserRequest(
    transport: Transport,
    request: HttpRequest,
    signal: AbortSignal,
    onPiece: () => void,
): Promise<HttpAnswer> {
    const { method, url, serializer, credentials } = request;
    const answer = await transport(url, {
        method,
        // A form writes its own content type, with the boundary between its parts.
        headers: serializer === 'multipart' ? undefined : request.headers,
        body: request.body as BodyInit | undefined,
        credentials: credentials ? 'include' : 'same-origin',
        signal,
    }).catch(error => {
        throw { status: 0, message: String(error) } satisfies HttpFailure;
    });
    const status = answer.status === UNREACHED ? 0 : answer.status;
    if (!answer.ok) throw { status, message: answer.statusText } satisfies HttpFailure;
    return accept(answer, request, onPiece);
}

/** Encodes what no address may hold. What is encoded already stays, or it would arrive encoded twice. */
export function nativeAddress(url: string): string {
    return url
        .replace(/\p{Surrogate}/gu, '\uFFFD')
        .replace(/[^\w\-.!~*'();/?:@&=+$,#[\]%]|%(?![0-9a-f]{2})/giu, part => encodeURIComponent(part));
}

/**
 * The body as bytes: the phone's client would otherwise take JSON that is labelled as a form apart into form fields.
 */
async function nativeBody(request: HttpRequest) {
    const content = new Response(request.body as BodyInit);
    const data = toBase64(new Uint8Array(await content.arrayBuffer()));
    const type = request.serializer === 'multipart' ? content.headers.get('content-type') : null;
    const headers = type ? { 'Content-Type': type } : request.headers;
    return { data, headers, dataType: 'file' as const };
}

export async function nativeRequest(request: HttpRequest): Promise<HttpAnswer> {
    const { CapacitorHttp } = await import('@capacitor/core');
    const { method, responseType, timeout } = request;
    const answer = await CapacitorHttp.request({
        method,
        url: nativeAddress(request.url),
        headers: { ...request.headers },
        ...(method === 'POST' ? await nativeBody(request) : {}),
        responseType: responseType === 'json' || typeof responseType === 'function' ? 'text' : responseType,
        connectTimeout: timeout,
        readTimeout: timeout,
    }).catch(error => {
        throw { status: 0, message: String(error) } satisfies HttpFailure;
    });
    if (answer.status !== 200) throw { status: answer.status } satisfies HttpFailure;
    const type = Object.entries(answer.headers ?? {}).find(([name]) => name.toLowerCase() === 'content-type');
    return { status: 200, contentType: type?.[1] ?? null, body: nativeResult(answer.data, request) };
}

function nativeResult(data: unknown, { method, responseType }: HttpRequest): unknown {
    if (method === 'HEAD') return null;
    if (responseType === 'blob') return new Blob([fromBase64(String(data ?? ''))]);
    if (responseType === 'arraybuffer') return fromBase64(String(data ?? '')).buffer;
    // The phone's client parses an answer that is labelled as JSON by itself, whatever type was asked for.
    if (responseType === 'text') return typeof data === 'string' ? data : JSON.stringify(data);
    if (typeof data !== 'string') return data;
    if (data === '') return null;
    try {
        return JSON.parse(data);
    } catch (error) {
        throw { status: 200, message: String(error) } satisfies HttpFailure;
    }
}
