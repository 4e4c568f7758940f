// Finds files that import each other in a circle when the application runs: one of them would see the other half made.
import { existsSync, readFileSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';

const IMPORT = /^(?:import|export) (?!type )[^;]*?from '(\.{1,2}\/[^']+|@wire\/[^']+)';/gm;

const files = ['src/app', 'server', 'wire', 'demo'].flatMap(folder =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
        .filter(path => /(?<!\.spec|\.d)\.ts$/.test(path))
        .map(path => join(folder, path)),
);

function importsOf(file: string): string[] {
    const code = readFileSync(file, 'utf8');
    // An import in which each name is marked as type, such as import { type A, type B }, loads
    // nothing at run time and makes no circle.
    return [...code.matchAll(IMPORT)]
        .filter(([statement]) => !/^import \{(\s*type \w+,?)+\s*\}/.test(statement))
        .map(([, path]) => (path.startsWith('@wire/') ? path.replace('@wire', 'wire') : join(dirname(file), path)))
        .map(path => [`${path}.ts`, join(path, 'index.ts')].find(existsSync))
        .filter(path => path !== undefined);
}

const imports = new Map(files.map(file => [file, importsOf(file)]));
const done = new Set<string>();
const circles: string[] = [];

/**
 * Goes depth first, with way as the chain of files that led here. Coming to b by a > b > c reports
 * b > c > b, without the a that only leads in.
 */
function walk(file: string, way: readonly string[]): void {
    const begin = way.indexOf(file);
    if (begin >= 0) circles.push([...way.slice(begin), file].join(' > '));
    if (begin >= 0 || done.has(file)) return;
    for (const next of imports.get(file) ?? []) walk(next, [...way, file]);
    // Marked only after its imports are walked, so that each file is expanded once.
    done.add(file);
}

for (const file of files) walk(file, []);
circles.forEach(circle => console.error(circle));
console.log(circles.length ? `${circles.length} circles of imports` : 'No circles of imports');
process.exitCode = circles.length ? 1 : 0;
