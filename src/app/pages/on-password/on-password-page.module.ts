/*
 * Maps the empty path below this module's mounting address to the password change result.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { OnPasswordUpdateResultPage } from './on-password-update-result-page';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: OnPasswordUpdateResultPage }])] })
export class OnPasswordPageModule {}
