import type { TableName } from '@wire/tables';
import type { Fields } from '../rights/writing';
import type { Row } from '../store/store';
import type { Work } from './apply';
import { partOf, productOptionRules, savedAnew } from '../merging/overtaken';
import type { Change } from './records';
import {
    linkRules,
    optionRules,
    paypalRules,
    printerRules,
    productRules,
    serviceRules,
    tableRules,
} from './rules-venue';
import { userRules } from './rules-people';
import { cashRules, clientRules, closingRules, settlingRules } from './rules-till';
import { askRules, baiRules, changeRules, ticketRules } from './rules-ticket';
import { appliedRules } from '../merging/rules-ticket';
import { unitRules } from '../merging/rules-unit';

/** What a table asks for beyond rights and formats. */
export interface Rules {
    /** An existing row that a new one means, although the device does not know it. */
    same?(values: Fields, work: Work): Row | null;
    /** Such a row stays as it is, and only its id goes back: this does what has to be done besides. */
    meet?(row: Row, work: Work): void;
    /** The values to store for those that were sent. */
    prepare(values: Fields, before: Row | null, change: Change, work: Work): Fields;
    /** Makes the row in a way of its own. */
    insert?(values: Fields, uuid: string | null, work: Work): Row;
}

const plain: Rules = { prepare: values => values };

const RULES: Partial<Record<TableName, Rules>> = {
    PLACELINK: linkRules,
    PLACEOPT: optionRules,
    CASHCHANGE: cashRules,
    AUDIT: closingRules,
    ACCOUNTINVOICE: settlingRules,
    INVOICEBUSINESS: clientRules,
    PAYPAL: paypalRules,
    PRINTER: printerRules,
    OFFER: savedAnew('OFFER'),
    OFFERPRODUCT: partOf('OFFERPRODUCT', 'offer'),
    OFFERPRODUCTOPT: partOf('OFFERPRODUCTOPT', 'product'),
    OFFERPERIOD: partOf('OFFERPERIOD', 'offer'),
    EXTRA: savedAnew('EXTRA'),
    EXTRAPRODUCT: partOf('EXTRAPRODUCT', 'extra'),
    EXTRAPRODUCTOPT: partOf('EXTRAPRODUCTOPT', 'product'),
    EXTRAPERIOD: partOf('EXTRAPERIOD', 'extra'),
    EXTRATABLE: partOf('EXTRATABLE', 'extra'),
    PRINTERPRODUCT: partOf('PRINTERPRODUCT', 'printer'),
    PRODUCT: productRules,
    PRODUCTOPT: productOptionRules,
    RASPPI: serviceRules,
    QRCODE: tableRules,
    USER: userRules,
    TICKET: ticketRules,
    TICKETPRODUCT: unitRules,
    TICKETOFFER: appliedRules,
    TICKETEXTRA: appliedRules,
    ASKWAITER: askRules,
    TICKETCHANGE: changeRules,
    TICKETBAI: baiRules,
};

export const rulesOf = (table: TableName): Rules => RULES[table] ?? plain;
