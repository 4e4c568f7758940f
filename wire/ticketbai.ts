/** The provinces whose tax offices want signed invoice documents. */
export type BaiProvince = 'Bizkaia' | 'Gipuzkoa' | 'Araba';

/** How this software is registered with a province's tax office. */
export interface BaiRegistration {
    readonly license: string;
    readonly appname: string;
    readonly developer: string;
    readonly nif: string;
}

/** What a province publishes for signed invoices. */
interface BaiAddresses {
    /** Where customers check an invoice. */
    readonly check: { readonly sbox: string; readonly prod: string };
    readonly policy: { readonly identifier: string; readonly qualified?: boolean; readonly digest: string };
}

/** Documents go to the test services of the tax offices. */
export const TICKETBAI_SANDBOX = true;

/** How long a device may take to sign what it has sold. Then the server does it: the device may never be switched on again. */
export const OWN_SIGNING_MS = 24 * 3600_000;

export const APPLICATION_VERSION = '2.0.0.30';

const UNREGISTERED: BaiRegistration = { license: '', appname: '', developer: '', nif: '' };
const TEST_REGISTRATION: BaiRegistration = {
    license: 'TBAIZZ00000000000001',
    appname: 'Zentabo',
    developer: 'Zentabo',
    nif: 'B00000000',
};

/** Settings of a deployment: the registrations of this software. */
const REGISTRY: Record<'prod' | 'sbox', Record<BaiProvince, BaiRegistration>> = {
    prod: { Bizkaia: UNREGISTERED, Gipuzkoa: UNREGISTERED, Araba: UNREGISTERED },
    sbox: { Bizkaia: TEST_REGISTRATION, Gipuzkoa: TEST_REGISTRATION, Araba: TEST_REGISTRATION },
};

const ADDRESSES: Record<BaiProvince, BaiAddresses> = {
    Bizkaia: {
        check: { sbox: 'https://batuz.eus/QRTBAI/', prod: 'https://batuz.eus/QRTBAI/' },
        policy: {
            identifier:
                'https://www.batuz.eus/fitxategiak/batuz/ticketbai/' +
                'sinadura_elektronikoaren_zehaztapenak_especificaciones_de_la_firma_electronica_v1_0.pdf',
            qualified: true,
            digest: 'Quzn98x3PMbSHwbUzaj5f5KOpiH0u8bvmwbbbNkO9Es=',
        },
    },
    Gipuzkoa: {
        check: {
            sbox: 'https://tbai-prep.egoitza.gipuzkoa.eus/qr/',
            prod: 'https://tbai.egoitza.gipuzkoa.eus/qr/',
        },
        policy: {
            identifier: 'https://www.gipuzkoa.eus/ticketbai/sinadura',
            digest: 'vSe1CH7eAFVkGN0X2Y7Nl9XGUoBnziDA5BGUSsyt8mg=',
        },
    },
    Araba: {
        check: {
            sbox: 'https://pruebas-ticketbai.araba.eus/tbai/qrtbai/',
            prod: 'https://ticketbai.araba.eus/tbai/qrtbai',
        },
        policy: {
            identifier: 'https://ticketbai.araba.eus/tbai/sinadura/',
            digest: '4Vk3uExj7tGn9DyUCPDsV9HRmK6KZfYdRiW3StOjcQA=',
        },
    },
};

const mode = TICKETBAI_SANDBOX ? 'sbox' : 'prod';

export const baiRegistration = (province: BaiProvince): BaiRegistration => REGISTRY[mode][province];
export const baiPolicy = (province: BaiProvince): BaiAddresses['policy'] => ADDRESSES[province].policy;
export const baiCheckAddress = (province: BaiProvince): string => ADDRESSES[province].check[mode];
