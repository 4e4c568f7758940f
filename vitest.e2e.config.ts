import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

// Journeys in a real browser, against the built application and the real server.
export default defineConfig({
    resolve: { alias: { '@wire': fileURLToPath(new URL('wire', import.meta.url)) } },
    test: {
        silent: 'passed-only',
        include: ['e2e/**/*.spec.ts'],
        setupFiles: ['tools/vitest-setup.ts'],
        testTimeout: 180_000,
        hookTimeout: 300_000,
        maxWorkers: 4,
        // What is drawn follows a key a moment later, on a busy machine some moments.
        expect: { poll: { timeout: 30_000 } },
    },
});
