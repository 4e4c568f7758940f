import { ChangeDetectorRef, DestroyRef, inject } from '@angular/core';
import { Observable, Subscription } from 'rxjs';
import { TextEntry, TextValue, fillText, languageService } from './language-service';

/**
 * Base class of every screen and dialog. It gives them their texts, and redraws them when something they follow says
 * that it changed: nothing is redrawn by guess. What a screen follows ends with the screen.
 */
export abstract class languageSupport {
    protected readonly _lang = inject(languageService);
    private readonly _changes = inject(ChangeDetectorRef, { optional: true });
    private readonly _followed = new Subscription();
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

    /** Marks this screen for redrawing. */
    Redraw(): void {
        this._changes?.markForCheck();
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

    OnDestroy(): void {
        this._followed.unsubscribe();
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
