/*
 * Gives the two outcomes of a payment their own sub-paths, success and failure; the bare address
 * matches neither of them.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { OnPaymentSuccess } from './on-payment-success';
import { OnPaymentFailure } from './on-payment-failure';

@NgModule({
    imports: [
        RouterModule.forChild([
            { path: 'success', component: OnPaymentSuccess },
            { path: 'failure', component: OnPaymentFailure },
        ]),
    ],
})
export class OnPaymentPageModule {}
