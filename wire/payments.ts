export type PaymentCode = 'PAYCASH' | 'PAYCARD' | 'PAYPAL' | 'PAYACCOUNT';

/** Payment codes of older tickets. */
const OLD_CODES: Readonly<Record<string, PaymentCode>> = {
    FORCEPAY: 'PAYCASH',
    CASHPAY: 'PAYCASH',
    CARDPAY: 'PAYCARD',
};

/** How a ticket was paid, by the code that its row holds. */
export const methodOf = (code: string): PaymentCode => OLD_CODES[code] ?? (code as PaymentCode);

/** What a ticket's row says of its payment: when it came, or how it will come, which is all that an account's ticket has. */
export const paymentOf = ({ paidon, payment }: Readonly<Record<string, unknown>>): string =>
    String(paidon || payment || '');
