import { execFile, type ChildProcess } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { findProgram } from '../upkeep/find-program';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];
const LONGEST_MS = 20_000;
const LARGEST = 10 * 1024 * 1024;
/** In kilobytes. A long receipt takes a third of it. */
const MOST_MEMORY = 800 * 1024;

/** A browser for pages that anybody may have written: it reaches nothing but the page itself. */
export const SEALED_OFF = [
    '--headless',
    '--disable-gpu',
    '--no-first-run',
    '--disable-extensions',
    '--disable-background-networking',
    '--host-resolver-rules=MAP * ~NOTFOUND',
    '--proxy-server=127.0.0.1:9',
    '--proxy-bypass-list=<-loopback>',
    // A browser refuses to seal itself off when it runs as root, as in a container.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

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
            ...SEALED_OFF,
            `--user-data-dir=${join(folder, 'profile')}`,
            '--no-pdf-header-footer',
            `--print-to-pdf=${result}`,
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
        const child = execFile(program, parameters, { maxBuffer: 1024 * 1024 }, (error, _output, faults) => {
            letGo();
            if (error) reject(new Error(`the browser ended with ${error.signal ?? error.code}: ${faults.slice(-500)}`));
            else resolve();
        });
        const letGo = guard(child, LONGEST_MS);
    });
}

/**
 * Ends a browser that takes too much memory or time: whatever somebody has written into its page, the others need the
 * machine as well. The result ends the watch.
 */
export function guard({ pid }: ChildProcess, longest = Infinity): () => void {
    const end = Date.now() + longest;
    const watch = setInterval(() => {
        const family = pid ? withChildren(pid) : [];
        if (Date.now() < end && memoryOf(family) < MOST_MEMORY) return;
        for (const each of family) stop(each);
    }, 100);
    return () => clearInterval(watch);
}

function stop(pid: number): void {
    try {
        process.kill(pid, 'SIGKILL');
    } catch (error) {
        // It has just ended by itself. Nobody could catch another error here, which would end the server.
        if ((error as NodeJS.ErrnoException).code !== 'ESRCH')
            console.error('[PRINT] a browser could not be ended', error);
    }
}

/** What Linux tells of a process; other systems have no such files. */
function told(pid: number, file: string): string {
    try {
        return readFileSync(`/proc/${pid}/${file}`, 'utf8');
    } catch {
        return '';
    }
}

function withChildren(pid: number): number[] {
    const children = told(pid, `task/${pid}/children`).split(' ').filter(Boolean);
    return [pid, ...children.flatMap(child => withChildren(Number(child)))];
}

/** In kilobytes, without what programs share by reading the same files. */
function memoryOf(processes: readonly number[]): number {
    const sizes = processes.flatMap(pid => [...told(pid, 'status').matchAll(/^Rss(?:Anon|Shmem):\s+(\d+)/gm)]);
    return sizes.reduce((sum, [, size]) => sum + Number(size), 0);
}
