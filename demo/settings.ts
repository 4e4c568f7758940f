/*
 * Turns plain settings into rows of a demo venue. Options and links are string maps, and one row
 * is written for each entry. The printer setup is written from the top down, because rows refer to
 * each other by id: the service comes first, its id goes into the printers, the griddle's id goes
 * into the product links, and a link's id goes into its option rows.
 */
import type { VenueOption } from '@wire/options';
import type { Catalogue } from './catalogue';
import { idOf } from './catalogue';
import type { DemoRows } from './rows';

export function writeOptions(
    rows: DemoRows,
    place: number,
    at: number,
    options: Readonly<Partial<Record<VenueOption, string>>>,
): void {
    for (const [opkey, value] of Object.entries(options)) rows.add('PLACEOPT', at, { place, opkey, value });
}

export function writeLinks(rows: DemoRows, place: number, at: number, links: Readonly<Record<string, string>>): void {
    for (const [link, url] of Object.entries(links)) rows.add('PLACELINK', at, { place, link, url });
}

export const ESQUINA_OPTIONS = {
    optionQrOrders: '1',
    optionPrePayment: '0',
    optionTrackTicket: '1',
    optionTableService: '1',
    optionExtendTicket: '1',
    optionExtendChange: '1',
    optionCashModal: '1',
    optionOpenCashpay: '1',
    optionOpenCardpay: '0',
    optionCreditCard: '1',
    amountCreditCard: '10',
    optionPaypal: '1',
    amountPaypal: '5',
    optionPayAccount: '1',
    optionProductCodes: '1',
    optionTaxRate: '10',
    optionPrintLogo: '1',
    optionSiiEnabled: '0',
    optionBaiEnabled: '0',
    barIsOpen: '1',
    kitIsOpen: '1',
};

export const IZARRA_OPTIONS = {
    optionQrOrders: '1',
    optionTrackTicket: '0',
    optionCreditCard: '1',
    optionProductCodes: '0',
    optionTaxRate: '10',
    barIsOpen: '1',
    kitIsOpen: '1',
};

/** The print service with a printer at the bar, one in the kitchen and one at the griddle. */
export function writePrinters(rows: DemoRows, place: number, at: number, catalogue: Catalogue): void {
    const service = { place, id: 'esquina-barra', status: 'ONLINE', ping: at, version: '2.4.0' };
    const rasppi = rows.add('RASPPI', at, service);
    // Defaults that the three printers share. Whatever is set after the spread wins, so the
    // kitchen prints with font 14 instead of 12 and the griddle with width 58 instead of 80.
    const paper = { rasppi, status: 'AC', width: 80, font: 12, mt: 2, mr: 3, mb: 8, ml: 3, copies: 1, bold: false };
    const always = { updates: true, oncash: true, oncard: true };
    const atBar = { updates: false, oncash: true, oncard: false };
    rows.add('PRINTER', at, { ...paper, name: 'Barra', type: 'BAR', device: 'barra', ...atBar });
    rows.add('PRINTER', at, {
        ...paper,
        name: 'Cocina',
        type: 'KIT',
        device: 'cocina',
        font: 14,
        bold: true,
        ...always,
    });
    const griddle = { ...paper, name: 'Plancha', type: 'SPC', device: 'plancha', width: 58, ...always };
    const printer = rows.add('PRINTER', at, griddle);
    for (const name of ['Merluza a la plancha', 'Entrecot a la brasa', 'Hamburguesa La Esquina']) {
        // The catalogue must hold a product of exactly this name, since the search by id below
        // relies on finding it.
        const product = idOf(catalogue.byName, name);
        const link = rows.add('PRINTERPRODUCT', at, { status: 'AC', printer, product });
        // Just the options of the product's first category are linked. A product without
        // categories gets its link and no option rows.
        const [first] = catalogue.products.find(({ id }) => id === product)!.categories;
        for (const { id } of first?.options ?? []) {
            rows.add('PRINTERPRODUCTOPT', at, { status: 'AC', product: link, prodopt: id });
        }
    }
}
