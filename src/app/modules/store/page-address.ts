import { InjectionToken, Injector, inject } from '@angular/core';
import { Router } from '@angular/router';

/**
 * Puts the session's token into the address of the page, or takes it out; everything else there stays. The address before
 * is no place to go back to: a page that is loaded there anew has lost its session.
 */
export const addressToken = new InjectionToken<(token: string | null) => Promise<void>>('addressToken', {
    providedIn: 'root',
    factory: () => {
        const injector = inject(Injector);
        return async token => {
            if (!globalThis.document) return;
            const options = { queryParamsHandling: 'merge', replaceUrl: true } as const;
            await injector.get(Router).navigate([], { queryParams: { token }, ...options });
        };
    },
});
