/** What the map of a build with a Google key loads. */
const GOOGLE = 'https://*.googleapis.com https://*.gstatic.com https://*.google.com https://*.googleusercontent.com';

/**
 * What the application's pages may load and run. No other site may show them in a frame, where it could lead a person's
 * clicks. `origin` is where this server is reached, which may be another address than that of the page.
 */
export function contentPolicy(origin: string): string {
    const rules = {
        'default-src': `'self' ${origin}`,
        'script-src': `'self' blob: ${GOOGLE}`,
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
