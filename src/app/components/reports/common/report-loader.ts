import { signal } from '@angular/core';

export interface ReportSource<Data> {
    /** Venue, period and whatever else is chosen, as a text; null while there is nothing to load. */
    readonly choice: () => string | null;
    /** The data of the current choice, or null when they could not be had. */
    readonly load: () => Promise<Data | null>;
    readonly show: (data: Data) => void;
}

/**
 * Keeps a report at what is chosen now: an answer to an earlier choice is dropped, and a failed load never takes the
 * place of good figures.
 */
export class ReportLoader<Data> {
    /** Something else is being loaded than what is shown. */
    readonly IsLoading = signal(false);
    readonly IsLoaded = signal(false);
    /** There is nothing to show, because it could not be loaded. */
    readonly HasFailed = signal(false);

    private _shown: string | null = null;
    private _wanted: string | null = null;
    private _runs = 0;
    private _end = Promise.resolve();

    constructor(private readonly _source: ReportSource<Data>) {}

    /** Loads the current choice, unless that is under way. */
    Load(): Promise<void> {
        const choice = this._source.choice();
        if (choice === null || choice === this._wanted) return this._end;
        this._wanted = choice;
        if (choice !== this._shown) this.IsLoading.set(true);
        return (this._end = this._load(choice));
    }

    /** Loads it anew: what is under way began under other conditions. */
    Restart(): Promise<void> {
        this._wanted = null;
        return this.Load();
    }

    get IsCurrent(): boolean {
        return this._source.choice() === this._shown;
    }

    private async _load(choice: string): Promise<void> {
        const run = ++this._runs;
        const data = await this._source.load();
        if (run !== this._runs) return;
        this._wanted = null;
        if (data) this._source.show(data);
        if (data) this._shown = choice;
        else if (this._shown !== choice) this._shown = null;
        this.IsLoaded.set(this._shown !== null);
        this.HasFailed.set(this._shown === null);
        this.IsLoading.set(false);
    }
}
