/*
 * Builds the consent banner with vanilla-cookieconsent, which puts it into the page outside this
 * component's empty template. A build runs at the start and at each language signal, but goes
 * ahead only when the message is there and differs from the one shown. The old banner is then
 * taken down before the new one is run, and destroying the component takes it down as well.
 */
import { ChangeDetectionStrategy, Component, OnDestroy, ViewEncapsulation } from '@angular/core';
import { reset, run } from 'vanilla-cookieconsent';
import { AppConstants } from '../../../app-constants';
import { languageSupport } from '../../../modules/common/language-support';
import { CoverFoot } from '../foot-room';

/** A general page about cookies, in Spanish and English. */
const ABOUT = {
    es: 'https://es.wikipedia.org/wiki/Cookie_(inform%C3%A1tica)',
    en: 'https://en.wikipedia.org/wiki/HTTP_cookie',
};

/** Asks once about cookies, at the foot of the page and in the language of the moment. */
@Component({
    selector: 'ui-cookie-banner',
    template: '',
    styleUrl: './ui-cookie-banner.css',
    encapsulation: ViewEncapsulation.None,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCookieBanner extends languageSupport implements OnDestroy {
    /**
     * The message of the banner last built; comparing it tells a new language from a mere repeat
     * of the signal.
     */
    private _shown = '';
    private _uncover: () => void = () => undefined;

    constructor() {
        super();
        this.Follow(this._lang.OnSetLanguage, () => this._build());
        this._build();
    }

    ngOnDestroy(): void {
        this._reset();
    }

    private _build(): void {
        // Each text module that arrives says so, but only a new language is a reason to build again.
        const [message, dismiss, deny, link] = ['message', 'dismiss', 'deny', 'link'].map(name =>
            this._lang.tr(`@cookie_${name}`),
        );
        // Without its text the banner would show a bare key, so the build waits for a later
        // signal.
        if (!this._lang.strings.has('@cookie_message') || message === this._shown) return;
        this._shown = message;
        this._reset();
        const language = this._lang.GetLanguage() as keyof typeof ABOUT;
        const more = `<a href="${ABOUT[language]}" target="_blank" rel="noopener">${link}</a>`;
        const consentModal = {
            label: 'Cookie Policy',
            description: `${message} ${more}`,
            acceptAllBtn: dismiss,
            acceptNecessaryBtn: deny,
        };
        let notice: HTMLElement;
        void run({
            cookie: { domain: AppConstants.domain },
            categories: { necessary: { enabled: true, readOnly: true } },
            // The element is handed over here, before the banner is shown; onModalShow needs it to
            // make room at the foot of the page.
            onModalReady: ({ modal }) => (notice = modal),
            onModalShow: () => (this._uncover = CoverFoot(notice)),
            onModalHide: () => this._uncover(),
            guiOptions: { consentModal: { layout: 'bar inline', position: 'bottom' } },
            language: {
                default: language,
                translations: { [language]: { consentModal, preferencesModal: { sections: [] } } },
            },
        });
    }

    private _reset(): void {
        // Gives back the room at the foot first; before the first banner this does nothing. The
        // library's reset, called without an argument, keeps the visitor's stored choice.
        this._uncover();
        reset();
    }
}
