// Bundles the server into dist/server. Packages stay outside: npm has installed them.
import { build } from 'esbuild';

export const options = {
    entryPoints: ['server/main.ts'],
    outdir: 'dist/server',
    bundle: true,
    // What signs documents is loaded by the first one.
    splitting: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    packages: 'external',
    sourcemap: true,
    logLevel: 'warning',
};

if (process.argv[1] === import.meta.filename) await build(options);
