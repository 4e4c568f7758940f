/*
 * Holds the tables of check boxes and link fields that TabInfo hands to its template as
 * `printing`, `working` and `links`. The keys are typed against the venue form, so a misspelt one
 * does not compile.
 */
import type { Flag, Link } from './venue-form';

interface Check {
    readonly key: Flag;
    /** How its box is named. */
    readonly id: string;
    /**
     * Key of a translation, not the text that is shown.
     */
    readonly text: string;
}

const check = (key: Flag, id: string, text: string): Check => ({ key, id, text });

export const PRINT_CHECKS: readonly Check[] = [
    check('optionCashModal', 'cashmodal', '@place_edit_option_cash_modal'),
    check('optionOpenCashpay', 'cashpayopen', '@place_edit_option_opencash'),
    check('optionOpenCardpay', 'cardpayopen', '@place_edit_option_opencard'),
    check('optionExtendTicket', 'extendticket', '@place_edit_option_extendticket'),
    check('optionExtendChange', 'extendchange', '@place_edit_option_extendchange'),
    check('optionPrintLogo', 'printlogo', '@place_edit_option_printlogo'),
];

/**
 * The first one depends on others here: TabInfo switches optionQrOrders off and disables it while
 * both optionTableService and optionTrackTicket are off.
 */
export const WORK_CHECKS: readonly Check[] = [
    check('optionQrOrders', 'qrorders', '@place_edit_option_qrorders'),
    check('optionTableService', 'tableservice', '@place_edit_option_tableservice'),
    check('optionTrackTicket', 'trackticket', '@place_edit_option_trackticket'),
    check('optionPrePayment', 'prepayment', '@place_edit_option_prepayment'),
    check('optionProductCodes', 'productcodes', '@place_edit_option_productcodes'),
];

/**
 * The key serves twice in TabInfo and writeVenue: as the name of the form control and as the name
 * under which the link is stored.
 */
export const LINK_FIELDS: readonly { readonly key: Link; readonly icon: string }[] = [
    { key: 'homepage', icon: 'home-outline' },
    { key: 'facebook', icon: 'people-outline' },
    { key: 'twitter', icon: 'chatbubble-outline' },
    { key: 'instagram', icon: 'camera-outline' },
    { key: 'tripadvisor', icon: 'compass-outline' },
];
