const FIRST_MS = 200;
const LONGEST_MS = 5_000;

/**
 * Loads a part of the application, and asks again until it arrives: a network that is away for a moment must not cost a
 * screen. Only a part that arrived and fails by itself is given up; the browser then hands out the same error again.
 */
export async function insist<T>(load: () => Promise<T>): Promise<T> {
    let last: unknown;
    for (let wait = FIRST_MS; ; wait = Math.min(2 * wait, LONGEST_MS)) {
        try {
            return await load();
        } catch (error) {
            if (error === last) throw error;
            last = error;
            console.warn('[LOAD] a part of the application did not arrive', error);
        }
        if (await isReplaced()) return restart();
        await new Promise(resolve => setTimeout(resolve, wait));
    }
}

/** The server has a newer version, and no longer the parts of the one that this page began with. */
async function isReplaced(): Promise<boolean> {
    const main = globalThis.document?.querySelector<HTMLScriptElement>('script[src*="main"]');
    if (!main) return false;
    const answer = await fetch(main.src, { method: 'HEAD', cache: 'no-store' }).catch(() => null);
    return answer?.status === 404;
}

function restart(): Promise<never> {
    location.reload();
    return new Promise(() => undefined);
}
