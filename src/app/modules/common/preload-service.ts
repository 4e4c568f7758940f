import { Injectable, inject } from '@angular/core';
import { filter, firstValueFrom } from 'rxjs';
import { AppConstants } from '../../app-constants';
import { loadDone } from '../load-done';
import { syncService } from '../sync-service';
import { viewService } from '../view-service';

/** Fetches pictures in the background, one at a time, once the initial load is done. */
@Injectable({ providedIn: 'root' })
export class preloadService {
    private readonly _view = inject(viewService);
    /** The pictures that wait, each with the one who asked first. */
    private readonly _queue = new Map<string, () => void>();
    private _started = false;
    private _busy = false;

    constructor() {
        loadDone(inject(syncService)).subscribe(() => this._start());
    }

    /** `callback` runs once the picture has arrived, or could not be had. */
    Enqueue(url: string, callback: () => void): void {
        if (!this._queue.has(url)) this._queue.set(url, callback);
        void this._work();
    }

    private _start(): void {
        this._started = true;
        console.log('[PRELOAD] Loading images in background..');
        void this._work();
    }

    private async _work(): Promise<void> {
        if (!this._started || this._busy) return;
        this._busy = true;
        for (let next = this._first(); next; next = this._first()) {
            if (!this._view.IsOnline) {
                await firstValueFrom(this._view.OnOnline.pipe(filter(online => online)));
                continue;
            }
            const [url, callback] = next;
            this._queue.delete(url);
            await fetchPicture(url);
            callback();
        }
        this._busy = false;
    }

    private _first(): [string, () => void] | undefined {
        return this._queue.entries().next().value;
    }
}

/** Ends also when the picture can't be had. */
function fetchPicture(url: string): Promise<unknown> {
    return new Promise(resolve => {
        const picture = new Image();
        picture.onload = picture.onerror = resolve;
        // As the screens ask for it: otherwise the browser would fetch it a second time.
        if (url.startsWith(AppConstants.baseURL)) picture.crossOrigin = 'anonymous';
        picture.src = url;
    });
}
