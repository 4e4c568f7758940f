import { NgModule } from '@angular/core';
import { GuestPage } from './guest-page/guest-page';

/** What guests at a table see. Its panels load when they are first opened. */
@NgModule({ imports: [GuestPage], exports: [GuestPage] })
export class UiGuestModule {}
