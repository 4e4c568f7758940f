import { ChangeDetectorRef, DestroyRef, Directive, DoCheck, inject } from '@angular/core';
import { Observable, Subscription, timer } from 'rxjs';
import { DrawnPart } from './drawn-part';
import { TextEntry, TextValue, fillText, languageService } from './language-service';

/** Something that an input holds, and what is followed of it. */
interface Held<T extends object = object> {
    readonly read: () => T | null | undefined;
    readonly source: (held: T) => Observable<unknown>;
    readonly handler?: (held: T) => void;
    now: T | null;
    followed?: Subscription;
}

/**
 * Base class of every screen and dialog. It gives them their texts, and redraws them when something they follow says
 * that it changed: nothing is redrawn by guess. What a screen follows ends with the screen.
 */
@Directive()
export abstract class languageSupport implements DoCheck {
    protected readonly _lang = inject(languageService);
    private readonly _changes = inject(ChangeDetectorRef, { optional: true });
    private readonly _drawn = inject(DrawnPart, { optional: true });
    private readonly _followed = new Subscription();
    private readonly _inputs: Held[] = [];
    private readonly _texts = new Map<string, string>();
    private readonly _entries = new Map<string, TextEntry>();

    language = this._lang.GetLanguage();

    constructor() {
        inject(DestroyRef).onDestroy(() => this.OnDestroy());
        this.Follow(this._lang.OnSetLanguage, () => {
            this.language = this._lang.GetLanguage();
            this._texts.clear();
            this._entries.clear();
        });
    }

    tr(id: string, args: readonly TextValue[] = []): string {
        return args.length ? this._trWith(id, args) : this._trPlain(id);
    }

    /** Marks this screen for redrawing; while it is hidden, for when it is shown again. */
    Redraw(): void {
        if (!this._changes) return;
        if (this._drawn) this._drawn.Redraw(this._changes);
        else this._changes.markForCheck();
    }

    /** Redraws this screen at each event of `source`, after `handler` has run, for as long as the screen lives. */
    Follow<T>(source: Observable<T>, handler?: (value: T) => void): Subscription {
        const subscription = source.subscribe(value => {
            handler?.(value);
            this.Redraw();
        });
        this._followed.add(subscription);
        return subscription;
    }

    /**
     * Follows what an input holds: `FollowHeld(() => this.table, table => table.OnRefresh, () => this._list())`. The
     * shell keeps a panel and hands it the next object, which is then followed in place of the last one. The handler
     * runs at once for each new object, and after that at each of its events.
     */
    FollowHeld<T extends object>(
        read: () => T | null | undefined,
        source: (held: T) => Observable<unknown>,
        handler?: (held: T) => void,
    ): void {
        this._inputs.push({ read, source, handler, now: null } as Held<T> as unknown as Held);
    }

    /** Does the work after a while, unless the screen has ended by then or the answer is unsubscribed. */
    Later(ms: number, work: () => unknown): Subscription {
        return this.Follow(timer(ms), work);
    }

    /** Inputs may change whenever the host is drawn. */
    ngDoCheck(): void {
        for (const held of this._inputs) this._checkHeld(held);
    }

    OnDestroy(): void {
        this._followed.unsubscribe();
        if (this._changes) this._drawn?.Forget(this._changes);
    }

    private _checkHeld(held: Held): void {
        const now = held.read() ?? null;
        if (now === held.now) return;
        held.now = now;
        held.followed?.unsubscribe();
        if (!now) return;
        held.followed = this.Follow(held.source(now), () => held.handler?.(now));
        held.handler?.(now);
    }

    private _trPlain(id: string): string {
        const known = this._texts.get(id);
        if (known !== undefined) return known;
        const text = this._lang.tr(id);
        if (!text.startsWith('@')) this._texts.set(id, text);
        return text;
    }

    private _trWith(id: string, args: readonly TextValue[]): string {
        const entry = this._entries.get(id) ?? this._lang.strings.get(id);
        if (!entry) return this._lang.tr(id, args);
        this._entries.set(id, entry);
        return fillText(entry, args) ?? this._lang.tr(id, args);
    }
}
