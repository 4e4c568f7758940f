import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { findProgram } from '../find-program';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];
const LONGEST_MS = 20_000;
const LARGEST = 10 * 1024 * 1024;

/** The path of a browser that draws pages, or null when this machine has none. */
export function findChromium(): string | null {
    return process.env.CHROMIUM || findProgram(...NAMES);
}

/** The page as a PDF, drawn by a browser that reaches no network; null when this machine has no browser. */
export async function renderPdf(html: string): Promise<Buffer | null> {
    const browser = findChromium();
    if (!browser) return null;
    const folder = await mkdtemp(join(tmpdir(), 'zentabo-pdf-'));
    try {
        const [page, result] = [join(folder, 'page.html'), join(folder, 'page.pdf')];
        await writeFile(page, html, { mode: 0o600 });
        const settings = [
            '--headless',
            '--disable-gpu',
            '--no-first-run',
            '--disable-extensions',
            '--disable-background-networking',
            '--host-resolver-rules=MAP * ~NOTFOUND',
            '--proxy-server=127.0.0.1:9',
            '--proxy-bypass-list=<-loopback>',
            `--user-data-dir=${join(folder, 'profile')}`,
            '--no-pdf-header-footer',
            `--print-to-pdf=${result}`,
            // A browser refuses to seal itself off when it runs as root, as in a container.
            ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
        ];
        await run(browser, [...settings, pathToFileURL(page).href]);
        const pdf = await readFile(result);
        return pdf.length <= LARGEST ? pdf : null;
    } finally {
        await rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
    }
}

function run(program: string, parameters: readonly string[]): Promise<void> {
    return new Promise((resolve, reject) => {
        const limits = { timeout: LONGEST_MS, killSignal: 'SIGKILL' as const, maxBuffer: 1024 * 1024 };
        execFile(program, parameters, limits, error => (error ? reject(error) : resolve()));
    });
}
