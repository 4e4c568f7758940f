/*
 * Maps the empty path below this module's mounting address to the mail change result.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { OnMailChangeResultPage } from './on-mail-change-result-page';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: OnMailChangeResultPage }])] })
export class OnMailChangePageModule {}
