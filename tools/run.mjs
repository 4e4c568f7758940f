// Runs one of the tools written in TypeScript: node tools/run.mjs tools/pictures.ts [ARGUMENTS]
import { build } from 'esbuild';
import { basename, dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

const [, , source] = process.argv;
const outfile = resolve('dist/tools', basename(source, '.ts') + '.js');
await build({
    entryPoints: [source],
    outdir: dirname(outfile),
    bundle: true,
    // What only a page needs stays apart, where nobody loads it.
    splitting: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    packages: 'external',
    logLevel: 'warning',
});
process.argv.splice(1, 2, outfile);
await import(pathToFileURL(outfile).href);
