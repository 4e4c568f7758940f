import { findChromium } from '../../server/printing/chromium';
import { installPackage } from '../../tools/install-package';

/** The path of a Chromium. On Debian it is installed when this runs as root; elsewhere the person is told. */
export function chromiumPath(): string {
    const found = findChromium() ?? (installPackage('chromium') ? findChromium() : null);
    if (found) return found;
    throw new Error('Install Chromium, or name its path in the setting CHROMIUM: the browser tests need it.');
}
