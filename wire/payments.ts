export type PaymentCode = 'PAYCASH' | 'PAYCARD' | 'PAYPAL' | 'PAYACCOUNT';

/** Payment codes of older tickets. */
const OLD_CODES: Readonly<Record<string, PaymentCode>> = {
    FORCEPAY: 'PAYCASH',
    CASHPAY: 'PAYCASH',
    CARDPAY: 'PAYCARD',
};

/** How a ticket was paid, by the code that its row holds. */
export const methodOf = (code: string): PaymentCode => OLD_CODES[code] ?? (code as PaymentCode);

/** Whether money comes that way. What is on an account has yet to be paid. */
export const bringsMoney = (code: unknown): code is string =>
    ['PAYCASH', 'PAYCARD', 'PAYPAL'].includes(methodOf(String(code)));

/**
 * What names the payment of a ticket's row: the id that it got on the device which took it. Older ones are known by when they
 * came, or how they will come.
 */
export const paymentOf = ({ payid, paidon, payment }: Readonly<Record<string, unknown>>): string =>
    String(payid || paidon || payment || '');
