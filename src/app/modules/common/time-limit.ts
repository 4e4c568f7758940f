/** Ends a request that takes too long. Safari 15 has no maker of such signals. */
export function timeLimit(ms: number): AbortSignal {
    const limit = new AbortController();
    setTimeout(() => limit.abort(), ms);
    return limit.signal;
}
