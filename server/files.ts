import { createHash } from 'node:crypto';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { isFileName, type DataFolder, type FolderName } from './folder';
import type { Store } from './store/store';

/** The kinds of files that people may upload, by how their bytes begin. What a name or a sender claims counts nothing. */
const KINDS: readonly [extension: string, type: string, begins: RegExp][] = [
    ['png', 'image/png', /^\x89PNG\r\n\x1a\n/],
    ['jpg', 'image/jpeg', /^\xff\xd8\xff/],
    ['gif', 'image/gif', /^GIF8[79]a/],
    ['webp', 'image/webp', /^RIFF[^]{4}WEBP/],
    ['pdf', 'application/pdf', /^%PDF-/],
    ['pem', 'application/x-pem-file', /^[^]{0,2000}?-----BEGIN [A-Z ]+-----/],
];

export function typeOf(name: string): string | null {
    return KINDS.find(([extension]) => name.endsWith(`.${extension}`))?.[1] ?? null;
}

/** Certificates hold the key that signs in a venue's name: they stand where no address leads. */
const folderOf = (name: string): FolderName => (name.endsWith('.pem') ? 'keys' : 'upload');

export interface Upload {
    readonly name: string;
    readonly content: Buffer;
}

/**
 * An upload with its name, or null when it is no file of a known kind. The name comes from the content: nobody can guess
 * it without having the file, and a repeated upload takes no further room.
 */
export function readUpload(base64: string): Upload | null {
    const content = Buffer.from(base64.replace(/^data:[^,]*,/, ''), 'base64');
    const start = content.subarray(0, 4096).toString('latin1');
    const kind = KINDS.find(([, , begins]) => begins.test(start));
    if (!kind) return null;
    const name = `${createHash('sha256').update(content).digest('hex').slice(0, 40)}.${kind[0]}`;
    return { name, content };
}

export function keepUpload(folder: DataFolder, { name, content }: Upload): void {
    if (!existsSync(folder.path(folderOf(name), name))) folder.write(folderOf(name), name, content);
}

/** Stores an upload, and returns its name, or null when it is no file of a known kind. */
export function storeUpload(folder: DataFolder, base64: string): string | null {
    const upload = readUpload(base64);
    if (upload) keepUpload(folder, upload);
    return upload && upload.name;
}

/** The bare name in an address of a stored file, or null. */
export function storedName(address: unknown): string | null {
    const name = typeof address === 'string' ? address.slice(address.lastIndexOf('/') + 1) : '';
    return isFileName(name) ? name : null;
}

/** Deletes the private keys that no venue names any more. */
export function dropKeys(folder: DataFolder, store: Store): void {
    const links = store.find('PLACELINK', { link: 'pemcert' });
    const used = links.filter(({ place }) => store.get('PLACE', place as string)?.status !== 'DE');
    const names = new Set(used.map(({ url }) => storedName(url)));
    for (const name of readdirSync(folder.path('keys'))) if (!names.has(name)) rmSync(folder.path('keys', name));
}
