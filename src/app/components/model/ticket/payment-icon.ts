const ICONS: Readonly<Record<string, string>> = {
    PAYCASH: 'cash-outline',
    PAYCARD: 'card-outline',
    PAYACCOUNT: 'ribbon-outline',
    PAYPAL: 'logo-paypal',
};

/** How a ticket was paid, as a picture. */
export const paymentIcon = (payment: string | null): string | null => ICONS[payment ?? ''] ?? null;

const TEXTS: Readonly<Record<string, string>> = {
    PAYACCOUNT: '@place_ticket_accountpaid',
    PAYCASH: '@place_ticket_cashpaid',
    PAYCARD: '@place_ticket_cardpaid',
    PAYPAL: '@place_ticket_paypalpaid',
};

/** The name of the text that says how a ticket was paid. */
export const paymentText = (payment: string | null): string => TEXTS[payment ?? ''] ?? '';
