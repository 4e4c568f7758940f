export const LANGUAGES = [
    { lang: 'ES', flag: 'ES' },
    { lang: 'EN', flag: 'GB' },
] as const;

/** The language of the first screen: what the address asks for, or else what the browser speaks. */
export function startLanguage(): string {
    const asked = new URLSearchParams(globalThis.location?.search ?? '').get('lang');
    if (asked) return knownLanguage(asked);
    const browser = (globalThis.navigator?.language ?? '').slice(0, 2).toUpperCase();
    return LANGUAGES.some(({ lang }) => lang === browser) ? knownLanguage(browser) : 'es';
}

export function knownLanguage(code: string): string {
    return code.slice(0, 2).toLowerCase() === 'es' ? 'es' : 'en';
}
