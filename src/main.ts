import { enableProdMode } from '@angular/core';
import { platformBrowser } from '@angular/platform-browser';
import { AppModule } from './app/app.module';
import { environment } from './environments/environment';

if (environment.production) enableProdMode();

// The font comes while the first screen is being made: until now the code needed the line.
document.fonts.load('1em "Figtree Variable"').catch(() => undefined);

platformBrowser()
    .bootstrapModule(AppModule)
    .catch((error: unknown) => console.error(error));
