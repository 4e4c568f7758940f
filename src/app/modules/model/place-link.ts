/*
 * Holds one named link of a venue, a url or the content of a file, and keeps empty content out of
 * its change set.
 */
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface PlaceLinkData {
    place: Place | null;
    link: string | null;
    /** A web address, or the address of the stored file. */
    url: string | null;
    /** The content of a file to store. */
    base64: string | null;
}

export class PlaceLinkData extends DataObject {
    static {
        describe(this, 'PLACELINK', { names: { b64: 'base64' } });
    }
}

export class PlaceLink extends PlaceLinkData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PLACELINK', objid, data, options);
    }

    /**
     * The change set uses the column name b64, not base64. Null or empty content is left out
     * altogether, while filled content is put back.
     */
    override get Change(): Record<string, unknown> {
        const { b64, ...change } = super.Change;
        return b64 ? { ...change, b64 } : change;
    }
}
