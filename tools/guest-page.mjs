// Writes the page that a guest's phone gets. It is the application's own, but begins with `guest-start.ts`, and names
// all code that the menu needs: on a weak line it would cost seconds to find one file in the other.
import { build } from 'esbuild';
import { readFile, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';

const FOLDER = 'dist/app/';
const MENU = /import\(\W\.\/(chunk-[\w-]+\.js)\W\)\.then\(\w+=>\w+\.AccessPageModule\)/;
const IMPORT = /(?:import|from)\s*["'`]\.\/([\w-]+\.js)["'`]/g;

const { metafile } = await build({
    entryPoints: ['src/guest-start.ts'],
    entryNames: '[name]-[hash]',
    outdir: FOLDER,
    bundle: true,
    minify: true,
    metafile: true,
    target: 'es2022',
});
const [start] = Object.keys(metafile.outputs).map(path => basename(path));

const page = await readFile(`${FOLDER}index.html`, 'utf8');
const [, main] = page.match(/src="(main-\w+\.js)"/);
const [, menu] = (await readFile(FOLDER + main, 'utf8')).match(MENU);
const files = new Set([main, menu]);
for (const file of files) {
    for (const [, next] of (await readFile(FOLDER + file, 'utf8')).matchAll(IMPORT)) files.add(next);
}

const links = [...files].map(file => `<link rel="modulepreload" href="${file}">`);
const first = `<script src="${start}" async fetchpriority="high"></script>`;
await writeFile(
    `${FOLDER}guest.html`,
    page.replace('<link rel="stylesheet"', `${first}$&`).replace('</head>', `${links.join('')}</head>`),
);
