/** Reads a JSON file that is packaged with the application, from beside its pages. */
export async function FetchAsset(path: string): Promise<unknown> {
    const answer = await fetch(new URL(path, globalThis.document?.baseURI ?? 'http://localhost/'));
    if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
    return answer.json();
}
