import { EventType, type Params, type Router } from '@angular/router';
import { filter, firstValueFrom, fromEvent } from 'rxjs';

const ENDS: readonly EventType[] = [
    EventType.NavigationEnd,
    EventType.NavigationSkipped,
    EventType.NavigationCancel,
    EventType.NavigationError,
];

/** What the entries below the current one do not have yet. */
let missing: Params | null = null;

/**
 * Changes parameters of the page's address. Everything else there stays, and so does what Back does: the address before
 * is no place to go back to, and the entry still tells which layers lie open.
 */
export async function changeAddress(router: Router, queryParams: Params): Promise<void> {
    const state = history.state as { layers?: number } | null;
    await router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true, state: state ?? {} });
    // An open layer has an entry of its own. The one that is left when it closes is the page's as well.
    if (!state?.layers) return;
    const isFirst = missing === null;
    missing = { ...missing, ...queryParams };
    if (isFirst) void changeBelow(router);
}

async function changeBelow(router: Router): Promise<void> {
    await firstValueFrom(fromEvent(window, 'popstate'));
    await firstValueFrom(router.events.pipe(filter(({ type }) => ENDS.includes(type))));
    const params = missing!;
    missing = null;
    await changeAddress(router, params);
}
