import type { syncService } from '../../../../modules/sync-service';

/** The rows of a second answer may follow the first ones at once. */
const SETTLED_MS = 100;

/** Opens when everything that a venue needs to work has arrived, and never closes again. */
export class LoadingGate {
    private _closed = true;
    private _timer?: ReturnType<typeof setTimeout>;

    constructor(
        private readonly _sync: Pick<syncService, 'IsStageReady' | 'LoadPercent'>,
        private readonly _onOpen: () => void,
    ) {}

    get IsLoading(): boolean {
        return this._closed;
    }

    /** To be called whenever the load has moved on. */
    Check(): void {
        if (!this._closed || this._timer || !this._isReady) return;
        this._timer = setTimeout(() => {
            this._timer = undefined;
            if (!this._isReady) return;
            this._closed = false;
            this._onOpen();
        }, SETTLED_MS);
    }

    OnDestroy(): void {
        clearTimeout(this._timer);
    }

    private get _isReady(): boolean {
        return this._sync.IsStageReady && this._sync.LoadPercent.act === 1;
    }
}
