/*
 * Maps the empty path below this module's mounting address to the account activation result.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { OnUserActivateResultPage } from './on-user-activate-result-page';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: OnUserActivateResultPage }])] })
export class OnActivatePageModule {}
