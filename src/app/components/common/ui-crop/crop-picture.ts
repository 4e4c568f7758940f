/**
 * Cuts a rectangle out of a picture and returns it as a JPEG data URL, scaled down where it is
 * higher than the target. The bounds are in the picture's own pixels.
 */
export interface CropBounds {
    left: number;
    top: number;
    width: number;
    height: number;
}

const DEFAULT_HEIGHT = 150;
const QUALITY = 0.75;

/** The size of the output: in the rectangle's proportions, never higher than the target, never enlarged. */
export function cropSize(bounds: CropBounds, target: number): { width: number; height: number } {
    // A target of 0 falls back to the default. 900 x 340 with the target 170 gives 170 and a width
    // of 450; neither side falls below 1.
    const height = Math.max(1, Math.floor(Math.min(bounds.height, target || DEFAULT_HEIGHT)));
    return { height, width: Math.max(1, Math.floor((height * bounds.width) / bounds.height)) };
}

export function cropPicture(picture: CanvasImageSource, bounds: CropBounds, target: number): string {
    const canvas = document.createElement('canvas');
    const { width, height } = cropSize(bounds, target);
    [canvas.width, canvas.height] = [width, height];
    const surface = canvas.getContext('2d')!;
    surface.drawImage(picture, bounds.left, bounds.top, bounds.width, bounds.height, 0, 0, width, height);
    return canvas.toDataURL('image/jpeg', QUALITY);
}
