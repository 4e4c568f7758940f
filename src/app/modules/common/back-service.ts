import { Injectable, OnDestroy, effect, inject } from '@angular/core';

/** A layer that closes often makes room for another one. */
const CLOSED_MS = 300;

/** A step back that has not come by then was lost: browsers drop some while a page begins. */
const LOST_MS = 1_000;

interface ToolkitLayer extends HTMLElement {
    readonly backdropDismiss?: boolean;
    /** False on what must stay. */
    readonly canDismiss?: unknown;
    dismiss?(): Promise<boolean>;
    close?(): Promise<boolean>;
}

/**
 * Back closes what lies on top of the page instead of leaving it. Each open layer has a history entry of its own, under
 * the page's address; the entry's state holds how many are open there.
 */
@Injectable({ providedIn: 'root' })
export class backService implements OnDestroy {
    private readonly _layers: (() => unknown)[] = [];
    private readonly _toolkit = new Map<EventTarget, () => void>();
    private _entries = this._entriesOf(history.state);
    /** Entries of closed layers are being left, which nobody has asked for. */
    private _isLeaving = false;
    private _timer?: ReturnType<typeof setTimeout>;
    private readonly _end = new AbortController();

    constructor() {
        const { signal } = this._end;
        window.addEventListener('popstate', ({ state }) => this._onPop(state), { signal });
        window.addEventListener('keydown', ({ key }) => key === 'Escape' && this._escape(), { signal });
        // A step back now would call off the page that is about to load, and leave nothing on the screen.
        window.addEventListener('beforeunload', () => clearTimeout(this._timer), { signal });
        for (const opened of ['ionModalWillPresent', 'ionWillOpen'])
            document.addEventListener(opened, ({ target }) => this._openToolkit(target as ToolkitLayer), { signal });
        for (const closed of ['ionModalWillDismiss', 'ionWillClose'])
            document.addEventListener(closed, ({ target }) => this._closeToolkit(target!), { signal });
        this._settleSoon();
    }

    /** Something has opened over the page. `close` is called when Back is pressed; the result says that it has closed. */
    Open(close: () => unknown): () => void {
        this._layers.push(close);
        return this._opened(close);
    }

    /** The same for what Back comes to last, whatever is open already. */
    OpenBelow(close: () => unknown): () => void {
        this._layers.unshift(close);
        return this._opened(close);
    }

    private _opened(close: () => unknown): () => void {
        this._settle();
        return () => {
            const at = this._layers.indexOf(close);
            if (at < 0) return;
            this._layers.splice(at, 1);
            this._settleSoon();
        };
    }

    /** Leaves the page, with all that is open on it. Where nothing was before, the next Back ends the application. */
    Leave(): void {
        clearTimeout(this._timer);
        history.go(-this._entries - 1);
    }

    ngOnDestroy(): void {
        this._end.abort();
        clearTimeout(this._timer);
    }

    /** The toolkit's own Escape closes only what a tap outside would close. */
    private _escape(): void {
        const top = [...this._toolkit.keys()].at(-1) as ToolkitLayer | undefined;
        if (top?.backdropDismiss === false && top.canDismiss !== false) void top.dismiss?.();
    }

    private _openToolkit(layer: ToolkitLayer): void {
        const close = () => layer.canDismiss !== false && (layer.dismiss ?? layer.close)?.call(layer);
        this._closeToolkit(layer);
        this._toolkit.set(layer, this.Open(close));
    }

    private _closeToolkit(layer: EventTarget): void {
        this._toolkit.get(layer)?.();
        this._toolkit.delete(layer);
    }

    private _onPop(state: unknown): void {
        // Whoever presses Back just after something has closed means what lay under it.
        const left = Math.max(0, this._entries - this._layers.length);
        this._entries = this._entriesOf(state);
        const open = Math.max(0, this._entries - left);
        if (!this._isLeaving) for (const close of this._layers.slice(open).reverse()) close();
        this._isLeaving = false;
        this._settleSoon();
    }

    private _settleSoon(): void {
        if (this._isLeaving) return;
        clearTimeout(this._timer);
        this._timer = setTimeout(() => this._settle(), CLOSED_MS);
    }

    /** As many entries as open layers. */
    private _settle(): void {
        if (this._isLeaving) return;
        const open = this._layers.length;
        while (this._entries < open) history.pushState({ ...history.state, layers: ++this._entries }, '');
        this._isLeaving = this._entries > open;
        if (!this._isLeaving) return;
        history.go(open - this._entries);
        this._timer = setTimeout(() => this._giveUp(), LOST_MS);
    }

    /** Back is the user's again. What opens next takes the entries that are left over. */
    private _giveUp(): void {
        this._isLeaving = false;
        if (this._entries < this._layers.length) this._settle();
    }

    private _entriesOf(state: unknown): number {
        return (state as { layers?: number } | null)?.layers ?? 0;
    }
}

/** For a screen's constructor: Back closes a part of the screen while that is open. */
export function backCloses(isOpen: () => boolean, close: () => unknown): void {
    const back = inject(backService);
    effect(ended => {
        if (isOpen()) ended(back.Open(close));
    });
}
