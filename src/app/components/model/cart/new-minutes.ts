import { Observable, distinctUntilChanged, map } from 'rxjs';
import type { MainClock } from '../../../modules/sync/main-clock';

/** Fires at the turn of each minute, when offers and supplements begin and end, also for a device that has slept. */
export const newMinutes = ({ OnOneSecondTick }: Pick<MainClock, 'OnOneSecondTick'>): Observable<number> =>
    OnOneSecondTick.pipe(
        map(() => Math.floor(Date.now() / 60_000)),
        distinctUntilChanged(),
    );
