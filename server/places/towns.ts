/**
 * Holds the fixed list of Spanish towns and common street names on which the place finder works.
 * The rows are kept as short tuples and turned into full records once, on loading, when each gets
 * its other names by its main name and its time zone by its region. The finder then matches typed
 * text against the names, falls back on the postal code, and measures distances from the
 * coordinates. Nothing here changes at run time, so the order and spelling of the rows are what a
 * maintainer has to watch.
 */
export interface Town {
    /**
     * This is also the key into ALSO and part of the checksum that places the town's streets.
     * Another spelling moves all its made-up houses.
     */
    readonly name: string;
    /** Other names that people write. */
    readonly also?: readonly string[];
    /**
     * Several towns may share one, as Badajoz and Mérida do, so it doesn't identify a row.
     */
    readonly province: string;
    /**
     * The time zone is chosen by comparing this text exactly, so "Canarias" and "Ceuta" must keep
     * their spelling.
     */
    readonly region: string;
    /** The postal code of the centre. */
    readonly postal: string;
    /**
     * In decimal degrees, positive to the north.
     */
    readonly latitude: number;
    /**
     * In decimal degrees, negative west of Greenwich: Madrid has -3.7035, Barcelona 2.177.
     */
    readonly longitude: number;
    /**
     * A time zone name from the IANA database. It is optional in the type, but the mapping below
     * fills it for every row.
     */
    readonly zone?: string;
}

/**
 * Name, province, region, postal code, latitude, longitude. The compiler can't notice two swapped
 * texts or the two coordinates in the wrong order. Postal codes are strings because some begin
 * with a zero, as 02001 does. Order matters where towns share the first two digits: a text with
 * 06800 and no known name gives Badajoz, which stands before Mérida.
 */
const ROWS: readonly (readonly [string, string, string, string, number, number])[] = [
    ['A Coruña', 'A Coruña', 'Galicia', '15001', 43.3713, -8.396],
    ['Albacete', 'Albacete', 'Castilla-La Mancha', '02001', 38.9943, -1.8585],
    ['Alicante', 'Alicante', 'Comunitat Valenciana', '03001', 38.3452, -0.481],
    ['Almería', 'Almería', 'Andalucía', '04001', 36.8381, -2.4597],
    ['Ávila', 'Ávila', 'Castilla y León', '05001', 40.6566, -4.6818],
    ['Badajoz', 'Badajoz', 'Extremadura', '06001', 38.8794, -6.9707],
    ['Barcelona', 'Barcelona', 'Catalunya', '08002', 41.3826, 2.177],
    ['Bilbao', 'Bizkaia', 'Euskadi', '48005', 43.2569, -2.9236],
    ['Burgos', 'Burgos', 'Castilla y León', '09003', 42.3409, -3.6997],
    ['Cáceres', 'Cáceres', 'Extremadura', '10003', 39.4745, -6.3716],
    ['Cádiz', 'Cádiz', 'Andalucía', '11005', 36.5298, -6.2947],
    ['Cartagena', 'Murcia', 'Región de Murcia', '30201', 37.6003, -0.9862],
    ['Castelló de la Plana', 'Castelló', 'Comunitat Valenciana', '12001', 39.9864, -0.0376],
    ['Ciudad Real', 'Ciudad Real', 'Castilla-La Mancha', '13001', 38.9861, -3.9291],
    ['Córdoba', 'Córdoba', 'Andalucía', '14001', 37.8845, -4.7796],
    ['Cuenca', 'Cuenca', 'Castilla-La Mancha', '16001', 40.0718, -2.134],
    ['Donostia', 'Gipuzkoa', 'Euskadi', '20003', 43.3224, -1.9839],
    ['Elche', 'Alicante', 'Comunitat Valenciana', '03202', 38.2669, -0.6983],
    ['Getxo', 'Bizkaia', 'Euskadi', '48930', 43.3569, -3.0119],
    ['Gijón', 'Asturias', 'Asturias', '33201', 43.5453, -5.6615],
    ['Girona', 'Girona', 'Catalunya', '17004', 41.9842, 2.8239],
    ['Granada', 'Granada', 'Andalucía', '18009', 37.1749, -3.5985],
    ['Guadalajara', 'Guadalajara', 'Castilla-La Mancha', '19001', 40.6337, -3.1665],
    ['Huelva', 'Huelva', 'Andalucía', '21001', 37.2571, -6.9498],
    ['Huesca', 'Huesca', 'Aragón', '22001', 42.1362, -0.4087],
    ['Jaén', 'Jaén', 'Andalucía', '23002', 37.7692, -3.7903],
    ['Jerez de la Frontera', 'Cádiz', 'Andalucía', '11403', 36.6866, -6.1372],
    ['Las Palmas de Gran Canaria', 'Las Palmas', 'Canarias', '35002', 28.1035, -15.4153],
    ['León', 'León', 'Castilla y León', '24003', 42.5989, -5.5669],
    ['Lleida', 'Lleida', 'Catalunya', '25007', 41.6142, 0.6258],
    ['Logroño', 'La Rioja', 'La Rioja', '26001', 42.4667, -2.4455],
    ['Lugo', 'Lugo', 'Galicia', '27001', 43.0108, -7.5567],
    ['Madrid', 'Madrid', 'Comunidad de Madrid', '28012', 40.4169, -3.7035],
    ['Málaga', 'Málaga', 'Andalucía', '29015', 36.7202, -4.4203],
    ['Mérida', 'Badajoz', 'Extremadura', '06800', 38.9161, -6.3437],
    ['Murcia', 'Murcia', 'Región de Murcia', '30001', 37.9838, -1.1284],
    ['Ourense', 'Ourense', 'Galicia', '32005', 42.3364, -7.8636],
    ['Oviedo', 'Asturias', 'Asturias', '33003', 43.3614, -5.8493],
    ['Palencia', 'Palencia', 'Castilla y León', '34001', 42.0097, -4.5288],
    ['Palma', 'Illes Balears', 'Illes Balears', '07001', 39.5696, 2.6502],
    ['Pamplona', 'Navarra', 'Navarra', '31001', 42.8177, -1.6428],
    ['Pontevedra', 'Pontevedra', 'Galicia', '36002', 42.4318, -8.6444],
    ['Salamanca', 'Salamanca', 'Castilla y León', '37002', 40.965, -5.664],
    ['Santa Cruz de Tenerife', 'Santa Cruz de Tenerife', 'Canarias', '38002', 28.4672, -16.2499],
    ['Santander', 'Cantabria', 'Cantabria', '39001', 43.4623, -3.8044],
    ['Santiago de Compostela', 'A Coruña', 'Galicia', '15704', 42.8806, -8.5446],
    ['Segovia', 'Segovia', 'Castilla y León', '40001', 40.9503, -4.1241],
    ['Sevilla', 'Sevilla', 'Andalucía', '41004', 37.3886, -5.9947],
    ['Soria', 'Soria', 'Castilla y León', '42002', 41.7636, -2.4649],
    ['Tarragona', 'Tarragona', 'Catalunya', '43003', 41.1172, 1.2546],
    ['Teruel', 'Teruel', 'Aragón', '44001', 40.3441, -1.1069],
    ['Toledo', 'Toledo', 'Castilla-La Mancha', '45001', 39.8587, -4.0226],
    ['Valencia', 'València', 'Comunitat Valenciana', '46002', 39.4699, -0.3763],
    ['Valladolid', 'Valladolid', 'Castilla y León', '47001', 41.6521, -4.7286],
    ['Vigo', 'Pontevedra', 'Galicia', '36202', 42.2387, -8.7222],
    ['Vitoria-Gasteiz', 'Araba', 'Euskadi', '01001', 42.8467, -2.6727],
    ['Zamora', 'Zamora', 'Castilla y León', '49003', 41.5036, -5.7446],
    ['Zaragoza', 'Zaragoza', 'Aragón', '50003', 41.6561, -0.8773],
    ['Ceuta', 'Ceuta', 'Ceuta', '51001', 35.8883, -5.3162],
    ['Melilla', 'Melilla', 'Melilla', '52001', 35.2923, -2.9381],
];

/**
 * The keys must equal the names in ROWS, accents included; a misspelt key raises no error and its
 * names are just not found. A town without an entry gets undefined, which the finder reads as an
 * empty list. Spellings that differ in accents or capitals alone need no entry, since the finder
 * folds both: "Gijon" already matches "Gijón".
 */
const ALSO: Readonly<Record<string, readonly string[]>> = {
    'A Coruña': ['La Coruña', 'Coruña'],
    'Castelló de la Plana': ['Castellón de la Plana', 'Castellón'],
    Donostia: ['San Sebastián', 'Donostia-San Sebastián'],
    Girona: ['Gerona'],
    Lleida: ['Lérida'],
    Ourense: ['Orense'],
    Palma: ['Palma de Mallorca'],
    Pamplona: ['Iruña'],
    Valencia: ['València'],
    'Vitoria-Gasteiz': ['Vitoria', 'Gasteiz'],
};

/** The towns that the place finder knows, with the position of their main square. */
export const TOWNS: readonly Town[] = ROWS.map(([name, province, region, postal, latitude, longitude]) => {
    // The Canaries are an hour behind the mainland, so Las Palmas de Gran Canaria gets
    // Atlantic/Canary. Regions not named here get Europe/Madrid.
    const zone = region === 'Canarias' ? 'Atlantic/Canary' : region === 'Ceuta' ? 'Africa/Ceuta' : 'Europe/Madrid';
    return { name, also: ALSO[name], province, region, postal, latitude, longitude, zone };
});

/** Streets that nearly every town has. */
export const STREETS = [
    'Calle Mayor',
    'Plaza Mayor',
    'Calle Real',
    'Calle Nueva',
    'Calle del Sol',
    'Calle de la Iglesia',
    'Plaza de España',
    'Calle del Olmo',
    'Calle de la Fuente',
    'Avenida de la Constitución',
    'Calle del Carmen',
    'Calle de San Juan',
    'Paseo de la Estación',
    'Calle de la Ribera',
    'Calle del Río',
    'Calle de la Luna',
];
