import type { backService } from '../../../../modules/common/back-service';

/** The panels of a venue as layers that Back closes, the last one first. */
export class PanelLayers {
    private readonly _open: (() => void)[] = [];

    constructor(
        private readonly _back: backService,
        private readonly _close: () => unknown,
    ) {}

    /** So many panels lie one on the other now. */
    Show(count: number): void {
        while (this._open.length < count) this._open.push(this._back.Open(() => this._close()));
        while (this._open.length > count) this._open.pop()!();
    }
}
