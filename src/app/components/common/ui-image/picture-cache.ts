/** Whether the web application can show a picture without the network. */
export async function isPictureCached(source: string | null): Promise<boolean> {
    if (!source || !globalThis.caches) return false;
    return !!(await caches.match(source, { ignoreVary: true }));
}
