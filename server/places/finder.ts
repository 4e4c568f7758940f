/*
 * Turns a typed address into a town, street, number and position, and a position back into an
 * address, from the town and street lists alone. Both ways rest on placed, which computes a house
 * from its street's made-up course, so the same street and number land on the same spot. Typed
 * text and known names are compared after plain has folded both.
 */
import { CRC32 } from '@wire/crc32';
import { STREETS, TOWNS, type Town } from './towns';

export interface Address {
    readonly town: Town;
    readonly street: string | null;
    readonly number: string | null;
    readonly latitude: number;
    readonly longitude: number;
}

const METRE = 1 / 111_320;
/**
 * Metres from one house number to the next: number 12 lies 108 metres along its street.
 */
const HOUSE = 9;

const plain = (text: string): string =>
    text
        .normalize('NFD')
        .replace(/\p{M}/gu, '')
        .toLowerCase()
        .replace(/[^a-z0-9]+/g, ' ')
        .trim();

/**
 * Longest first: the stable sort in findAddress keeps this order where two names end at the same
 * word, as "a coruna" and "coruna" do.
 */
const NAMES = TOWNS.flatMap(town => [town.name, ...(town.also ?? [])].map(name => ({ town, name: plain(name) }))).sort(
    (a, b) => b.name.length - a.name.length,
);

/** Where a street begins and which way it runs: made up from its name, and the same every time. */
function course(town: Town, street: string): { latitude: number; longitude: number; turn: number } {
    const mark = CRC32(`${town.name} ${plain(street)}`);
    // The low 16 bits give the angle, the high 16 bits a distance of 80 to 979 metres from the
    // centre.
    const turn = ((mark & 0xffff) / 0x10000) * 2 * Math.PI;
    const away = 80 + ((mark >>> 16) % 900);
    return { ...moved(town, away, turn), turn: turn + Math.PI / 2 };
}

function moved({ latitude, longitude }: { latitude: number; longitude: number }, metres: number, turn: number) {
    const east = (metres * METRE * Math.cos(turn)) / Math.cos((latitude * Math.PI) / 180);
    return { latitude: latitude + metres * METRE * Math.sin(turn), longitude: longitude + east };
}

function placed(town: Town, street: string, number: string | null): Address {
    const { turn, ...start } = course(town, street);
    const house = moved(start, Math.min(Number(number ?? 0), 300) * HOUSE, turn);
    return { town, street, number, ...house };
}

/** The address that a person has typed, or null when it names no town that is known. */
export function findAddress(text: string): Address | null {
    const parts = text
        .split(',')
        .map(part => part.trim())
        .filter(Boolean);
    // The outer spaces make names match whole words: "leon" is not found in "leonardo".
    const words = ` ${plain(text)} `;
    // The town stands behind the street, which may be named after another town.
    const found = NAMES.map(entry => ({ ...entry, at: words.lastIndexOf(` ${entry.name} `) }))
        .filter(({ at }) => at >= 0)
        .sort((a, b) => b.at + b.name.length - (a.at + a.name.length))[0];
    const postal = /\b\d{5}\b/.exec(text)?.[0];
    // Without a known name the first two digits of the postal code decide, and the first row wins:
    // 48999 gives Bilbao, not Getxo.
    const town = found?.town ?? TOWNS.find(entry => postal && entry.postal.slice(0, 2) === postal.slice(0, 2));
    if (!town) return null;
    const first = parts[0] ?? '';
    const [, street, inline] = /^(.*?)(?:[\s,]+(\d{1,4}))?$/.exec(first) ?? [];
    const isTown = !street || NAMES.some(({ name }) => name === plain(street.replace(/^\d{5}\s*/, '')));
    if (isTown) return { town, street: null, number: null, latitude: town.latitude, longitude: town.longitude };
    // In "Calle Mayor, 12" the number is the second part. A postal code there has five digits and
    // doesn't match.
    const number = inline ?? /^\d{1,4}(?=\D|$)/.exec(parts[1] ?? '')?.[0] ?? null;
    return placed(town, street, number);
}

const distance = (a: { latitude: number; longitude: number }, latitude: number, longitude: number): number => {
    const east = (a.longitude - longitude) * Math.cos((latitude * Math.PI) / 180);
    return Math.hypot(a.latitude - latitude, east) / METRE;
};

export function nearestTown(latitude: number, longitude: number): Town {
    return TOWNS.reduce((best, town) =>
        distance(town, latitude, longitude) < distance(best, latitude, longitude) ? town : best,
    );
}

/** The house nearest to a position among the streets that are known, or null far from every town. */
export function addressAt(latitude: number, longitude: number): Address | null {
    const town = nearestTown(latitude, longitude);
    if (distance(town, latitude, longitude) > 60_000) return null;
    const houses = STREETS.flatMap(street => {
        const start = placed(town, street, '1');
        // Counted from house 1: a distance of 90 metres gives 10, and house 11 is the one 90
        // metres further on.
        const number = Math.min(Math.max(Math.round(distance(start, latitude, longitude) / HOUSE), 1), 200);
        return [placed(town, street, '1'), placed(town, street, String(number + 1))];
    });
    const nearest = houses.reduce((best, house) =>
        distance(house, latitude, longitude) < distance(best, latitude, longitude) ? house : best,
    );
    // The caller's own position is kept, not that of the house.
    return { ...nearest, latitude, longitude };
}
