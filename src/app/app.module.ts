import { NgModule, provideZonelessChangeDetection } from '@angular/core';
import { BrowserModule } from '@angular/platform-browser';
import { RouteReuseStrategy } from '@angular/router';
import { provideServiceWorker } from '@angular/service-worker';
import { IonicRouteStrategy, provideIonicAngular } from '@ionic/angular';
import { IonApp } from '@ionic/angular/ion-app';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { AppConstants } from './app-constants';
import { AppRoutingModule } from './app-routing.module';
import { AppComponent } from './app.component';
import { dialogs } from './components/common/dialogs';
import { UiUnsavedNotice } from './components/common/ui-unsaved-notice/ui-unsaved-notice';
import { DIALOGS } from './modules/common/overlay-service';

@NgModule({
    declarations: [AppComponent],
    imports: [BrowserModule, AppRoutingModule, IonApp, IonRouterOutlet, UiUnsavedNotice],
    providers: [
        provideZonelessChangeDetection(),
        provideIonicAngular({ mode: 'md' }),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
        { provide: DIALOGS, useValue: dialogs },
        provideServiceWorker('ngsw-worker.js', {
            enabled: AppConstants.isProduction && AppConstants.SwEnabled,
            registrationStrategy: 'registerWhenStable:30000',
        }),
    ],
    bootstrap: [AppComponent],
})
export class AppModule {}
