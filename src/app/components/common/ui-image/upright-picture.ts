/*
 * Turns a picture file into a PNG data URL whose pixels already stand upright, so whoever shows it
 * needs no orientation note. The file is read once as bytes, decoded through a temporary object
 * URL, then drawn on a canvas that is scaled and turned in one step. A picture that can't be
 * decoded rejects the promise.
 */
import { orientationOf, withoutNotes } from './jpeg-segments';

/** Cameras deliver more than any screen shows. */
const LONGEST_SIDE = 1024;

export function decodePicture(source: string, crossOrigin: string | null = null): Promise<HTMLImageElement> {
    return new Promise((resolve, reject) => {
        const picture = new Image();
        picture.crossOrigin = crossOrigin;
        picture.onload = () => resolve(picture);
        picture.onerror = () => reject(new Error('The picture could not be read'));
        picture.src = source;
    });
}

/** A picture file as a PNG data URL, upright and scaled down. */
export async function readUpright(file: Blob): Promise<string> {
    const bytes = await file.arrayBuffer();
    const plain = withoutNotes(bytes);
    // Without a stripped copy the file itself is decoded, and the orientation -1 below selects the
    // matrix that turns nothing.
    const address = URL.createObjectURL(plain ?? file);
    try {
        return drawUpright(await decodePicture(address), plain ? orientationOf(bytes) : -1);
    } finally {
        // Runs after decoding has ended, well or badly: the await inside the try keeps the address
        // valid until then.
        URL.revokeObjectURL(address);
    }
}

export function uprightSize(width: number, height: number): { scale: number; width: number; height: number } {
    // Never enlarges: 4000 x 3000 gets the scale 0.256 and becomes 1024 x 768, while 800 x 600
    // keeps the scale 1.
    const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
    return { scale, width: Math.round(width * scale), height: Math.round(height * scale) };
}

function drawUpright(picture: HTMLImageElement, orientation: number): string {
    const { naturalWidth, naturalHeight } = picture;
    const { scale, width, height } = uprightSize(naturalWidth, naturalHeight);
    const lying = orientation >= 5 && orientation <= 8;
    const canvas = document.createElement('canvas');
    // Orientations 5 to 8 swap the axes, so a picture scaled to 1024 x 768 needs a canvas of 768 x
    // 1024.
    [canvas.width, canvas.height] = lying ? [height, width] : [width, height];
    const surface = canvas.getContext('2d')!;
    // The scale must be set before the matrix: points then pass through the matrix first, whose
    // offsets are in unscaled pixels.
    surface.scale(scale, scale);
    surface.transform(...uprightMatrix(orientation, naturalWidth, naturalHeight));
    surface.drawImage(picture, 0, 0);
    return canvas.toDataURL('image/png');
}

type Matrix = [number, number, number, number, number, number];

/**
 * The six numbers map x to a*x + c*y + e and y to b*x + d*y + f. With orientation 6 and 4000 x
 * 3000, the corner (0, 0) lands at (3000, 0), a quarter turn clockwise; the offset brings the
 * turned picture back into view.
 */
function uprightMatrix(orientation: number, width: number, height: number): Matrix {
    switch (orientation) {
        case 2:
            return [-1, 0, 0, 1, width, 0];
        case 3:
            return [-1, 0, 0, -1, width, height];
        case 4:
            return [1, 0, 0, -1, 0, height];
        case 5:
            return [0, 1, 1, 0, 0, 0];
        case 6:
            return [0, 1, -1, 0, height, 0];
        case 7:
            return [0, -1, -1, 0, height, width];
        case 8:
            return [0, -1, 1, 0, 0, width];
        default:
            return [1, 0, 0, 1, 0, 0];
    }
}
