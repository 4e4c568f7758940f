import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';

/** The link with the REST server. So far only what the view state and the background loading ask of it. */
@Injectable({ providedIn: 'root' })
export class syncService {
    readonly OnStageReady = new Subject<void>();
    readonly OnRefreshStage = new Subject<number>();
    readonly OnExpired = new Subject<void>();
    readonly IsStageReady: boolean = false;
    Access: string | null = null;
}
