import type { Flag, Link } from './venue-form';

interface Check {
    readonly key: Flag;
    /** How its box is named. */
    readonly id: string;
    readonly text: string;
}

const check = (key: Flag, id: string, text: string): Check => ({ key, id, text: `@place_edit_option_${text}` });

export const PRINT_CHECKS: readonly Check[] = [
    check('optionCashModal', 'cashmodal', 'cash_modal'),
    check('optionOpenCashpay', 'cashpayopen', 'opencash'),
    check('optionOpenCardpay', 'cardpayopen', 'opencard'),
    check('optionExtendTicket', 'extendticket', 'extendticket'),
    check('optionExtendChange', 'extendchange', 'extendchange'),
    check('optionPrintLogo', 'printlogo', 'printlogo'),
];

export const WORK_CHECKS: readonly Check[] = [
    check('optionQrOrders', 'qrorders', 'qrorders'),
    check('optionTableService', 'tableservice', 'tableservice'),
    check('optionTrackTicket', 'trackticket', 'trackticket'),
    check('optionPrePayment', 'prepayment', 'prepayment'),
    check('optionProductCodes', 'productcodes', 'productcodes'),
];

export const LINK_FIELDS: readonly { readonly key: Link; readonly icon: string }[] = [
    { key: 'homepage', icon: 'home-outline' },
    { key: 'facebook', icon: 'people-outline' },
    { key: 'twitter', icon: 'chatbubble-outline' },
    { key: 'instagram', icon: 'camera-outline' },
    { key: 'tripadvisor', icon: 'compass-outline' },
];
