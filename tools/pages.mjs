// Makes the built pages bring their code so that no lost file stops them: see `src/page-start.ts`. The page that a guest's
// phone gets is the application's own, but begins with `guest-start.ts`, and names all code that the menu needs: on a
// weak line it would cost seconds to find one file in the other.
import { build } from 'esbuild';
import { createHash } from 'node:crypto';
import { readFile, readdir, writeFile } from 'node:fs/promises';

const FOLDER = 'dist/app/';
/** What the page's own scripts are made for: they tell whoever has too old a browser for the rest. */
const OLDEST = ['safari11.1', 'chrome64', 'firefox67'];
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

/** All that loads with these classes, which the application imports late. */
function filesOf(...classes) {
    const imports = classes.map(
        name => new RegExp(`import\\(\\W\\./(chunk-[\\w-]+\\.js)\\W\\)\\.then\\(\\w+=>\\w+\\.${name}\\)`),
    );
    const firsts = imports.map(late => [...code.values()].map(text => text.match(late)).find(Boolean)[1]);
    return [...new Set(firsts.flatMap(first => [...withImports(first)]))];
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
const [, styles] = page.match(STYLES);

async function textOf(id) {
    const all = ['es', 'en'].map(async language => {
        const texts = JSON.parse(await readFile(`public/assets/lang/base/${language}.json`, 'utf8'));
        return [language, texts.find(text => text.id === id).tr];
    });
    return Object.fromEntries(await Promise.all(all));
}
const waiting = await textOf('@page_waiting');

/** A script that stands in the page itself: as a file of its own it would come a round trip later, or after the paint. */
async function scriptOf(file, known = {}) {
    const { outputFiles } = await build({
        entryPoints: [file],
        bundle: true,
        minify: true,
        write: false,
        target: OLDEST,
        // Their faults with it show in rare forms only.
        supported: { destructuring: true },
        define: { PAGE: JSON.stringify(known), globalThis: 'window' },
    });
    return `<script>${outputFiles[0].text.trim()}</script>`;
}

/** The application's page. It brings the files `next` beside those of the application itself, and `later` after them. */
async function pageWith(next, later, tooOld, before = '') {
    const own = withImports(main);
    const known = {
        styles,
        main,
        code: [...own],
        half: Math.max(...[...own].map(file => code.get(file).length)) / 2,
        next: next.filter(file => !own.has(file)),
        later: later.filter(file => !own.has(file) && !next.includes(file)),
        waiting,
        tooOld: await textOf(tooOld),
    };
    const start = await scriptOf('src/page-start.ts', known);
    return page.replace(MAIN, '').replace(STYLES, () => before + start);
}

const early = await scriptOf('src/guest-start.ts');
const [menu, order] = [filesOf('AccessPageModule'), filesOf('UiImage', 'UiOrder')];
await writeFile(`${FOLDER}guest.html`, await pageWith(menu, order, '@page_guest_too_old', early));

const changed = new Map(names.map(name => [name, bringFirst(name)]));
changed.set('index.html', await pageWith(filesOf('IndexPageModule'), [], '@page_too_old'));

// The offline worker stores only what it knows.
const worker = JSON.parse(await readFile(`${FOLDER}ngsw.json`, 'utf8'));
for (const [name, content] of changed) {
    await writeFile(FOLDER + name, content);
    worker.hashTable[`/${name}`] = createHash('sha1').update(content).digest('hex');
}
await writeFile(`${FOLDER}ngsw.json`, JSON.stringify(worker, null, 2));
