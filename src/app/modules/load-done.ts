import { Observable, filter, merge, of, take } from 'rxjs';

/** What `syncService` tells about the initial load. */
export interface LoadStages {
    readonly IsStageReady: boolean;
    readonly OnStageReady: Observable<unknown>;
    readonly OnRefreshStage: Observable<unknown>;
}

/**
 * One event as soon as the initial load is done, at once when it is already. `OnStageReady` alone would not do: it
 * comes only once in a run, and a second venue loads again.
 */
export function loadDone(sync: LoadStages): Observable<unknown> {
    return merge(of(null), sync.OnStageReady, sync.OnRefreshStage).pipe(
        filter(() => sync.IsStageReady),
        take(1),
    );
}
