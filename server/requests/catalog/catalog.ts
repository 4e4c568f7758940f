import { ErrorCode } from '@wire/errors';
import { readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { bare, Raw, Refusal, type Handler, type PlaceCall } from '../../answer';
import { CatalogueImport, readCatalogue } from '../../catalogue/import-file';
import { SHARED_CATALOGUE } from '../../catalogue/shared';
import { typeOf } from '../../files';
import { isFileName } from '../../folder';
import { record, text } from '../../input';

export const catalog: Handler = () => bare(SHARED_CATALOGUE);

/** A picture of the shared catalogue. */
export const image: Handler = async ({ name }) => {
    const type = isFileName(name) ? typeOf(name) : null;
    const content = type && (await readFile(join(resolve('demo/pictures'), name)).catch(() => null));
    if (!type || !content) return new Raw('text/plain', '', 404);
    return new Raw(type, content, 200, { 'cache-control': 'public, max-age=86400' });
};

interface Arriving {
    readonly id: string;
    readonly total: number;
    readonly packets: string[];
    readonly since: number;
}

const MOST_PACKETS = 60;
const PATIENCE_MS = 10 * 60_000;
const arriving = new Map<string, Arriving>();

/** Takes an exported catalogue in packets, one after another, and adds its products with the last one. */
export const importCatalog: Handler<PlaceCall> = ({ json, place, store, site }) => {
    const body = record(json());
    const [id, base64] = [text(body.uuidv4, 60), text(body.base64, 4 * 1024 * 1024)];
    const [index, total] = [Number(body.index), Number(body.total)];
    if (!Number.isInteger(total) || total < 1 || total > MOST_PACKETS) throw new Refusal(ErrorCode.InvalidParameters);
    for (const [key, { since }] of arriving) if (Date.now() - since > PATIENCE_MS) arriving.delete(key);
    const key = `${site.folder.root} ${place}`;
    if (index === 0) arriving.set(key, { id, total, packets: [], since: Date.now() });
    const current = arriving.get(key);
    // A repeated packet is one whose answer was lost.
    if (current?.id === id && index === current.packets.length - 1) return {};
    if (current?.id !== id || current.total !== total || index !== current.packets.length) {
        throw new Refusal(ErrorCode.InvalidParameters);
    }
    current.packets.push(base64);
    if (index < total - 1) return {};
    arriving.delete(key);
    const groups = readCatalogue(Buffer.concat(current.packets.map(packet => Buffer.from(packet, 'base64'))));
    new CatalogueImport(store, site.folder, place).add(groups);
    return {};
};
