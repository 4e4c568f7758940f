import { Directive, inject, signal } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { ActivatedRoute } from '@angular/router';
import { languageSupport } from '../../modules/common/language-support';

/** What both pages share to which PayPal sends a guest back. They open no session: the way back to the table does. */
@Directive()
export abstract class PaymentReturn extends languageSupport {
    /** Whether the server says how the payment ended; null until the texts are there. */
    protected readonly isKnown = signal<boolean | null>(null);
    protected readonly _query = inject(ActivatedRoute).snapshot.queryParamMap;

    constructor() {
        super();
        inject(Title).setTitle('Zentabo');
        void this._open();
    }

    /** The address of the guest's table, or null when nothing in the own address leads there. */
    get Back(): string | null {
        const table = ['token', 'validQR', 'table'].flatMap(name => {
            const value = this._query.get(name);
            return value ? [[name, value]] : [];
        });
        const names = table.map(([name]) => name);
        const leadsBack = names.includes('token') || names.length === 2;
        if (this._query.get('action') !== 'TICKET' || !leadsBack) return null;
        const query = new URLSearchParams([['lang', this._lang.GetLanguage(true)], ...table]);
        return new URL(`qr-access?${query}`, document.baseURI).href;
    }

    /** A whole new start, which resumes the guest's session. */
    GoBack(): void {
        if (this.Back) location.assign(this.Back);
    }

    protected async _open(): Promise<void> {
        const wanted = (this._query.get('lang') ?? navigator.language ?? '').slice(0, 2).toUpperCase();
        if (this._lang.GetLanguages().some(({ lang }) => lang === wanted)) this._lang.SetLanguage(wanted);
        await this._lang.LoadModule('main');
        this.isKnown.set(this._query.get('result') === 'SUCCESS');
    }
}
