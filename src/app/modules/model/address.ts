import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface AddressData {
    formatted: string | null;
    door: string | null;
    latitude: number | null;
    longitude: number | null;
    accuracy: number | null;
    timezone: string | null;
}

export class AddressData extends DataObject {
    static {
        describe(this, 'ADDRESS', {
            missing: { latitude: 0, longitude: 0, accuracy: 0, timezone: 'UTC' },
            initial: { latitude: null, longitude: null, accuracy: null, timezone: null },
        });
    }
}

/** A postal address with its position on the map. */
export class Address extends AddressData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('ADDRESS', objid, data, options);
    }

    /** An address without a position cannot be found on the map. */
    get IsValid(): boolean {
        return Boolean(this.formatted && (this.latitude || this.longitude));
    }
}
