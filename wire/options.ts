import type { FORMER_ISSUERS } from './issuer';

/**
 * The options of a venue, by the keys of their rows. `Place` has a named reader for each, with what holds when the venue
 * has no such option. Later versions may know others.
 */

/** On ("1") or off ("0"). */
export type SwitchOption =
    | 'optionQrOrders' // guests may order through the QR code of their table
    | 'barIsOpen' // the bar takes their orders now
    | 'kitIsOpen' // the kitchen takes their orders now
    | 'optionDelivery' // people who are not there may order; no screen switches it on yet
    | 'optionPrePayment' // guests pay before their order is sent
    | 'optionTrackTicket' // orders are followed through their preparation; otherwise what is paid counts as ready
    | 'optionTableService' // waiters bring what is ready; otherwise guests fetch it
    | 'optionExtendTicket' // receipts list the options of each product, and what is in an offer
    | 'optionExtendChange' // order slips list the options rather than the name of a ready-made choice
    | 'optionPrintLogo' // receipts carry the venue's logo
    | 'optionCashModal' // whoever takes cash types in how much was handed over
    | 'optionOpenCashpay' // a payment in cash opens the drawer
    | 'optionOpenCardpay' // a payment by card opens the drawer
    | 'optionCreditCard' // cards are accepted
    | 'optionPaypal' // PayPal is accepted
    | 'optionPayAccount' // orders may be charged to customers' accounts
    | 'optionProductCodes' // products have numbers, and are found by them
    | 'optionSiiEnabled' // sales are reported to SII
    | 'optionBaiEnabled'; // invoices are signed for TicketBAI

/** A number. */
export type NumberOption =
    | 'optionTaxRate' // per cent, for new orders
    | 'amountCreditCard' // the least that guests may pay by card, in euros; 0 is any amount
    | 'amountPaypal'; // the same for PayPal

/** One entry for each device that is set up, joined by "|". An entry begins with the device; ";" parts it from its value. */
export const DEVICE_OPTIONS = [
    'optionPosTerminal', // it is a till: it shows the till and may open the drawer
    'optionVirtualKeyboard', // it shows the keyboard on its screen
    'optionForceDevice', // "mobile" or "desktop", whatever it is
    'optionViewTheme', // "dark" or "light"
    'optionZoomLevel', // per cent
    'optionScrollbar', // it shows scroll bars
    'optionLoggerCampaign', // it sends its log under this name
] as const;
export type DeviceOption = (typeof DEVICE_OPTIONS)[number];

export type VenueOption = SwitchOption | NumberOption | DeviceOption | typeof FORMER_ISSUERS;
