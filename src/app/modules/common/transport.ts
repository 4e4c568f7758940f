import { InjectionToken } from '@angular/core';
import { Observable } from 'rxjs';
import { isInShell } from './device';

/** What the application needs of the network. Tests hand in their own, to cut, delay and repeat the connection. */
export type Transport = typeof fetch;

export const transport = new InjectionToken<Transport>('transport', {
    providedIn: 'root',
    factory: () => (input, init) => globalThis.fetch(input, init),
});

/** Whether the application runs inside the phone's native shell; its bridge stands before any script runs. */
export const nativeShell = new InjectionToken<() => boolean>('nativeShell', {
    providedIn: 'root',
    factory: () => isInShell,
});

/** Whether the device has a network: the present state at the subscription, then every change. */
export const networkState = new InjectionToken<(native: boolean) => Observable<boolean>>('networkState', {
    providedIn: 'root',
    factory: () => native => (native ? phoneNetwork() : browserNetwork()),
});

function browserNetwork(): Observable<boolean> {
    return new Observable(observer => {
        // Some surroundings have no such flag; only a plain `false` means that there is no network.
        const report = () => observer.next(globalThis.navigator?.onLine !== false);
        report();
        globalThis.addEventListener?.('online', report);
        globalThis.addEventListener?.('offline', report);
        return () => {
            globalThis.removeEventListener?.('online', report);
            globalThis.removeEventListener?.('offline', report);
        };
    });
}

function phoneNetwork(): Observable<boolean> {
    return new Observable(observer => {
        const listening = import('@capacitor/network').then(async ({ Network }) => {
            const listener = await Network.addListener('networkStatusChange', ({ connected }) =>
                observer.next(connected),
            );
            observer.next((await Network.getStatus()).connectionType !== 'none');
            return listener;
        });
        // Without the plug-in the probes alone decide.
        listening.catch(error => console.error('[http] no network state', error));
        return () => void listening.then(listener => listener.remove()).catch(() => undefined);
    });
}
