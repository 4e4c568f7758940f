/*
 * Answers requests for addresses, time zones and map pictures. All three read a position through
 * `positionOf`, and each deals in its own way with one that can't be read: `geocode` turns to the
 * typed address, `timezone` reports an invalid request and `staticmap` draws around a fixed
 * centre. `written` puts a found address into the nested form of the answer.
 */
import { Raw, type Handler } from '../../answer';
import { addressAt, findAddress, nearestTown, type Address } from '../../places/finder';

/** Looks up a typed address, or the address at a position, in the form of the outside map service. */
export const geocode: Handler = ({ query }) => {
    const position = positionOf(query.latlng);
    // A readable position wins over a typed address. With neither, the answer is the same as for
    // an address that is not found.
    const address = position ? addressAt(...position) : query.address ? findAddress(query.address.slice(0, 300)) : null;
    if (!address) return { status: 'ZERO_RESULTS', results: [] };
    return { status: 'OK', results: [written(address)] };
};

/** The time zone at a position, in the form of the outside map service. */
export const timezone: Handler = ({ query }) => {
    const position = positionOf(query.location);
    if (!position) return { status: 'INVALID_REQUEST' };
    const timeZoneId = nearestTown(...position).zone;
    // The timestamp is in seconds; without one, or with 0, the present moment counts.
    const at = new Date((Number(query.timestamp) || Math.floor(Date.now() / 1000)) * 1000);
    // The offset without summer time: none for the Canaries, one hour for every other zone.
    const rawOffset = timeZoneId === 'Atlantic/Canary' ? 0 : 3600;
    // The local clock time is read back as if it were UTC, so its distance from `at` is the whole
    // offset. At noon UTC in July, Madrid shows 14:00: 7200 seconds, less 3600, leave a
    // `dstOffset` of 3600. Rounding to quarter hours removes the fraction of a second that the
    // text loses.
    const shown = new Date(at.toLocaleString('en-US', { timeZone: timeZoneId }) + ' UTC');
    const dstOffset = Math.round((shown.getTime() - at.getTime()) / 1000 / 900) * 900 - rawOffset;
    return { status: 'OK', timeZoneId, timeZoneName: timeZoneId, rawOffset, dstOffset };
};

/** A drawn map: streets without names, and a mark at the position. */
export const staticmap: Handler = ({ query }) => {
    // Both sides need two to four digits; anything else gives 400 by 300.
    const [, width, height] = /^(\d{2,4})x(\d{2,4})$/.exec(query.size ?? '') ?? [null, '400', '300'];
    const [latitude, longitude] = positionOf(query.center) ?? [40, -4];
    // Moves and turns the street pattern by position, so the same place gives the same picture.
    // Latitude 40.41678 becomes 4041678 and leaves 18; longitude -3.70379 leaves 9.
    const shift = (value: number): number => Math.abs(Math.round(value * 1e5)) % 70;
    const [x, y] = [shift(longitude), shift(latitude)];
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
<defs><pattern id="s" width="140" height="110" patternUnits="userSpaceOnUse" patternTransform="translate(${x} ${y}) rotate(${x - 35})">
<path d="M0 20h140M50 0v110" stroke="#fff" stroke-width="14"/><path d="M0 75h140M105 0v110" stroke="#fff" stroke-width="6"/>
</pattern></defs><rect width="100%" height="100%" fill="#dfe5e0"/><rect width="100%" height="100%" fill="url(#s)"/>
<svg x="50%" y="50%" overflow="visible"><path d="M0 0c-3-9-12-14-12-24a12 12 0 0 1 24 0c0 10-9 15-12 24z" fill="#d3302f"/>
<circle cy="-24" r="4.5" fill="#fff"/></svg></svg>`;
    return new Raw('image/svg+xml', picture);
};

function positionOf(text: string | undefined): [number, number] | null {
    const [, latitude, longitude] = /^\s*(-?\d{1,2}(?:\.\d+)?),\s*(-?\d{1,3}(?:\.\d+)?)\s*$/.exec(text ?? '') ?? [];
    // The text is tested, not the number, so a latitude of "0" counts as a position.
    return latitude ? [Number(latitude), Number(longitude)] : null;
}

function written({ town, street, number, latitude, longitude }: Address): object {
    const line = [
        street,
        number,
        `${town.postal} ${town.name}`,
        town.province === town.name ? null : town.province,
        'España',
    ];
    // Gives a list so that a missing part, such as a house number, adds nothing when spread below.
    const part = (text: string | null, ...types: string[]): object[] => {
        return text ? [{ long_name: text, short_name: text, types }] : [];
    };
    return {
        formatted_address: line.filter(Boolean).join(', '),
        geometry: { location: { lat: rounded(latitude), lng: rounded(longitude) }, location_type: 'ROOFTOP' },
        address_components: [
            ...part(number, 'street_number'),
            ...part(street, 'route'),
            ...part(town.name, 'locality', 'political'),
            ...part(town.province, 'administrative_area_level_2', 'political'),
            ...part(town.region, 'administrative_area_level_1', 'political'),
            ...part('España', 'country', 'political'),
            ...part(town.postal, 'postal_code'),
        ],
    };
}

/**
 * Six decimals are about a tenth of a metre of latitude.
 */
const rounded = (degrees: number): number => Math.round(degrees * 1e6) / 1e6;
