import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

function find(): string | null {
    if (process.env.CHROMIUM) return process.env.CHROMIUM;
    const folders = (process.env.PATH ?? '').split(delimiter);
    const paths = folders.flatMap(folder => NAMES.map(name => join(folder, name)));
    return paths.find(path => existsSync(path)) ?? null;
}

/** The path of a Chromium. On Debian it is installed when this runs as root; elsewhere the person is told. */
export function chromiumPath(): string {
    const found = find();
    if (found) return found;
    if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
        console.log('Installing Chromium for the browser tests..');
        const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
        execFileSync('apt-get', ['update', '-q'], { env, stdio: 'ignore' });
        execFileSync('apt-get', ['install', '-y', '-q', 'chromium'], { env, stdio: 'ignore' });
        const installed = find();
        if (installed) return installed;
    }
    throw new Error('Install Chromium, or name its path in the setting CHROMIUM: the browser tests need it.');
}
