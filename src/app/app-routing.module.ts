import { NgModule, Type } from '@angular/core';
import { Route, RouterModule, Routes } from '@angular/router';
import { insist } from './modules/common/insist';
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

/** A visitor on a poor network would otherwise stay before an empty page. */
function screens(path: string, load: () => Promise<Type<unknown>>): Route {
    return { path, loadChildren: () => insist(load) };
}

export const routes: Routes = [
    redirect('', 'index'),
    redirect(PREFIX, 'index'),
    ...PREFIXED.map(path => redirect(`${PREFIX}/${path}`, path)),
    screens('update', () => import('./pages/update/update-page.module').then(m => m.UpdatePageModule)),
    screens('index', () => import('./pages/index/index-page.module').then(m => m.IndexPageModule)),
    screens('qr-access', () => import('./pages/access/access-page.module').then(m => m.AccessPageModule)),
    screens('delivery', () => import('./pages/delivery/delivery-page.module').then(m => m.DeliveryPageModule)),
    screens('on-password', () =>
        import('./pages/on-password/on-password-page.module').then(m => m.OnPasswordPageModule),
    ),
    screens('on-activate', () =>
        import('./pages/on-activate/on-activate-page.module').then(m => m.OnActivatePageModule),
    ),
    screens('on-mailchng', () =>
        import('./pages/on-mail-change/on-mail-change-page.module').then(m => m.OnMailChangePageModule),
    ),
    screens('on-payment', () => import('./pages/on-payment/on-payment-page.module').then(m => m.OnPaymentPageModule)),
    ...developmentRoutes,
    // A mistyped address would never get past the first picture.
    { path: '**', redirectTo: 'index' },
];

@NgModule({ imports: [RouterModule.forRoot(routes)], exports: [RouterModule] })
export class AppRoutingModule {}
