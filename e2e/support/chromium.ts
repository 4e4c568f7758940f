import { findProgram, installPackage } from '../../tools/programs';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

/** The path of a Chromium. On Debian it is installed when this runs as root; elsewhere the person is told. */
export function chromiumPath(): string {
    const found =
        process.env.CHROMIUM ?? findProgram(...NAMES) ?? (installPackage('chromium') && findProgram(...NAMES));
    if (found) return found;
    throw new Error('Install Chromium, or name its path in the setting CHROMIUM: the browser tests need it.');
}
