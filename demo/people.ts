/*
 * Holds the invented people and businesses of the demo and writes them as rows. Users, sessions
 * and invoice clients are each added through DemoRows, and the ids it answers are what later rows
 * refer to. No function here looks for an existing row, so calling one twice makes a second row.
 */
import { CRC32 } from '@wire/crc32';
import type { Random } from './random';
import type { DemoRows } from './rows';
import { companyTaxId, personTaxId } from './tax-id';
import type { Client, Device } from './venue';

/**
 * The fields carry the names of the USER columns because writeUser passes them on as they are;
 * DemoRows refuses a name that the table lacks.
 */
export interface Person {
    readonly email: string;
    readonly firstname: string;
    readonly lastname: string;
    readonly phone: string;
    /**
     * Name of the picture without its extension, or null for none.
     */
    readonly photo: string | null;
}

export const OWNER: Person = {
    email: 'owner@zentabo.example',
    firstname: 'Carmen',
    lastname: 'Olmedo Ruiz',
    phone: '+34 555 010 101',
    photo: 'person-owner',
};

export const WAITER: Person = {
    email: 'waiter@zentabo.example',
    firstname: 'Diego',
    lastname: 'Santos Vela',
    phone: '+34 555 010 102',
    photo: 'person-waiter',
};

/**
 * The waiter is part of the team, so writing him separately as well would give him two rows.
 */
export const TEAM: readonly Person[] = [
    WAITER,
    {
        email: 'lucia@laesquina.example',
        firstname: 'Lucía',
        lastname: 'Prieto Cano',
        phone: '+34 555 010 103',
        photo: 'person-waitress',
    },
    {
        email: 'omar@laesquina.example',
        firstname: 'Omar',
        lastname: 'Benali Soto',
        phone: '+34 555 010 104',
        photo: 'person-cook',
    },
];

export const IZARRA_OWNER: Person = {
    email: 'amaia@izarra.example',
    firstname: 'Amaia',
    lastname: 'Etxaniz Goñi',
    phone: '+34 555 020 201',
    photo: null,
};

export function writeUser(rows: DemoRows, at: number, person: Person): number {
    // Null stays null; otherwise "person-cook" becomes "person-cook.webp". It must follow the
    // spread below to replace the bare name.
    const photo = person.photo && `${person.photo}.webp`;
    return rows.add('USER', at, { ...person, photo, status: 'AC', lang: 'ES', license: true });
}

/** The series in which a device numbers its bills at a venue. */
function seriesOf(device: string, place: number): string {
    // Computed from the name and the place alone, so the same device at the same venue gets the
    // same series each time, whatever the seed.
    return `S${CRC32(device + place)
        .toString(16)
        .toUpperCase()}`;
}

/** A session of long ago with which somebody worked. It is closed: nobody can take it up. */
export function writeDevice(rows: DemoRows, at: number, user: number, place: number, name: string): Device {
    // Only the session is stored here; the series travels in the returned Device.
    const session = rows.add('SESSION', at, { status: 'DE', user });
    return { session, series: seriesOf(name, place) };
}

/**
 * Name, address, postal code and region, in the order in which writeClients unpacks them.
 */
const CLIENTS = [
    ['Gestoría Ríos Altos, S.L.', 'Calle del Pozo Nuevo, 8', '47001', 'Valladolid'],
    ['Talleres Barragán Hermanos, S.L.', 'Polígono El Berrocal, nave 14', '47008', 'Valladolid'],
    ['Asociación de Vecinos La Rondilla Alta', 'Plaza de la Fuente Seca, 2', '47010', 'Valladolid'],
    ['Librería Papel Mojado, S.L.', 'Calle de los Tintes, 31', '47002', 'Valladolid'],
] as const;

/** Businesses that ask for invoices, and one person who does. */
export function writeClients(rows: DemoRows, random: Random, place: number, at: number): Client[] {
    const companies = CLIENTS.map(([name, address, postal, region]) => {
        // The first letter of a Spanish company tax id tells the legal form: G for associations, B
        // for limited companies. It is chosen by how the name begins, so renaming an entry can
        // change it.
        const taxid = companyTaxId(random, name.startsWith('Asociación') ? 'G' : 'B');
        const id = rows.add('INVOICEBUSINESS', at, { place, status: 'AC', name, taxid, address, postal, region });
        return { id, name };
    });
    const name = 'Elvira Montes Aguado';
    const home = { address: 'Calle del Laurel, 5, 3.º B', postal: '47003', region: 'Valladolid' };
    const person = { place, status: 'AC', name, taxid: personTaxId(random), ...home };
    // The companies' tax ids are drawn before the person's, which keeps the result the same for a
    // given seed.
    return [...companies, { id: rows.add('INVOICEBUSINESS', at, person), name }];
}
