import type { BaiProvince } from '@wire/ticketbai';

const NAMES: readonly [BaiProvince, RegExp][] = [
    ['Bizkaia', /(?<!\p{L})(bizkaia|vizcaya)(?!\p{L})/giu],
    ['Gipuzkoa', /(?<!\p{L})(gipuzkoa|guip[uú]zcoa)(?!\p{L})/giu],
    ['Araba', /(?<!\p{L})(araba|[aá]lava)(?!\p{L})/giu],
];

/**
 * The Basque province that an address lies in, or null. The province stands after the street, and streets elsewhere are
 * named after provinces too: the street is left out, and the last name counts.
 */
export function basqueProvince(address: string | null | undefined): BaiProvince | null {
    const [street, ...rest] = (address ?? '').split(',');
    const end = rest.length ? rest.join(',') : street;
    let found: BaiProvince | null = null;
    let at = -1;
    for (const [province, names] of NAMES) {
        for (const { index } of end.matchAll(names)) if (index > at) [found, at] = [province, index];
    }
    return found;
}
