import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

// Everything that runs without a browser. The screens' own tests run through `ng test`, which compiles templates.
export default defineConfig({
    resolve: { alias: { '@wire': fileURLToPath(new URL('wire', import.meta.url)) } },
    test: {
        silent: 'passed-only',
        include: ['{wire,server,demo,tools}/**/*.spec.ts', 'src/app/modules/**/*.spec.ts'],
        globalSetup: ['tools/vitest-programs.ts'],
        setupFiles: ['tools/vitest-setup.ts', 'src/testing/patience.ts'],
        // Only what hangs shall fail: a busy machine takes its time.
        testTimeout: 120_000,
        hookTimeout: 120_000,
    },
});
