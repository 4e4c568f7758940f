import { Injectable, OnDestroy, inject } from '@angular/core';
import { announceService } from './announce-service';

/** A heading that has come, or a dialog that gives the keyboard back, has taken the focus by then. */
const TAKEN_MS = 300;

/** The page counts as hidden while a dialog lies over it. */
const isUsable = (element: Element) =>
    element.getClientRects().length > 0 &&
    getComputedStyle(element).visibility === 'visible' &&
    !element.closest('[inert], [aria-hidden=true]') &&
    !element.matches(':disabled');

/**
 * A button or field that has the focus may go, rest, or be covered: its form is saved, its question answered. Then Escape
 * closes nothing any more, and nobody sees where the next key goes on. What is left around it takes the focus.
 */
@Injectable({ providedIn: 'root' })
export class focusService implements OnDestroy {
    private readonly _announcer = inject(announceService);
    private readonly _end = new AbortController();
    /** What had the focus last, and what lies around it, up to the page. */
    private _last: readonly HTMLElement[] = [];

    constructor() {
        const options = { signal: this._end.signal };
        document.addEventListener('focusin', event => this._follow(event), options);
        document.addEventListener('focusout', event => this._check(event), options);
    }

    ngOnDestroy(): void {
        this._end.abort();
    }

    private _follow(event: FocusEvent): void {
        const path = event.composedPath().filter(part => part instanceof HTMLElement);
        const page = path.findIndex(({ id }) => id === 'ion-view-container-root');
        // Dialogs lie beside the page, and give the keyboard back to it.
        if (page > 0) this._last = path.slice(0, page);
    }

    private _check(event: FocusEvent): void {
        const [last] = this._last;
        if (event.relatedTarget || !last) return;
        // Whoever leaves a field by a tap beside it puts the keyboard on the screen away.
        const isLeft = event.composedPath()[0] === last && isUsable(last);
        setTimeout(() => this._keep(isLeft), TAKEN_MS);
    }

    private _keep(isLeft: boolean): void {
        const [last] = this._last;
        if ((isLeft && isUsable(last)) || document.activeElement !== document.body) return;
        const left = this._last.find(isUsable);
        if (left === last) last.focus({ preventScroll: true });
        else if (left) this._announcer.HoldFocus(left);
    }
}
