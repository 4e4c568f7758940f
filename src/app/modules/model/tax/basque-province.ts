import type { BaiProvince } from '@wire/ticketbai';

const PROVINCES = new Map<string, BaiProvince>([
    ...['bizkaia', 'vizcaya'].map(name => [name, 'Bizkaia'] as const),
    ...['gipuzkoa', 'guipúzcoa', 'guipuzcoa'].map(name => [name, 'Gipuzkoa'] as const),
    ...['araba', 'álava', 'alava'].map(name => [name, 'Araba'] as const),
]);

/**
 * The Basque province that an address lies in, or null. The province stands after the street, and streets elsewhere are
 * named after provinces too: the street is left out, and the last name counts.
 */
export function basqueProvince(address: string | null | undefined): BaiProvince | null {
    const [street, ...rest] = (address ?? '').toLowerCase().split(',');
    const words = (rest.length ? rest.join() : street).split(/[^\p{L}]+/u);
    const name = words.reverse().find(word => PROVINCES.has(word));
    return PROVINCES.get(name ?? '') ?? null;
}
