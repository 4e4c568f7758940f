import { copyFileSync, existsSync, readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';

/** A file whose name changes with its content. */
export const NAMED_BY_CONTENT = /(-[A-Z0-9]{8}|\bchunk-[\w-]{8})\.\w+(\.br|\.gz)?$/;
const KEPT_MS = 7 * 24 * 60 * 60_000;

/**
 * Keeps copies of what this build of the application consists of. Pages that were opened before an update still ask for
 * parts that the new build no longer has, for some days.
 */
export function keepParts(application: string, folder: string): void {
    const now = new Date();
    for (const name of readdirSync(application).filter(name => NAMED_BY_CONTENT.test(name))) {
        const kept = join(folder, name);
        if (existsSync(kept)) utimesSync(kept, now, now);
        else {
            // Half a copy must never be taken for a whole one.
            const part = join(folder, 'unfinished');
            copyFileSync(join(application, name), part);
            renameSync(part, kept);
        }
    }
    for (const name of readdirSync(folder)) {
        const kept = join(folder, name);
        if (now.getTime() - statSync(kept).mtimeMs > KEPT_MS) rmSync(kept);
    }
}
