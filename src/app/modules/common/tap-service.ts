import { Injectable, OnDestroy } from '@angular/core';

/** Within this time a finger taps twice without having looked. */
const HASTY_MS = 400;
/** What a tap asks for is usually there by then. */
const ANSWER_MS = 1_000;

/**
 * A second tap of a hasty finger belongs to what stood there before: it neither pays the order that has moved up, nor goes
 * through a dialog that has closed. What comes under a finger that has just tapped is covered at first, just there. Only the
 * bin that comes onto a product with its first unit lets the taps through, for they mean more of it.
 */
@Injectable({ providedIn: 'root' })
export class tapService implements OnDestroy {
    private readonly _cover = document.createElement('div');
    private readonly _end = new AbortController();
    private _look = () => {};
    private _frame = 0;
    /** The card of the product that was tapped, and its bin while taps go through that. */
    private _card: Element | null = null;
    private _bin: HTMLElement | null = null;

    constructor() {
        this._cover.className = 'zb-cover';
        this._cover.hidden = true;
        // Who is about to type goes on.
        this._cover.addEventListener('mousedown', event => event.preventDefault());
        document.body.append(this._cover);

        const options = { capture: true, signal: this._end.signal };
        window.addEventListener('click', event => this._follow(event), options);
        // On a slow device the answer to the first tap comes while the second one waits, or lasts, and is not painted yet.
        for (const moment of ['pointerdown', 'pointerup']) window.addEventListener(moment, () => this._look(), options);
        window.addEventListener('pointercancel', () => this._rest(), options);
    }

    ngOnDestroy(): void {
        this._end.abort();
        this._rest();
        this._cover.remove();
    }

    private _follow({ clientX, clientY, detail, target }: MouseEvent): void {
        // Keys click as well, and have no spot.
        if (!detail || target === this._cover) return;
        this._rest();
        this._card = (target as Element).closest('.face')?.parentElement ?? null;
        Object.assign(this._cover.style, { left: `${clientX}px`, top: `${clientY}px` });
        let control = this._controlAt(clientX, clientY);
        let [until, end] = [0, 0];

        this._look = () => {
            const now = performance.now();
            // To answer may have taken longer.
            end ||= now + ANSWER_MS;
            const found = this._controlAt(clientX, clientY);
            // What comes in steps, as a card that settles first, is covered from the first one on.
            if (found !== control && now < end && now >= until) until = now + HASTY_MS;
            control = found;
            this._cover.hidden = now >= until;
            cancelAnimationFrame(this._frame);
            if (now < Math.max(end, until)) this._frame = requestAnimationFrame(this._look);
            else this._rest();
        };
        this._frame = requestAnimationFrame(this._look);
    }

    private _rest(): void {
        cancelAnimationFrame(this._frame);
        this._look = () => {};
        this._cover.hidden = true;
        this._bin?.style.removeProperty('pointer-events');
        this._bin = null;
    }

    private _controlAt(x: number, y: number): Element | undefined {
        const found = document.elementsFromPoint(x, y).find(element => element !== this._cover);
        const bin = found?.closest<HTMLElement>('ui-ticket-select .drop');
        if (bin && bin.parentElement === this._card) {
            this._bin = bin;
            bin.style.pointerEvents = 'none';
            return this._controlAt(x, y);
        }
        // The menu is tapped by heart: the beers, and then the one that comes to the same spot.
        const menu = found?.closest('.face')?.closest('ui-ticket-select');
        return menu ?? found?.closest('button, a, label') ?? found;
    }
}
