/** Whether the web application can show a picture without the network. */
export async function isPictureCached(source: string | null): Promise<boolean> {
    if (!source || !globalThis.caches) return false;
    const sought = source.startsWith('/assets') ? 'assets:assets:cache' : 'data:images:cache';
    const name = (await caches.keys()).filter(key => key.includes(sought)).pop();
    if (!name) return false;
    return !!(await (await caches.open(name)).match(source));
}
