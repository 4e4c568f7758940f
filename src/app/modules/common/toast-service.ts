/*
 * Shows toasts and manages a single wait overlay through the overlay service. The overlay is held
 * as a promise, so that new texts and the dismissal can be chained to it before it is on screen.
 * Two timers end it, a lifetime that starts with ShowWait and a short delay that starts with
 * HideWait, and both lead to `_close`.
 */
import { Injectable, inject } from '@angular/core';
import { languageService } from './language-service';
import { Overlay, overlayService } from './overlay-service';

type Timer = ReturnType<typeof setTimeout>;

/** Short coloured messages that disappear by themselves, and one wait overlay. */
@Injectable({ providedIn: 'root' })
export class toastService {
    private readonly _lang = inject(languageService);
    private readonly _overlays = inject(overlayService);

    private _wait: Promise<Overlay & { message?: unknown }> | null = null;
    private _lifetime?: Timer;
    private _hiding: Timer | null = null;

    ShowAlert(color: string, text: string, duration = 5000): void {
        const shown = this._overlays.Toast({ color, message: text, duration, cssClass: 'short-message' });
        shown.then(toast => toast.present()).catch(failed);
    }

    /** One overlay serves all who wait; whoever comes while it is about to close keeps it open. */
    ShowWait(key = '@loading_wait', timeout = 5000): void {
        // Read before `_keep`, which clears the timer that tells whether a close is pending.
        const closing = this._hiding !== null;
        this._keep();
        // An overlay that isn't closing keeps its text and its lifetime, so a longer `timeout` has
        // no effect here.
        if (this._wait && !closing) return;
        clearTimeout(this._lifetime);
        this._lifetime = setTimeout(() => this._close(), timeout);
        const message = this._lang.tr(key);
        if (this._wait) this._wait.then(overlay => (overlay.message = message)).catch(failed);
        else this._wait = this._open(message);
    }

    /** How much is done of what people wait for, from 0 to 1. */
    ShowProgress(part: number): void {
        // Rounded down, so that 0.999 still shows 99% and 100% appears only at 1.
        const message = `${this._lang.tr('@loading_wait')} ${Math.floor(part * 100)}%`;
        this._wait?.then(overlay => (overlay.message = message)).catch(failed);
    }

    HideWait(): void {
        // A repeated call does not restart the half second.
        this._hiding ??= setTimeout(() => this._close(), 500);
    }

    private async _open(message: string): Promise<Overlay> {
        const overlay = await this._overlays.Loading({ message, translucent: true, cssClass: 'wait-message' });
        // The promise resolves only after presenting, so a dismissal chained to it can't come too
        // early.
        await overlay.present();
        return overlay;
    }

    private _close(): void {
        this._keep();
        clearTimeout(this._lifetime);
        this._wait?.then(overlay => overlay.dismiss()).catch(failed);
        // Cleared without waiting for the dismissal, so that the next ShowWait opens a new
        // overlay.
        this._wait = null;
    }

    private _keep(): void {
        if (this._hiding !== null) clearTimeout(this._hiding);
        this._hiding = null;
    }
}

function failed(error: unknown): void {
    console.error('[MESSAGE] could not be shown', error);
}
