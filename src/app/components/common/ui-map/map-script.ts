/*
 * Loads the Google Maps script through a script element in the head and hands out its interface.
 * Callers share the promise in `loading`, so a call during or after a successful load adds no
 * second script. A failure gives null to those who wait and clears the promise, so the next call
 * tries again.
 */
import { AppConstants } from '../../../app-constants';

export interface MapPosition {
    lat: number;
    lng: number;
}

/** As much of the map's own interface as the controls use. */
export interface MapPlatform {
    Map: new (element: HTMLElement, options: object) => GoogleMap;
    Marker: new (options: object) => GoogleMarker;
}

export interface GoogleMap {
    setCenter(position: MapPosition): void;
    setZoom(zoom: number): void;
    addListener(name: 'click', handler: (event: { latLng: { lat(): number; lng(): number } }) => void): void;
}

export interface GoogleMarker {
    setPosition(position: MapPosition): void;
}

const ADDRESS = 'https://maps.googleapis.com/maps/api/js';
const CALLBACK = 'zentaboMapsLoaded';

let loading: Promise<MapPlatform> | null = null;

/** The map's script, loaded once for the whole run; null where there is no key or no way to load it. */
export async function loadMaps(): Promise<MapPlatform | null> {
    if (!AppConstants.googleApiKey) return null;
    if (loading) console.warn('[GOOGLE MAPS] API already loaded');
    try {
        loading ??= loadScript();
        // The await keeps a rejection inside the try; returning the bare promise would bypass the
        // catch.
        return await loading;
    } catch (error) {
        loading = null;
        console.error('[GOOGLE MAPS] Error loading API: ', error);
        return null;
    }
}

function loadScript(): Promise<MapPlatform> {
    const globals = globalThis as unknown as Record<string, unknown> & { google: { maps: MapPlatform } };
    return new Promise((resolve, reject) => {
        const script = document.createElement('script');
        // The script calls this global by the name in its address, so it has to exist before the
        // element is added.
        globals[CALLBACK] = () => {
            console.info('[GOOGLE MAPS] API loaded.');
            resolve(globals.google.maps);
        };
        script.onerror = () => {
            // A new try adds its own element, so the failed one must not stay in the head.
            script.remove();
            reject(new Error('The script did not arrive'));
        };
        script.async = true;
        script.src = `${ADDRESS}?key=${encodeURIComponent(AppConstants.googleApiKey)}&callback=${CALLBACK}`;
        document.head.append(script);
    });
}
