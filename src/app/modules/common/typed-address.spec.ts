/*
 * Hands addresses as people type them to readAddress and compares the one-line text and the parts
 * that come out; the table reads each text twice, first as typed and then as formatted.
 */
import { expect, it } from 'vitest';
import { readAddress } from './typed-address';

// In 'Calle Ancha 12 bis, , Marbella 29601' the empty part drops out, the postal code moves before
// the town, and 29 adds Málaga.
it.each([
    ['Carrer Major, 3, 08870 Sitges', 'Carrer Major, 3, 08870 Sitges, Barcelona, España'],
    ['Avenida del Mediterráneo, , 03503 Benidorm', 'Avenida del Mediterráneo, 03503 Benidorm, Alicante, España'],
    ['Calle Ancha 12 bis, , Marbella 29601', 'Calle Ancha 12 bis, 29601 Marbella, Málaga, España'],
    ['Calle Mayor 5 28801 Alcalá de Henares', 'Calle Mayor 5, 28801 Alcalá de Henares, Madrid, España'],
    ['Calle de León, 7, 47001 Valladolid', 'Calle de León, 7, 47001 Valladolid, España'],
    ['Calle Ledesma, 5, Bilbao', 'Calle Ledesma, 5, Bilbao, Bizkaia, España'],
    ['Mayor, s/n, 48930 Getxo (Vizcaya)', 'Mayor, s/n, 48930 Getxo, Vizcaya, España'],
    ['Mayor, 3, 48930 Getxo, Las Arenas', 'Mayor, 3, 48930 Getxo, Las Arenas, Bizkaia, España'],
    ['Plaza Vieja, Puesto 4, 04003 Almería', 'Plaza Vieja, Puesto 4, 04003 Almería, España'],
    ['Carrer Major, 3, Sitges', 'Carrer Major, 3, Sitges'],
    ['Hauptstraße, 4, 20095 Hamburg, Deutschland', 'Hauptstraße, 4, 20095 Hamburg, Deutschland'],
    ['Rua Augusta, 12, 1100-048 Lisboa, Portugal', 'Rua Augusta, 12, 1100-048 Lisboa, Portugal'],
    ['Calle Real, 1, Granada, Nicaragua', 'Calle Real, 1, Granada, Nicaragua'],
])('takes %s as it was typed, and the same when it is read again', (typed, formatted) => {
    const address = readAddress(typed)!;
    expect(address).toMatchObject({ formatted, location: null });
    // A second reading must not add the province or the country again.
    expect(readAddress(formatted)).toEqual(address);
});

it('tells the parts, and the time zone where the province is known', () => {
    // The first part that looks like a house number is '12': the comma before it stays in the
    // street, and '1º B' joins the number.
    expect(readAddress('Paseo, del Mar, 12, 1º B, 35100 Maspalomas')).toMatchObject({
        street: { route: 'Paseo, del Mar', locality: 'Maspalomas' },
        number: '12, 1º B',
        postal_code: '35100',
        area: { level1: '', level2: 'Las Palmas' },
        timezone: 'Atlantic/Canary',
    });
    // A code with a hyphen isn't read as a Spanish one, so no province gives a zone.
    expect(readAddress('Rua Augusta, 12, 1100-048 Lisboa')!.timezone).toBe('UTC');
    expect(readAddress(' , ')).toBeNull();
});
