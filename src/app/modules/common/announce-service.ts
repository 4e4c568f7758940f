import { Injectable, signal } from '@angular/core';

const SAID_MS = 5_000;

const isSeen = (element: Element) => element.getClientRects().length > 0;

/** Tells those who can't see the page what has changed on it. */
@Injectable({ providedIn: 'root' })
export class announceService {
    private readonly _text = signal('');
    /** Read out by screen readers as soon as it changes. */
    readonly Text = this._text.asReadonly();
    private _over?: ReturnType<typeof setTimeout>;
    private _held: Element | null = null;

    Say(text: string): void {
        clearTimeout(this._over);
        this._text.set(text);
        // The same words are heard again the next time, and nobody comes upon them later.
        this._over = setTimeout(() => this._text.set(''), SAID_MS);
    }

    /** Something else is on show in an element, or will be once that is seen again. */
    Arrive(element: HTMLElement, name: string): void {
        element.setAttribute('role', 'group');
        element.setAttribute('aria-label', name);
        if (isSeen(element) && !this.TakeFocus(element)) this.Say(name);
    }

    /**
     * What was tapped is gone, and the focus with it: the next key would begin at the top of the page. False when something
     * else has it.
     */
    TakeFocus(element: HTMLElement): boolean {
        if (!this.IsFree) return false;
        element.tabIndex = -1;
        element.style.outline = 'none';
        element.focus({ preventScroll: true });
        return true;
    }

    /** Nothing that somebody has chosen has the focus. */
    get IsFree(): boolean {
        const { activeElement, body } = document;
        return !activeElement || activeElement === body || activeElement === this._held || !isSeen(activeElement);
    }

    /** As `TakeFocus`, until something comes that has a name. */
    HoldFocus(element: HTMLElement): void {
        if (this.TakeFocus(element)) this._held = element;
    }
}
