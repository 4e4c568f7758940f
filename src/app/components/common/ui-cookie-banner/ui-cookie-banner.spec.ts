/*
 * Checks in the real document that the banner appears once its texts are there, changes with the
 * language and goes with its component.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { languageService } from '../../../modules/common/language-service';
import { UiCookieBanner } from './ui-cookie-banner';

/**
 * Lists the text of each banner in the page, so comparing the whole list also proves that there is
 * no second one.
 */
const banners = () => [...document.querySelectorAll('#cc-main .cm__desc')].map(text => text.textContent);

it('waits for its texts and stands once, in the language of the moment', async () => {
    const language = TestBed.inject(languageService);
    const banner = TestBed.createComponent(UiCookieBanner);
    expect(banners()).toEqual([]);
    await vi.waitFor(() => expect(banners()).toEqual([expect.stringContaining('Este sitio web utiliza cookies')]));

    language.strings.set('@cookie_message', { tr: 'This website uses cookies', args: [] });
    language.RefreshCache();
    language.OnSetLanguage.next();
    // The second signal brings the same message and must not add a banner.
    language.OnSetLanguage.next();
    await vi.waitFor(() => expect(banners()).toEqual(['This website uses cookies Saber más']));

    banner.destroy();
    expect(banners()).toEqual([]);
});
