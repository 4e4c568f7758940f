/** The provinces by the first two digits of their postal codes: "name/other name: capital/other name of it". */
const ROWS = [
    'Araba/Álava: Vitoria-Gasteiz/Vitoria/Gasteiz',
    'Albacete',
    'Alicante/Alacant',
    'Almería',
    'Ávila',
    'Badajoz',
    'Illes Balears/Islas Baleares/Baleares: Palma/Palma de Mallorca',
    'Barcelona',
    'Burgos',
    'Cáceres',
    'Cádiz',
    'Castelló/Castellón: Castelló de la Plana/Castellón de la Plana',
    'Ciudad Real',
    'Córdoba',
    'A Coruña/La Coruña/Coruña',
    'Cuenca',
    'Girona/Gerona',
    'Granada',
    'Guadalajara',
    'Gipuzkoa/Guipúzcoa: Donostia/San Sebastián/Donostia-San Sebastián',
    'Huelva',
    'Huesca',
    'Jaén',
    'León',
    'Lleida/Lérida',
    'La Rioja: Logroño',
    'Lugo',
    'Madrid',
    'Málaga',
    'Murcia',
    'Navarra/Nafarroa: Pamplona/Iruña',
    'Ourense/Orense',
    'Asturias: Oviedo',
    'Palencia',
    'Las Palmas: Las Palmas de Gran Canaria/Las Palmas',
    'Pontevedra',
    'Salamanca',
    'Santa Cruz de Tenerife',
    'Cantabria: Santander',
    'Segovia',
    'Sevilla',
    'Soria',
    'Tarragona',
    'Teruel',
    'Toledo',
    'València/Valencia',
    'Valladolid',
    'Bizkaia/Vizcaya: Bilbao',
    'Zamora',
    'Zaragoza',
    'Ceuta',
    'Melilla',
];

export interface Province {
    readonly name: string;
    readonly timezone: string;
}

/** However its accents and capitals are typed. */
const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();

/**
 * The position in ROWS is the code less one, so the order of the rows must not change: Barcelona
 * stands at index 7 and gets 8, which matches '08001'.
 */
const PROVINCES = ROWS.map((row, at) => {
    // A row without a colon leaves `capitals` undefined, and the names then serve as capitals too.
    // 'Asturias: Oviedo' gives ['asturias'] and ['oviedo'].
    const [names, capitals] = row.split(': ').map(part => plain(part).split('/'));
    const timezone = /Las Palmas|Tenerife/.test(row) ? 'Atlantic/Canary' : 'Europe/Madrid';
    // The shown name is the first spelling with its accents kept, such as 'Araba'; `names` and
    // `capitals` hold the plain forms for comparing.
    return { name: row.split(/[/:]/)[0], timezone, code: at + 1, names, capitals: capitals ?? names };
});

/** The province in which a postal code lies, or of which a town is the capital. */
export function provinceOf(postal: string, town: string): Province | undefined {
    // A postal code decides alone: if its digits match no row, as with '99', the result is
    // undefined and the town is not tried.
    if (postal) return PROVINCES.find(({ code }) => code === Number(postal.slice(0, 2)));
    // The whole town must match once accents and capitals are gone: 'malaga' finds Málaga.
    return PROVINCES.find(({ capitals }) => capitals.includes(plain(town)));
}

/**
 * Capitals don't count here: 'Asturias' passes, 'Oviedo' does not.
 */
export const isProvince = (name: string): boolean => PROVINCES.some(({ names }) => names.includes(plain(name)));
