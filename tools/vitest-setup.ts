// Services are Angular injectables; outside of an Angular build their decorators are compiled when they are loaded.
import '@angular/compiler';
