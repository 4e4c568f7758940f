#!/usr/bin/env node
// The database's package calls the tool of this name to fetch a finished build from a foreign address. This one stands
// in its place and compiles it, so that an installation takes nothing from anywhere but npm and Debian.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

const COMPILER = ['g++', 'make', 'python3'];

const present = command => spawnSync(command, ['--version'], { stdio: 'ignore' }).status === 0;

function ensureCompiler() {
    if (process.platform === 'win32' || COMPILER.every(present)) return;
    if (process.getuid() === 0 && existsSync('/usr/bin/apt-get')) {
        console.log(`Installing ${COMPILER.join(', ')}..`);
        const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
        execFileSync('apt-get', ['update', '-q'], { env, stdio: 'ignore' });
        execFileSync('apt-get', ['install', '-y', '-q', ...COMPILER], { env, stdio: 'ignore' });
    }
    if (COMPILER.every(present)) return;
    console.error(
        'Install a C++ compiler, make and Python 3, then run this again: the database is compiled with them.',
    );
    process.exit(1);
}

/** A folder whose `include/node` belongs to the Node that runs this. */
function fits(folder) {
    const file = join(folder, 'include/node/node_version.h');
    if (!existsSync(file)) return false;
    const text = readFileSync(file, 'utf8');
    const part = name => text.match(new RegExp(`#define NODE_${name}_VERSION (\\d+)`))?.[1];
    return process.versions.node === ['MAJOR', 'MINOR', 'PATCH'].map(part).join('.');
}

/** Node's headers, from beside Node itself or else from its package on npm. */
function headers(scratch) {
    const beside = dirname(dirname(process.execPath));
    if (fits(beside)) return beside;
    const name = `node-${process.platform === 'win32' ? 'win' : process.platform}-${process.arch}`;
    console.log(`Fetching the headers of Node ${process.versions.node} from npm..`);
    const args = ['install', '--prefix', scratch, '--ignore-scripts', '--no-save', `${name}@${process.versions.node}`];
    execFileSync(process.execPath, [process.env.npm_execpath, ...args], { cwd: scratch, stdio: 'ignore' });
    return join(scratch, 'node_modules', name);
}

ensureCompiler();
const scratch = mkdtempSync(join(tmpdir(), 'zentabo-headers-'));
try {
    const args = ['rebuild', '--release', `--nodedir="${headers(scratch)}"`];
    const { status } = spawnSync('node-gyp', args, { stdio: 'inherit', shell: true });
    process.exitCode = status ?? 1;
} finally {
    rmSync(scratch, { recursive: true, force: true });
}
