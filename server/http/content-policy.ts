import { createHash } from 'node:crypto';

/** What the map of a build with a Google key loads. */
const GOOGLE = 'https://*.googleapis.com https://*.gstatic.com https://*.google.com https://*.googleusercontent.com';

const SCRIPT = /<script>([^]*?)<\/script>/g;

/**
 * What a page of the application may load and run, beside the scripts that stand in it. No other site may show it in a
 * frame, where it could lead a person's clicks. `origin` is where this server is reached, which may be another address
 * than that of the page.
 */
export function contentPolicy(origin: string, page: string): string {
    const own = [...page.matchAll(SCRIPT)].map(([, code]) => createHash('sha256').update(code).digest('base64'));
    const rules = {
        'default-src': `'self' ${origin}`,
        'script-src': [`'self' blob: ${GOOGLE}`, ...own.map(hash => `'sha256-${hash}'`)].join(' '),
        // Components bring their styles as elements.
        'style-src': `'self' 'unsafe-inline' https://fonts.googleapis.com`,
        'font-src': `'self' data: https://fonts.gstatic.com`,
        'img-src': `'self' data: blob: ${origin} ${GOOGLE}`,
        'connect-src': `'self' data: blob: ${origin} ${GOOGLE}`,
        'worker-src': `'self' blob:`,
        'frame-src': `'self' blob: https://*.google.com`,
        'object-src': `'none'`,
        'base-uri': `'self'`,
        'frame-ancestors': `'none'`,
    };
    return Object.entries(rules)
        .map(([name, value]) => `${name} ${value}`)
        .join('; ');
}
