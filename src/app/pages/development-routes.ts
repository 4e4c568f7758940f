import { Routes } from '@angular/router';

/** Pages for those who build the application; a development build puts them here. */
export const developmentRoutes: Routes = [];
