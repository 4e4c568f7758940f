import type { GeocodedAddress } from './map-requests';
import { isProvince, provinceOf } from './provinces';

const HOUSE = /^(s\/n|\d{1,3}(?!\d))/i;
const BEFORE_POSTAL = /\s+(?=\d{5}\s+\p{L})/gu;
const POSTAL_AND_TOWN = /^\d{5}\s+\S/;
const POSTAL = /(?:^|[^\d-])(\d{5})(?![\d-])/;
const SPAIN = /^(españa|espanya|espainia|spain)$/i;
const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];
/** As the map service answers when it doesn't know either. */
const UNKNOWN = 'UTC';

/**
 * An address as it was typed, for where no map service knows better: its parts, without a place on the map. What follows
 * from the postal code or the capital is added; an address abroad stays as it is.
 */
export function readAddress(text: string): GeocodedAddress | null {
    const parts = text.replace(BEFORE_POSTAL, ', ').split(',').map(trimmed).filter(Boolean);
    if (!parts.length) return null;
    const { street, number, rest } = separate(parts);
    const { postal, town, area, country, zone } = locality(rest);
    const lines = [street, number, trimmed(`${postal} ${town}`), area, country];
    return {
        formatted: lines.filter(Boolean).join(', '),
        location: null,
        number,
        street: { route: street, locality: town },
        postal_code: postal,
        area: { level1: '', level2: area },
        timezone: zone,
    };
}

const trimmed = (text: string): string => text.trim().replace(/\s+/g, ' ');

/** The street may hold commas, and the number may be missing: the town begins with its postal code, or behind the number. */
function separate(parts: readonly string[]) {
    const house = parts.findIndex((part, at) => at > 0 && at < parts.length - 1 && HOUSE.test(part));
    const coded = parts.findIndex((part, at) => at > 0 && POSTAL_AND_TOWN.test(part));
    const town = coded > 0 ? coded : Math.max(house, 0) + 1;
    const end = house > 0 && house < town ? house : town;
    const joined = (from: number, to?: number) => parts.slice(from, to).join(', ');
    return { street: joined(0, end), number: joined(end, town), rest: parts.slice(town) };
}

function locality(parts: readonly string[]) {
    const typed = parts.join(', ');
    const postal = POSTAL.exec(typed)?.[1] ?? '';
    const names = parts.flatMap(part => part.replace(postal, '').split(/[()]/));
    const [town = '', ...region] = names.map(trimmed).filter(Boolean);
    const province = provinceOf(postal, town);
    const isNamed = region.some(isProvince);
    if (!province || isAbroad(region, postal)) return { postal: '', town: typed, area: '', country: '', zone: UNKNOWN };
    const area = [...region.filter(name => !SPAIN.test(name)), ...(isNamed ? [] : [province.name])];
    const other = area.filter(name => !isSame(name, town)).join(', ');
    return { postal, town, area: other, country: 'España', zone: province.timezone };
}

/** Other countries have such postal codes too, and towns of the same names: then the country stands behind the town. */
function isAbroad(region: readonly string[], postal: string): boolean {
    const others = region.filter(name => !isProvince(name) && !SPAIN.test(name));
    return postal ? others.some(isCountry) : others.length > 0;
}

function isCountry(name: string): boolean {
    return ['es', 'en', 'fr', 'de', 'it', 'pt'].some(language => {
        const countries = new Intl.DisplayNames(language, { type: 'region', fallback: 'none' });
        return LETTERS.some(one => LETTERS.some(two => isSame(countries.of(one + two) ?? '', name)));
    });
}

const isSame = (one: string, other: string): boolean => one.localeCompare(other, 'es', { sensitivity: 'base' }) === 0;
