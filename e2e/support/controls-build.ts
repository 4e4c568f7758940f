import { execFileSync } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

const ROOT = join(import.meta.dirname, '../..');

function changedAt(path: string): number {
    return statSync(join(ROOT, path), { throwIfNoEntry: false })?.mtimeMs ?? 0;
}

/** The page with all controls exists in development builds only, so that its journeys need a build of their own. */
export function buildControls(): void {
    const sources = ['src', 'public'].flatMap(folder =>
        readdirSync(join(ROOT, folder), { recursive: true }).map(file => join(folder, String(file))),
    );
    const built = changedAt('dist/controls/index.html');
    if (built && !sources.some(file => changedAt(file) > built)) return;
    const options = ['ng', 'build', '--configuration', 'development,controls'];
    execFileSync('npx', options, { cwd: ROOT, stdio: ['ignore', 'ignore', 'inherit'] });
}
