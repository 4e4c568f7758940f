/*
 * Tests which keys UiKioskBoard offers and in which order, with `fetch` replaced so that a request
 * for a layout stays open until the test answers it. Each test starts with no requests and with
 * Spanish. `board()` creates the keyboard, which asks for its letters at once, and returns helpers
 * to answer and to read the rows. A test changes the language by setting `language` and then
 * firing OnSetLanguage.
 */
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { languageService } from '../../../modules/common/language-service';
import { UiKioskBoard } from './ui-kiosk-board';

/** The requests for layouts, to be answered in any order. */
const asked: { file: string; answer: (rows: object[] | null) => void }[] = [];
let language = 'es';

beforeEach(() => {
    asked.length = 0;
    language = 'es';
    const others = globalThis.fetch;
    vi.stubGlobal('fetch', (address: URL | string) => {
        const file = /kioskboard-keys-(\w+)/.exec(String(address))?.[1];
        // Other requests go to the function that was there before; only layouts are held back.
        if (!file) return others(address);
        return new Promise(resolve => {
            asked.push({
                file,
                answer: rows => resolve({ ok: !!rows, status: 500, text: async () => JSON.stringify(rows) }),
            });
        });
    });
    vi.spyOn(TestBed.inject(languageService), 'GetLanguage').mockImplementation(() => language);
});
afterEach(() => vi.unstubAllGlobals());

async function board() {
    const fixture = TestBed.createComponent(UiKioskBoard);
    fixture.componentInstance.show('all');
    // `keylayout` is without the row of digits that `rows` puts above the letters.
    const rows = () => fixture.componentInstance.keylayout.map(row => fixture.componentInstance.rowkeys(row).join(''));
    const answer = async (file: string, rows: object[] | null) => {
        // The request may not be out yet when the test wants to answer it.
        await vi.waitFor(() => expect(asked.map(request => request.file)).toContain(file));
        asked.filter(request => request.file === file).forEach(request => request.answer(rows));
        await fixture.whenStable();
    };
    await fixture.whenStable();
    return { fixture, board: fixture.componentInstance, rows, answer };
}

describe('the letters', () => {
    it('follow the language in use, whichever answer comes last', async () => {
        const { rows, answer } = await board();
        language = 'en';
        TestBed.inject(languageService).OnSetLanguage.next();
        // As a number 10 comes after 2, as text before it: P has to end up last.
        await answer('english', [{ 0: 'Q', 1: 'W', 10: 'P', 2: 'E' }, { 0: 'A' }]);
        // This answer belongs to the language that was left, so its letters must not replace the
        // English ones.
        await answer('spanish', [{ 0: 'Ñ' }]);
        expect(rows()).toEqual(['qwep', 'aBR']);
    });

    it('stay when a layout cannot be read, and change with caps lock and signs', async () => {
        const { board: keyboard, rows, answer } = await board();
        await answer('spanish', [{ 0: 'Ñ', 1: '1' }]);
        // Forgets the answered request, so that the wait below can only find the new one.
        asked.length = 0;
        TestBed.inject(languageService).OnSetLanguage.next();
        await answer('spanish', null);
        keyboard.capsLock();
        expect(rows()).toEqual(['Ñ1BR']);
        keyboard.specChar();
        // Caps lock is still on and holds for the signs too: ç becomes Ç.
        expect([rows()[2], keyboard.switch]).toEqual(['@-_€~<>,;Ç', 'abc']);
    });
});

it('only a number has a separator: the digits of an amount are its cents', async () => {
    const { board: keyboard, rows } = await board();
    keyboard.show('num');
    expect(rows()[3]).toBe('0,RTBK');
    keyboard.show('price');
    expect(rows()[3]).toBe('0RTBK');
    keyboard.show('signed');
    expect(rows()[3]).toBe('0-RTBK');
});
