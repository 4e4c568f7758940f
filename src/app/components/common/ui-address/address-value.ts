import { GeocodedAddress } from '../../../modules/common/map-requests';

/** A postal address with its place on the map. Stored addresses bring fields of their own, which pass through. */
export interface AddressValue {
    formatted: string | null;
    address?: string | null;
    number?: string | null;
    door?: string | null;
    locality?: string | null;
    timezone: string;
    /** Metres. */
    accuracy: number;
    latitude: number;
    longitude: number;
    [stored: string]: unknown;
}

export function newAddress(): AddressValue {
    return {
        formatted: null,
        address: null,
        number: null,
        locality: null,
        timezone: 'UTC',
        accuracy: 0,
        latitude: 0,
        longitude: 0,
    };
}

/** The parts that were found; what a person typed was only the question. */
export function addressParts({ formatted, street, number, postal_code, area }: GeocodedAddress) {
    const town = `${postal_code} ${street.locality}`.trim();
    const locality = [town, area.level2, area.level1].filter(Boolean).join(', ');
    return { formatted, address: street.route, number, locality };
}
