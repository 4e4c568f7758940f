import type { BrowserContextOptions } from 'playwright-core';

/** The layout follows what the browser says of itself, so each device speaks as one of its kind. */
const AGENT = 'Mozilla/5.0 (Linux; Android 15) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Safari/537.36';
export const PHONE: BrowserContextOptions = {
    viewport: { width: 390, height: 844 },
    userAgent: AGENT.replace(' Safari', ' Mobile Safari'),
    isMobile: true,
    hasTouch: true,
};
export const TABLET: BrowserContextOptions = {
    viewport: { width: 1180, height: 820 },
    userAgent: AGENT,
    hasTouch: true,
};
export const DESKTOP: BrowserContextOptions = { viewport: { width: 1440, height: 900 } };
