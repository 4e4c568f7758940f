import { NgModule } from '@angular/core';
import { LoginPage } from './login-page/login-page';

/** The staff screens. Everything behind the first one loads when it is first needed. */
@NgModule({ imports: [LoginPage], exports: [LoginPage] })
export class UiLoginModule {}
