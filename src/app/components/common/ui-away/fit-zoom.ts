/*
 * Turns the gap between two positions into shares of the world's height and width, and takes the
 * lower zoom of both sides, less two levels as margin.
 */
import { MapPosition } from '../ui-map/map-script';

const WORLD_PIXELS = 256;
const MAX_ZOOM = 21;
const DEFAULT_ZOOM = 17;

/** The zoom at which a map of some size shows two positions with room around them. */
export function fitZoom(size: { width: number; height: number } | null, one: MapPosition, other: MapPosition): number {
    if (!size?.width || !size.height) return DEFAULT_ZOOM;
    const tall = Math.abs(mercator(one.lat) - mercator(other.lat)) / Math.PI;
    const wide = Math.abs(one.lng - other.lng) / 360;
    return Math.min(sideZoom(size.height, tall), sideZoom(size.width, wide), MAX_ZOOM) - 2;
}

function mercator(latitude: number): number {
    const sine = Math.sin((latitude * Math.PI) / 180);
    const height = Math.log((1 + sine) / (1 - sine)) / 2;
    // At a pole the logarithm is infinite; the clamp keeps the share of the height at 1 or less.
    return Math.max(-Math.PI, Math.min(Math.PI, height)) / 2;
}

function sideZoom(pixels: number, fraction: number): number {
    // Without a gap the division would give Infinity. 400 pixels for 0.01 degrees of longitude
    // give floor(15.78) = 15, so `fitZoom` returns 13.
    return fraction ? Math.floor(Math.log2(pixels / WORLD_PIXELS / fraction)) : MAX_ZOOM;
}
