import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import type { PlaceArea } from '../model/place-area';
import type { AreaDraft } from './area-draft';

/** Where the editor of a room and the plan beside it meet: the plan shows the draft while there is one. */
@Injectable({ providedIn: 'root' })
export class areaDrafts {
    readonly OnChanged = new Subject<void>();
    private _open: AreaDraft | null = null;

    Of(area: PlaceArea | null): AreaDraft | null {
        return this._open?.area === area ? this._open : null;
    }

    Open(draft: AreaDraft): void {
        this._open = draft;
        this.OnChanged.next();
    }

    Close(draft: AreaDraft): void {
        if (this._open !== draft) return;
        this._open = null;
        this.OnChanged.next();
    }
}
