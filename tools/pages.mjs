// Makes the built pages bring their code so that no lost file stops them: see `src/page-start.ts`. The page that a guest's
// phone gets is the application's own, but begins with `guest-start.ts`, and names all code that the menu needs: on a
// weak line it would cost seconds to find one file in the other.
import { build } from 'esbuild';
import { createHash } from 'node:crypto';
import { readFile, readdir, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';

const FOLDER = 'dist/app/';
const MENU = /import\(\W\.\/(chunk-[\w-]+\.js)\W\)\.then\(\w+=>\w+\.AccessPageModule\)/;
const IMPORT = /(?:import|from)\s*["'`]\.\/([\w-]+\.js)["'`]/g;
const LATE_IMPORT = /\bimport\(\W\.\/([\w-]+\.js)\W\)/g;
const STYLES = /<link rel="stylesheet" href="([\w-]+\.css)">/;
const MAIN = /<script src="(main-\w+\.js)" type="module"><\/script>/;

const names = (await readdir(FOLDER)).filter(name => /^(main|chunk)-.*\.js$/.test(name));
const code = new Map(await Promise.all(names.map(async name => [name, await readFile(FOLDER + name, 'utf8')])));

/** A file, and all that loads with it. */
function withImports(first) {
    const files = new Set([first]);
    // The bundler leaves parts behind that nothing loads, and that name parts which are gone.
    for (const file of files) for (const [, next] of code.get(file)?.matchAll(IMPORT) ?? []) files.add(next);
    return files;
}

/** The page has brought all that a part needs before the browser is asked to import it. */
function bringFirst(name) {
    const here = withImports(name);
    return code.get(name).replace(LATE_IMPORT, (call, part) => {
        const needed = [...withImports(part)].filter(file => !here.has(file));
        // A page that was opened before an update has no such function.
        return `(globalThis.zboBring?.(${JSON.stringify(needed)})??Promise.resolve()).then(()=>${call})`;
    });
}

const page = await readFile(`${FOLDER}index.html`, 'utf8');
const [, main] = page.match(MAIN);
const [, menu] = code.get(main).match(MENU);
const [, styles] = page.match(STYLES);

const textOf = async language => {
    const texts = JSON.parse(await readFile(`public/assets/lang/base/${language}.json`, 'utf8'));
    return texts.find(({ id }) => id === '@page_waiting').tr;
};
const waiting = { es: await textOf('es'), en: await textOf('en') };

/** The application's page, which brings these files beside those of the application itself. */
async function pageWith(next) {
    const known = { styles, main: `./${main}`, code: [...withImports(main)], next, waiting };
    const { outputFiles } = await build({
        entryPoints: ['src/page-start.ts'],
        bundle: true,
        minify: true,
        write: false,
        target: 'es2022',
        define: { PAGE: JSON.stringify(known) },
        external: [known.main],
    });
    const start = `<script>${outputFiles[0].text.trim()}</script>`;
    return page.replace(MAIN, '').replace(STYLES, () => start);
}

const { metafile } = await build({
    entryPoints: ['src/guest-start.ts'],
    entryNames: '[name]-[hash]',
    outdir: FOLDER,
    bundle: true,
    minify: true,
    metafile: true,
    target: 'es2022',
});
const [early] = Object.keys(metafile.outputs).map(path => basename(path));
const guest = await pageWith([...withImports(menu)]);
await writeFile(
    `${FOLDER}guest.html`,
    guest.replace('<script>', () => `<script src="${early}" async fetchpriority="high"></script><script>`),
);

const changed = new Map(names.map(name => [name, bringFirst(name)]));
changed.set('index.html', await pageWith([]));

// The offline worker stores only what it knows.
const worker = JSON.parse(await readFile(`${FOLDER}ngsw.json`, 'utf8'));
for (const [name, content] of changed) {
    await writeFile(FOLDER + name, content);
    worker.hashTable[`/${name}`] = createHash('sha1').update(content).digest('hex');
}
await writeFile(`${FOLDER}ngsw.json`, JSON.stringify(worker, null, 2));
