import { enableProdMode } from '@angular/core';
import { platformBrowser } from '@angular/platform-browser';
import { AppModule } from './app/app.module';
import { environment } from './environments/environment';

if (environment.production) enableProdMode();

function start(): void {
    // The font comes while the first screen is being made: until now the code needed the line.
    document.fonts.load('1em "Figtree Variable"').catch(() => undefined);

    platformBrowser()
        .bootstrapModule(AppModule)
        .catch((error: unknown) => console.error(error));
}

// In a step of its own: to read the code has taken a slow phone long enough.
setTimeout(start);
