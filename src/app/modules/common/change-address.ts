import type { Params, Router } from '@angular/router';

/**
 * Changes parameters of the page's address. Everything else there stays, and so does what Back does: the address before
 * is no place to go back to, and the entry still tells which layers lie open.
 */
export async function changeAddress(router: Router, queryParams: Params): Promise<void> {
    const state = history.state as Record<string, unknown> | null;
    await router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true, state: state ?? {} });
}
