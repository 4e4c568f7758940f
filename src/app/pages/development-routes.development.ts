/*
 * Offers one route, controls, whose page is imported lazily.
 */
import { Routes } from '@angular/router';

export const developmentRoutes: Routes = [
    { path: 'controls', loadComponent: () => import('./controls/controls-page').then(m => m.ControlsPage) },
];
