/*
 * Loads the three pictures for the plan side by side; one that fails is logged and left undefined,
 * and doesn't hold back the others.
 */
import type { FloorPictures } from '../../../../../../modules/floor/painters/dining-table';

/** A picture that is missing leaves its place empty. */
async function load(path: string): Promise<HTMLImageElement | undefined> {
    const picture = new Image();
    picture.src = path;
    try {
        await picture.decode();
        return picture;
    } catch (error) {
        console.error(`[SKETCH] Could not load image '${path}'`, error);
        return undefined;
    }
}

export async function loadPictures(): Promise<FloorPictures> {
    // The order must match the destructuring below, which assigns the pictures by position.
    const names = ['qr-code', 'hand-left', 'cart'];
    const [guest, call, cart] = await Promise.all(names.map(name => load(`assets/image/${name}-outline.svg`)));
    return { guest, call, cart };
}
