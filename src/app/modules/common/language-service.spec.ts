/*
 * Drives the language service with tables that arrive only when a test says so, which lets loads
 * overlap in a chosen order. `open` builds a service for a faked browser and address, a stub in
 * place of `fetch` queues each request in `asked`, and `arrive` answers the queue until it stays
 * empty. The last test adds a screen built on `languageSupport`, to follow a change of language as
 * far as the redraw.
 */
import { ChangeDetectorRef, Injector, runInInjectionContext } from '@angular/core';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { languageService } from './language-service';
import { languageSupport } from './language-support';

const TABLES: Record<string, unknown[]> = {
    'base/es': [
        { id: '@ok', tr: 'OK' },
        { id: '@hello', tr: 'Hola' },
        { id: '@fulldate', tr: '{{wd}}, {{dd}} de {{mm}}', args: ['wd', 'dd', 'mm'] },
        { id: '@only_es', tr: 'sólo aquí' },
    ],
    'base/en': [
        { id: '@ok', tr: 'OK' },
        { id: '@hello', tr: 'Hello' },
        { id: '@fulldate', tr: '{{wd}}, {{mm}} {{dd}}', args: ['wd', 'dd', 'mm'] },
    ],
    'main/es': [{ id: '@table', tr: 'Mesa' }],
    'main/en': [{ id: '@table', tr: 'Table' }],
};

/** The table files that were asked for and have not arrived. */
let asked: { name: string; arrive: (page?: string) => void }[];

beforeEach(() => {
    asked = [];
    vi.stubGlobal('fetch', (url: URL) => {
        const name = /lang\/(.*)\.json/.exec(String(url))![1];
        return new Promise(resolve => {
            const answer = { ok: name in TABLES, status: 404 };
            const table = JSON.stringify(TABLES[name]);
            asked.push({ name, arrive: (page = table) => resolve({ ...answer, text: async () => page }) });
        });
    });
});
afterEach(() => vi.unstubAllGlobals());

function open(browser = 'es-ES', search = ''): languageService {
    vi.stubGlobal('navigator', { language: browser });
    vi.stubGlobal('location', { search });
    return new languageService();
}

/** Lets every table arrive, also those that are asked for in consequence. */
async function arrive(): Promise<void> {
    // `splice(0)` empties the list before the answers, so requests they lead to are left for the
    // next round; the timeout lets the waiting promises run first.
    while (asked.length) {
        for (const table of asked.splice(0)) table.arrive();
        await new Promise(resolve => setTimeout(resolve));
    }
}

it.each([
    ['es-ES', '', 'es'],
    ['en-GB', '', 'en'],
    ['de-DE', '', 'es'],
    ['en-GB', '?lang=es', 'es'],
    ['es-ES', '?lang=FR', 'en'],
])('speaks to a browser in %s at "%s" in %s', async (browser, search, language) => {
    const lang = open(browser, search);
    expect(lang.GetLanguage()).toBe(language);
    expect(asked.map(({ name }) => name)).toEqual([`base/${language}`]);
});

it('fills texts literally, and shows what is missing', async () => {
    const lang = open();
    expect(lang.tr('@hello')).toBe('...');
    await arrive();
    expect(lang.tr('@hello')).toBe('Hola');
    expect(lang.tr('@fulldate', ['$&', 3, '$1'])).toBe('$&, 3 de $1');
    expect(lang.tr('@fulldate', [1, 2])).toBe('@fulldate [ 1, 2 ]');
    expect(lang.tr('@fulldate')).toBe('@fulldate [  ]');
    // A plain object would find its inherited `constructor` here; the `Map` does not.
    expect(lang.tr('@constructor')).toBe('@constructor [  ]');
});

it('ends in the language that was asked for last, whatever was still loading', async () => {
    const lang = open();
    void lang.LoadModule('main');
    // Two loads are under way, so both wishes wait and the later one replaces the earlier. It
    // equals the current language, so no English table is asked for.
    lang.SetLanguage('en');
    lang.SetLanguage('es');
    await arrive();
    expect([lang.GetLanguage(), lang.tr('@table')]).toEqual(['es', 'Mesa']);
    lang.SetLanguage('es');
    // Nothing is loading now, so this change starts at once; the two calls after it only overwrite
    // the wish, which ends as the "en" already being loaded.
    lang.SetLanguage('EN-gb');
    lang.SetLanguage('es');
    lang.SetLanguage('en');
    await arrive();
    expect([lang.GetLanguage(true), lang.tr('@table'), lang.tr('@hello')]).toEqual(['EN', 'Table', 'Hello']);
    // Reloading overwrites texts by key and removes none, so a text without an English counterpart
    // stays Spanish.
    expect(lang.tr('@only_es')).toBe('sólo aquí');
});

it('goes on when a table can not be read', async () => {
    const lang = open();
    const announced = vi.fn();
    lang.OnSetLanguage.subscribe(announced);
    let isLoaded = false;
    void lang.LoadModule('nowhere').then(() => (isLoaded = true));
    await expect.poll(async () => (await arrive(), isLoaded)).toBe(true);
    expect(announced).toHaveBeenCalled();
    expect(lang.tr('@nowhere')).toBe('@nowhere [  ]');
    expect(await lang.LoadModule('base')).toBe(false);
});

it('reads a table again that somebody else has answered for', async () => {
    const lang = open();
    // This first answer is no JSON; the polling below serves the real table once it is asked for
    // again.
    asked.splice(0)[0].arrive('<html>Welcome to our Wi-Fi');
    await expect.poll(async () => (await arrive(), lang.tr('@hello'))).toBe('Hola');
});

it('redraws a screen in the new language until the screen ends', async () => {
    class Screen extends languageSupport {}
    const lang = open();
    const markForCheck = vi.fn();
    const injector = Injector.create({
        providers: [
            { provide: languageService, useValue: lang },
            { provide: ChangeDetectorRef, useValue: { markForCheck } },
        ],
    });
    const screen = runInInjectionContext(injector, () => new Screen());
    expect([screen.tr('@hello'), screen.tr('@fulldate', ['a', 'b', 'c'])]).toEqual(['...', '...']);
    await arrive();
    expect([screen.tr('@hello'), screen.tr('@fulldate', ['a', 'b', 'c'])]).toEqual(['Hola', 'a, b de c']);
    lang.SetLanguage('en');
    await arrive();
    expect([screen.language, screen.tr('@hello')]).toEqual(['en', 'Hello']);
    expect(screen.tr('@fulldate', ['a', 'b', 'c'])).toBe('a, c b');
    expect(screen.tr('@fulldate', ['a'])).toBe('@fulldate [ a ]');

    markForCheck.mockClear();
    // Ends the screen but not the service: `lang` still changes its language, only the screen no
    // longer hears of it.
    injector.destroy();
    lang.SetLanguage('es');
    await arrive();
    expect(markForCheck).not.toHaveBeenCalled();
});
