const ICONS: Readonly<Record<string, string>> = {
    PAYCASH: 'cash-outline',
    PAYCARD: 'card-outline',
    PAYACCOUNT: 'ribbon-outline',
    PAYPAL: 'logo-paypal',
};

/** How a ticket was paid, as a picture. */
export const paymentIcon = (payment: string | null): string | null => ICONS[payment ?? ''] ?? null;
