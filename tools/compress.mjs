// Lays a compressed twin beside every text file of the built application, so that the server need not compress again.
import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';

const FOLDER = 'dist/app';
const LEAST = 1024;

const paths = (await readdir(FOLDER, { recursive: true })).filter(path =>
    /\.(js|css|html|json|svg|webmanifest)$/.test(path),
);
await Promise.all(
    paths.map(async path => {
        const content = await readFile(join(FOLDER, path));
        if (content.length < LEAST) return;
        await writeFile(join(FOLDER, `${path}.br`), await promisify(brotliCompress)(content));
        await writeFile(join(FOLDER, `${path}.gz`), await promisify(gzip)(content, { level: 9 }));
    }),
);
