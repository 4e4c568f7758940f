import { insist } from './insist';

/** Reads a JSON file that is packaged with the application, from beside its pages. */
export async function FetchAsset(path: string): Promise<unknown> {
    const address = new URL(path, globalThis.document?.baseURI ?? 'http://localhost/');
    const { ok, status, text } = await insist(async () => {
        const answer = await fetch(address);
        // A web server in front of ours answers so while ours is away.
        if (answer.status > 500) throw new Error(`${path}: ${answer.status}`);
        return { ok: answer.ok, status: answer.status, text: await answer.text() };
    });
    if (!ok) throw new Error(`${path}: ${status}`);
    return JSON.parse(text);
}
