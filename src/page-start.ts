// The first code of every page, which the build writes into the page itself: it brings the application, and each part
// that loads later. A browser remembers for as long as the page lives that a module could not be fetched, so every file
// is fetched, as often as it takes, before anything imports it. Older browsers than the rest of the code was built for
// read this one as well, and say that they are too old.
import { startLanguage } from './app/modules/common/start-language';
import { timeLimit } from './app/modules/common/time-limit';

type Texts = Readonly<Record<string, string>>;

/** What the build knows of the page: its files, and what it says where they don't come or can't be read. */
declare const PAGE: {
    readonly styles: string;
    readonly main: string;
    /** All that the application needs to start. */
    readonly code: readonly string[];
    /** Half the size of the largest of these. */
    readonly half: number;
    /** What its first screen needs then. */
    readonly next: readonly string[];
    /** What people open first from there. */
    readonly later: readonly string[];
    readonly waiting: Texts;
    readonly tooOld: Texts;
};

declare global {
    /** Resolves once these files of the application are on the device. */
    var zboBring: (names: readonly string[]) => Promise<void>;
}

/** The page's other addresses show other screens. */
const FIRST_SCREEN = /^\/(index|qr-access)?$/;
const FIRST_MS = 200;
const LONGEST_MS = 5_000;
/** A line on which nothing at all arrives for so long is dead: the phone has slept, or changed its cell. */
const SILENCE_MS = 10_000;
const PATIENT_TRIES = 3;
const GONE = 404;

const files = new Map<string, Promise<void>>();
let heard = 0;
/**
 * On a slow line all files share what it carries. The application's own code goes ahead of the first screen's, so that
 * the phone reads it while the rest arrives; the line must not fall idle in between.
 */
let startNext: () => void;
const half = new Promise<void>(resolve => (startNext = resolve));

/** Whether this browser keeps no file, as Safari in private tabs: even the page, which has just come, comes again. */
async function isForgetful(): Promise<boolean> {
    if (!navigator.vendor.startsWith('Apple')) return false;
    await new Promise(resolve => addEventListener('DOMContentLoaded', resolve));
    const answer = await fetch(location.href, { cache: 'force-cache', signal: timeLimit(SILENCE_MS) });
    await answer.text();
    const [again] = performance.getEntriesByName(location.href, 'resource') as PerformanceResourceTiming[];
    return again?.transferSize > 0;
}
const forgets = isForgetful().catch(() => false);

/** Ends what waits once nothing at all arrives any more. */
function onSilence(end: () => void) {
    const begun = Date.now();
    return setInterval(() => {
        if (Date.now() - Math.max(begun, heard) > SILENCE_MS) end();
    }, 1_000);
}

/** Brings a file as its import does, which then takes it from the memory of the page. A failure would stay there as well. */
function announce(file: string): Promise<number> {
    const kind = file.endsWith('.css') ? { as: 'style' } : { as: 'script', crossOrigin: '' };
    const link = Object.assign(document.createElement('link'), { rel: 'preload', href: file }, kind);
    return new Promise(resolve => {
        const end = (status: number) => {
            clearInterval(watch);
            resolve(status);
        };
        const watch = onSilence(() => end(0));
        link.onload = () => {
            heard = Date.now();
            end(200);
        };
        link.onerror = () => end(0);
        document.head.append(link);
    });
}

/** The status of the whole answer, or 0 when none came. A page in place of the file is no answer. */
async function read(file: string, cache: RequestCache): Promise<number> {
    const line = new AbortController();
    const watch = onSilence(() => line.abort());
    try {
        const answer = await fetch(file, { cache, signal: line.signal });
        const isFile = /javascript|css/.test(answer.headers.get('content-type') ?? '');
        if (!answer.ok || !isFile) return answer.ok ? 0 : answer.status;
        const body = answer.body!.getReader();
        let size = 0;
        for (let part = await body.read(); !part.done; part = await body.read()) {
            heard = Date.now();
            size += part.value.length;
            if (size > PAGE.half) startNext();
        }
        return answer.status;
    } catch {
        return 0;
    } finally {
        clearInterval(watch);
    }
}

async function bring(file: string): Promise<void> {
    for (let tries = 1; ; tries++) {
        // What came in place of the file may have been kept in its place.
        const isFirst = tries === 1;
        const status =
            isFirst && (await forgets) ? await announce(file) : await read(file, isFirst ? 'default' : 'reload');
        if (status >= 200 && status < 300) return;
        if (status === GONE) dispatchEvent(new Event('zbo-outdated'));
        if (tries === PATIENT_TRIES) say(PAGE.waiting);
        await new Promise(resolve => {
            setTimeout(resolve, Math.min(FIRST_MS * 2 ** (tries - 1), LONGEST_MS));
            addEventListener('online', resolve, { once: true });
        });
    }
}

/** Stands below the sign with which the page begins, and is gone with it. */
function say(texts: Texts | null): void {
    const line = document.querySelector('.start-text');
    if (line) line.textContent = texts ? texts[startLanguage()] : '';
}

/** Has the browser read the code while more of it still arrives. */
async function prepare(name: string): Promise<void> {
    await zboBring([name]);
    document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href: name }));
}

globalThis.zboBring = async names => {
    await Promise.all(
        names.map(name => {
            if (!files.has(name)) files.set(name, bring(name));
            return files.get(name);
        }),
    );
};

/** A phone without room for files fetches them again here, and may lose them this time. */
async function addStyles(): Promise<void> {
    await zboBring([PAGE.styles]);
    for (let tries = 1; tries <= PATIENT_TRIES; tries++) {
        const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: PAGE.styles });
        const isThere = await new Promise(resolve => {
            link.onload = () => resolve(true);
            link.onerror = () => resolve(false);
            document.head.append(link);
        });
        if (isThere) return;
        link.remove();
        await new Promise(resolve => setTimeout(resolve, FIRST_MS * tries));
    }
}

async function start(): Promise<void> {
    const code = Promise.all([addStyles(), ...PAGE.code.map(prepare)]);
    const next = half.then(() => Promise.all(FIRST_SCREEN.test(location.pathname) ? PAGE.next.map(prepare) : []));
    await code;
    startNext();
    say(null);
    // Safari looks for a relative name beside the page's own address, not its base: `on-payment/success` found nothing.
    await import(new URL(PAGE.main, document.baseURI).href);
    // Sooner it would hold the first screen up.
    void next.then(() => PAGE.later.map(prepare));
}

/** The newest of what the build's range of browsers has in common. */
const isRecent = 'findLast' in Array.prototype;

// Until the first screen stands, nothing is lost by a new page. Afterwards the application asks.
addEventListener('zbo-outdated', () =>
    setTimeout(() => {
        if (navigator.onLine && !document.querySelector('router-outlet + *')) location.reload();
    }, LONGEST_MS),
);
if (!isRecent) addEventListener('DOMContentLoaded', () => say(PAGE.tooOld));
else
    start().catch((error: unknown) => {
        // What was there a moment ago can't be imported: the browser remembers it as missing.
        if (/import/i.test(String(error))) dispatchEvent(new Event('zbo-outdated'));
        else say(PAGE.tooOld);
        throw error;
    });
