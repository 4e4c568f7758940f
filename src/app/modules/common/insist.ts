const FIRST_MS = 200;
const LONGEST_MS = 5_000;
const PATIENT_TRIES = 3;

/** The window's event once a part of the application can only come with a page that is opened anew. */
export const OUTDATED = 'zbo-outdated';

/**
 * Loads a part of the application, and asks again until it arrives: a network that is away for a moment must not cost a
 * screen. Only a part that arrived and fails by itself is given up; the browser then hands out the same error again.
 */
export async function insist<T>(load: () => Promise<T>): Promise<T> {
    let last: unknown;
    for (let tries = 1; ; tries++) {
        try {
            return await load();
        } catch (error) {
            if (error === last) throw error;
            last = error;
            console.warn('[LOAD] a part of the application did not arrive', error);
        }
        // The page has brought the files before. Some browsers remember all the same that a part was missing once.
        if (tries === PATIENT_TRIES && /import/i.test(String(last))) globalThis.dispatchEvent?.(new Event(OUTDATED));
        await new Promise(resolve => setTimeout(resolve, Math.min(FIRST_MS * 2 ** (tries - 1), LONGEST_MS)));
    }
}
