import { DOCUMENT } from '@angular/common';
import { APP_INITIALIZER, EnvironmentInjector, Injector, createEnvironmentInjector } from '@angular/core';
import { provideIonicAngular } from '@ionic/angular/provide';

/** What dialogs need beside the application's own services. */
export const TOOLKIT = provideIonicAngular({ mode: 'md' });

// The toolkit wants to be started with the application. Whoever reads a menu or logs in is served sooner without it, so
// that it starts here, with the first screen that takes a part of it. No screen may import its parts from elsewhere.
const start = createEnvironmentInjector(
    [TOOLKIT, { provide: DOCUMENT, useValue: document }],
    Injector.NULL as EnvironmentInjector,
);
for (const initialize of start.get(APP_INITIALIZER)) void initialize();

export { IonMenu } from '@ionic/angular/ion-menu';
export { IonMenuButton } from '@ionic/angular/ion-menu-button';
export { LoadingController } from '@ionic/angular/loading-controller';
export { ModalController } from '@ionic/angular/modal-controller';
export { ToastController } from '@ionic/angular/toast-controller';
