import { defineConfig } from 'vitest/config';

// What `ng test` does not set by itself.
export default defineConfig({ test: { silent: 'passed-only', testTimeout: 120_000, hookTimeout: 120_000 } });
