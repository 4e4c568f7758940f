/*
 * Starts the application without zone.js, gives services their lazily loaded dialogs and enables
 * the service worker only when both switches are on. That worker registers once the application is
 * stable, or after 30 seconds at the latest.
 */
import { ApplicationRef, DoBootstrap, NgModule, provideZonelessChangeDetection } from '@angular/core';
import { BrowserModule } from '@angular/platform-browser';
import { provideServiceWorker } from '@angular/service-worker';
import { AppConstants } from './app-constants';
import { AppRoutingModule } from './app-routing.module';
import { AppComponent, WORKER } from './app.component';
import { dialogs } from './components/common/dialogs';
import { DIALOGS } from './modules/common/overlay-service';

@NgModule({
    imports: [BrowserModule, AppRoutingModule],
    providers: [
        provideZonelessChangeDetection(),
        { provide: DIALOGS, useValue: dialogs },
        provideServiceWorker(WORKER, {
            enabled: AppConstants.isProduction && AppConstants.SwEnabled,
            registrationStrategy: 'registerWhenStable:30000',
        }),
    ],
})
export class AppModule implements DoBootstrap {
    /**
     * With no bootstrap component listed in the decorator, Angular calls this hook instead, and
     * nothing would be drawn without it.
     */
    ngDoBootstrap(app: ApplicationRef): void {
        app.bootstrap(AppComponent);
    }
}
