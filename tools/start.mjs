// Builds the application where something has changed since the last build, and serves it.
// An old Node must be able to read this file, so that it can be told.
import { spawnSync } from 'child_process';
import { createHash } from 'crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'fs';
import { join } from 'path';

/**
 * Compares a hash of the sources with the stamp that the last build left in `dist`, and then loads
 * the server into this same process; paths are relative, so it must be started in the project's
 * root.
 */
const { engines } = JSON.parse(readFileSync('package.json', 'utf8'));
const [wanted, given] = [engines.node, process.versions.node].map(text =>
    text.replace('>=', '').split('.').map(Number),
);
// If 22.12 is wanted, 22.9 stops here and 23.0 goes on.
if (given[0] < wanted[0] || (given[0] === wanted[0] && given[1] < wanted[1])) {
    console.error(`Zentabo needs Node ${wanted.join('.')} or later. This is Node ${process.versions.node}.`);
    process.exit(1);
}

const SOURCES = ['src', 'wire', 'server', 'demo', 'public', 'tools'];
const STAMP = join('dist', 'built-from');

function filesIn(path) {
    if (!statSync(path).isDirectory()) return [path];
    return readdirSync(path).flatMap(name => (name === 'node_modules' ? [] : filesIn(join(path, name))));
}

/**
 * Takes path, size and modification time rather than contents; another version of Node alone also
 * brings a new build.
 */
function sources() {
    const hash = createHash('sha256').update(process.versions.node);
    const files = readdirSync('.').filter(name => /\.json$/.test(name));
    for (const path of [...files, ...SOURCES.flatMap(filesIn)]) {
        const { size, mtimeMs } = statSync(path);
        hash.update(`${path} ${size} ${mtimeMs}\n`);
    }
    return hash.digest('hex');
}

function run(script) {
    const { status } = spawnSync('npm', ['run', script], { stdio: 'inherit', shell: true });
    // The status is null when a signal ended the script.
    if (status !== 0) process.exit(status === null ? 1 : status);
}

const current = sources();
if (!existsSync(STAMP) || readFileSync(STAMP, 'utf8') !== current) {
    // A failed build ends the process here, so no stamp is written for it.
    run('build');
    writeFileSync(STAMP, current);
}
process.setSourceMapsEnabled(true);
void import('../dist/server/main.js');
