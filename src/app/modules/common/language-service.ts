import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { FetchAsset } from './fetch-asset';
import { LANGUAGES, knownLanguage, startLanguage } from './start-language';

export interface TextEntry {
    readonly tr: string;
    readonly args: readonly string[];
}

export type TextValue = string | number;

interface TableEntry {
    id: string;
    tr: string;
    args?: string[];
}

/** The values put into a text's placeholders, or none when their numbers differ. */
export function fillText(entry: TextEntry, values: readonly TextValue[]): string | null {
    if (entry.args.length !== values.length) return null;
    let text = entry.tr;
    // A replacement function, because "$&" in a product's name would otherwise mean something.
    entry.args.forEach((name, at) => (text = text.replaceAll(`{{${name}}}`, () => String(values[at]))));
    return text;
}

/** Loads the translation tables, holds the current language and answers the texts behind the keys. */
@Injectable({ providedIn: 'root' })
export class languageService {
    readonly OnSetLanguage = new Subject<void>();
    readonly strings = new Map<string, TextEntry>();

    private _current = startLanguage();
    /** The language asked for last, while table loads still have to end. */
    private _wanted: string | null = null;
    private _loading = 0;
    private readonly _modules = new Set<string>();
    private readonly _readings = new Map<string, Promise<void>>();
    private readonly _trcache = new Map<string, string>();

    constructor() {
        console.log(`[BROWSER LANGUAGE]: ${globalThis.navigator?.language}`);
        void this.LoadModule('base');
    }

    GetLanguage(toUpper = false): string {
        return toUpper ? this._current.toUpperCase() : this._current;
    }

    GetLanguages(): readonly { lang: string; flag: string }[] {
        return LANGUAGES;
    }

    RefreshCache(): void {
        this._trcache.clear();
    }

    tr(id: string, args: readonly TextValue[] = []): string {
        const key = args.length ? JSON.stringify([id, ...args]) : id;
        const cached = this._trcache.get(key);
        if (cached !== undefined) return cached;
        const entry = this.strings.get(id);
        if (!entry) return this._loading > 0 ? '...' : this._errorForm(id, args);
        let text = fillText(entry, args);
        if (text === null) {
            console.error(`ERROR: invalid number of arguments for translation [${id}]`);
            text = this._errorForm(id, args);
        }
        this._trcache.set(key, text);
        return text;
    }

    /** Whoever asks for a module while it is being read waits for the same reading. */
    async LoadModule(name: string): Promise<boolean> {
        if (this._modules.has(name)) return false;
        let reading = this._readings.get(name);
        if (!reading) {
            reading = this._load([name], this._current).finally(() => this._readings.delete(name));
            this._readings.set(name, reading);
        }
        await reading;
        return true;
    }

    /** The last call wins; a change waits until the tables being read have arrived. */
    SetLanguage(code?: string): void {
        this._wanted = knownLanguage(code ?? this._current);
        if (this._loading === 0) void this._change();
    }

    private async _change(): Promise<void> {
        const wanted = this._wanted;
        this._wanted = null;
        if (wanted === null || wanted === this._current) return;
        this._current = wanted;
        const modules = [...this._modules];
        if (modules.length) await this._load(modules, wanted, true);
        this._announce();
    }

    private async _load(modules: string[], language: string, reload = false): Promise<void> {
        this._loading += modules.length;
        const tables = await Promise.all(modules.map(module => this._read(module, language)));
        tables.forEach((table, at) => this._store(modules[at], table, language, reload));
        this._loading -= modules.length;
        if (this._loading > 0) return;
        this._announce();
        if (this._wanted !== null) await this._change();
    }

    private _announce(): void {
        this.RefreshCache();
        // A voice that reads the page aloud speaks this language.
        globalThis.document?.documentElement.setAttribute('lang', this._current);
        this.OnSetLanguage.next();
    }

    private async _read(module: string, language: string): Promise<TableEntry[]> {
        try {
            return (await FetchAsset(`assets/lang/${module}/${language}.json`)) as TableEntry[];
        } catch (error) {
            console.error(`[LANGUAGE] Module '${module}' could not be loaded`, error);
            return [];
        }
    }

    private _store(module: string, table: TableEntry[], language: string, reload: boolean): void {
        for (const { id, tr, args = [] } of table) {
            if (!reload && this.strings.has(id)) console.warn(`WARNING: existing string '${id}'`);
            this.strings.set(id, { tr, args });
        }
        // A table that could not be read is asked for again at the next call.
        if (!table.length) return;
        this._modules.add(module);
        console.log(`[LANGUAGE] Module '${module}' strings loaded for language '${language}'`);
    }

    private _errorForm(id: string, args: readonly TextValue[]): string {
        return `${id} [ ${args.join(', ')} ]`;
    }
}
