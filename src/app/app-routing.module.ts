import { NgModule } from '@angular/core';
import { Route, RouterModule, Routes } from '@angular/router';
import { developmentRoutes } from './pages/development-routes';

/** Addresses of earlier deployments, which served the application under this path. */
const PREFIX = 'zbo-webapp';

const PREFIXED = [
    'index',
    'update',
    'qr-access',
    'delivery',
    'on-password',
    'on-activate',
    'on-mailchng',
    'on-payment/success',
    'on-payment/failure',
];

/** The target is relative: the router drops the query of an absolute redirect. */
function redirect(path: string, redirectTo: string): Route {
    return { path, pathMatch: 'full', redirectTo };
}

export const routes: Routes = [
    redirect('', 'index'),
    redirect(PREFIX, 'index'),
    ...PREFIXED.map(path => redirect(`${PREFIX}/${path}`, path)),
    { path: 'update', loadChildren: () => import('./pages/update/update-page.module').then(m => m.UpdatePageModule) },
    { path: 'index', loadChildren: () => import('./pages/index/index-page.module').then(m => m.IndexPageModule) },
    {
        path: 'qr-access',
        loadChildren: () => import('./pages/access/access-page.module').then(m => m.AccessPageModule),
    },
    {
        path: 'delivery',
        loadChildren: () => import('./pages/delivery/delivery-page.module').then(m => m.DeliveryPageModule),
    },
    {
        path: 'on-password',
        loadChildren: () => import('./pages/on-password/on-password-page.module').then(m => m.OnPasswordPageModule),
    },
    {
        path: 'on-activate',
        loadChildren: () => import('./pages/on-activate/on-activate-page.module').then(m => m.OnActivatePageModule),
    },
    {
        path: 'on-mailchng',
        loadChildren: () =>
            import('./pages/on-mail-change/on-mail-change-page.module').then(m => m.OnMailChangePageModule),
    },
    {
        path: 'on-payment',
        loadChildren: () => import('./pages/on-payment/on-payment-page.module').then(m => m.OnPaymentPageModule),
    },
    ...developmentRoutes,
];

@NgModule({ imports: [RouterModule.forRoot(routes)], exports: [RouterModule] })
export class AppRoutingModule {}
