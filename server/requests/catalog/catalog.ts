import { ErrorCode } from '@wire/errors';
import { readFile } from 'node:fs/promises';
import { bare, Raw, Refusal, type Handler, type PlaceCall } from '../../http/answer';
import { UPLOAD_MS } from '../../http/body';
import { CatalogueImport, readCatalogue } from '../../catalogue/import-file';
import { SHARED_CATALOGUE } from '../../catalogue/shared';
import { typeOf } from '../../files';
import { isFileName } from '../../folder';
import { fromHome } from '../../home';
import { record, text } from '../../http/input';
import { mayLeave } from '../../rights/share';

export const catalog: Handler = ({ query }) => bare(SHARED_CATALOGUE[query.lang === 'EN' ? 'EN' : 'ES']);

/** A picture of the shared catalogue. */
export const image: Handler = async ({ name }) => {
    const type = isFileName(name) ? typeOf(name) : null;
    const content = type && (await readFile(fromHome('demo/pictures', name)).catch(() => null));
    if (!type || !content) return new Raw('text/plain', '', 404);
    return new Raw(type, content, 200, { 'cache-control': 'public, max-age=86400' });
};

interface Arriving {
    readonly id: string;
    readonly total: number;
    readonly packets: Buffer[];
    readonly end: NodeJS.Timeout;
}

const MOST_PACKETS = 60;
/** All that arrives at once, in bytes: room for the largest file, and for some of the usual size beside it. */
const MOST_ARRIVING = 256 * 1024 * 1024;
/** Longer than one packet may take. A file that never ends must not stay in memory. */
const PATIENCE_MS = UPLOAD_MS + 30_000;
const arriving = new Map<string, Arriving>();

function begin(key: string, id: string, total: number): void {
    forget(key);
    const end = setTimeout(() => arriving.delete(key), PATIENCE_MS).unref();
    arriving.set(key, { id, total, packets: [], end });
}

function forget(key: string): void {
    clearTimeout(arriving.get(key)?.end);
    arriving.delete(key);
}

/** Those that have waited longest for their next packet give way to the others: they may never end. */
function makeRoom(): void {
    const sizeOf = ({ packets }: Arriving): number => packets.reduce((sum, { length }) => sum + length, 0);
    let size = [...arriving.values()].reduce((sum, file) => sum + sizeOf(file), 0);
    for (const [key, file] of arriving) {
        if (size <= MOST_ARRIVING) return;
        size -= sizeOf(file);
        forget(key);
    }
}

/** Takes an exported catalogue in packets, one after another, and adds its products with the last one. */
export const importCatalog: Handler<PlaceCall> = async ({ json, place, store, site, afterwards, caller }) => {
    const body = record(json());
    const [id, base64] = [text(body.uuidv4, 60), text(body.base64, 4 * 1024 * 1024)];
    const [index, total] = [Number(body.index), Number(body.total)];
    if (!Number.isInteger(total) || total < 1 || total > MOST_PACKETS) throw new Refusal(ErrorCode.InvalidParameters);
    const key = `${site.folder.root} ${place}`;
    if (index === 0) begin(key, id, total);
    const current = arriving.get(key);
    // A repeated packet is one whose answer was lost.
    if (current?.id === id && index === current.packets.length - 1) return {};
    if (current?.id !== id || current.total !== total || index !== current.packets.length) {
        throw new Refusal(ErrorCode.InvalidParameters);
    }
    current.packets.push(Buffer.from(base64, 'base64'));
    current.end.refresh();
    // The one that was heard last stands at the end.
    arriving.delete(key);
    arriving.set(key, current);
    makeRoom();
    if (index < total - 1) return {};
    forget(key);
    const groups = await readCatalogue(Buffer.concat(current.packets), bytes => mayLeave(caller, bytes));
    const adding = new CatalogueImport(store, site.folder, place).add(groups);
    // A server that is stopped ends it first.
    afterwards.run(() => adding.catch(() => undefined));
    await adding;
    return {};
};
