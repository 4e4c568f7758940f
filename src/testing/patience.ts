import { afterAll, vi } from 'vitest';

const waitFor = vi.waitFor;

/** Only what never comes shall fail a test: a busy machine takes longer than the runner's second. */
vi.waitFor = (check, options) => waitFor(check, { timeout: 60_000, ...(options as object) });

/** Screens load ahead what comes next. Whatever still arrives when its file has ended fails another one. */
afterAll(() => vi.dynamicImportSettled());
