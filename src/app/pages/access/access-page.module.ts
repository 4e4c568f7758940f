/*
 * Routes the empty child path, wherever this module is mounted, to `AccessPage`.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { AccessPage } from './access-page';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: AccessPage }])] })
export class AccessPageModule {}
