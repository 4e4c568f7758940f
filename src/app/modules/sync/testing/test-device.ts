import { DestroyableInjector, Injector, type StaticProvider, ɵINJECTOR_SCOPE } from '@angular/core';
import { of } from 'rxjs';
import { languageService } from '../../common/language-service';
import { toastService } from '../../common/toast-service';
import { Transport, nativeShell, networkState, transport } from '../../common/transport';
import { Database, MemoryDatabase, SmallStore, database, smallStore } from '../../store/database';
import { openPages } from '../../store/open-pages';
import { addressToken } from '../../store/page-address';
import { syncService } from '../../sync-service';

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/** One run of the application's services on a device, without a browser. */
export interface Run {
    readonly injector: DestroyableInjector;
    readonly sync: syncService;
}

/** A device with a disk of its own that outlasts the runs on it. */
export class TestDevice {
    readonly disk = new MemoryDatabase();
    readonly small = new MemoryDatabase();
    /** The longest that the disk takes for one step, in milliseconds. */
    slowness = 0;
    /** The short messages that its user has seen. */
    readonly messages: string[] = [];
    private _power = new AbortController();
    /** What the small store held when the run began: browsers write to the disk seconds later. */
    private _written = new Map<string, string>();
    private _run: Run | null = null;

    constructor(
        private readonly _transport: Transport,
        private readonly _providers: readonly StaticProvider[] = [],
    ) {}

    get Run(): Run {
        if (!this._run) throw new Error('The device is off');
        return this._run;
    }

    IsRunning(run: Run): boolean {
        return this._run === run;
    }

    Start(): Run {
        const { signal } = (this._power = new AbortController());
        this._written = new Map(this.small.values);
        const send: Transport = async (input, init) => {
            signal.throwIfAborted();
            return this._transport(input, { ...init, signal: AbortSignal.any([signal, init?.signal ?? signal]) });
        };
        const injector = Injector.create({
            providers: [
                { provide: ɵINJECTOR_SCOPE, useValue: 'root' },
                { provide: transport, useValue: send },
                { provide: nativeShell, useValue: () => false },
                { provide: networkState, useValue: () => of(true) },
                { provide: database, useValue: async () => this._disk(signal) },
                { provide: smallStore, useValue: this._small(signal) },
                {
                    provide: languageService,
                    useValue: {
                        GetLanguage: () => 'ES',
                        SetLanguage: () => undefined,
                        LoadModule: async () => true,
                        tr: (id: string, values: readonly unknown[] = []) => [id, ...values].join(' '),
                    },
                },
                { provide: addressToken, useValue: async () => undefined },
                { provide: openPages, useValue: null },
                {
                    provide: toastService,
                    useValue: {
                        ShowAlert: (_color: string, text: string) => void this.messages.push(text),
                        ShowWait: () => undefined,
                        HideWait: () => undefined,
                    },
                },
                ...this._providers,
            ],
        });
        this._run = { injector, sync: injector.get(syncService) };
        return this._run;
    }

    /**
     * Ends the run as a dead battery does: nothing that it still does reaches the disk or the network, and what the browser
     * had not written yet is gone.
     */
    Crash(): void {
        this.End();
        this.small.values.clear();
        for (const [key, text] of this._written) this.small.values.set(key, text);
    }

    /** Ends the run as somebody does who closes the page. */
    End(): void {
        this._power.abort();
        this._run?.injector.destroy();
        this._run = null;
    }

    private _small(power: AbortSignal): SmallStore {
        const { small } = this;
        return {
            getItem: key => small.getItem(key),
            setItem: (key, text) => (power.aborted ? undefined : small.setItem(key, text)),
            removeItem: key => (power.aborted ? undefined : small.removeItem(key)),
        };
    }

    private _disk(power: AbortSignal): Database {
        const { disk } = this;
        let last: Promise<unknown> = Promise.resolve();
        // One step after the other, as browsers do them.
        const inTurn = <T>(step: () => Promise<T>): Promise<T> => {
            if (!this.slowness) return step();
            const done = last.then(() => wait(Math.random() * this.slowness)).then(step);
            last = done.catch(() => undefined);
            return done;
        };
        return {
            get: keys => inTurn(() => disk.get(keys)),
            keys: () => inTurn(() => disk.keys()),
            set: entries => inTurn(async () => (power.aborted ? undefined : disk.set(entries))),
            del: keys => inTurn(async () => (power.aborted ? undefined : disk.del(keys))),
        };
    }
}
