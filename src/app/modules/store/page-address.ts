import { InjectionToken, Injector, inject } from '@angular/core';
import { Router } from '@angular/router';
import { changeAddress } from '../common/change-address';

/** Puts the session's token into the address of the page, or takes it out. */
export const addressToken = new InjectionToken<(token: string | null) => Promise<void>>('addressToken', {
    providedIn: 'root',
    factory: () => {
        const injector = inject(Injector);
        return async token => {
            if (!globalThis.document) return;
            await changeAddress(injector.get(Router), { token });
        };
    },
});
