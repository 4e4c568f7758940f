/** Every answer of the server: 0 in `errorcode` is success, the other fields are the request's own. */
export interface Answer {
    readonly errorcode: number;
    readonly [field: string]: unknown;
}

export type RequestParams = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** The way in which the parts of the synchronisation reach the server. */
export type RequestServer = <T = Answer>(
    url: string,
    params?: RequestParams | null,
    post?: unknown,
    showtoast?: boolean,
    timeout?: number,
) => Promise<T>;

/** The HTTP status of a failed request; 0 when no answer came, and a text for what is no failure of the network. */
export function httpStatus(error: unknown): number | string {
    const status = (error as { status?: unknown } | null)?.status;
    return typeof status === 'number' ? status : String(error);
}
