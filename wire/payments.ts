/** What a ticket's row says of its payment: when it came, or how it will come, which is all that an account's ticket has. */
export const paymentOf = ({ paidon, payment }: Readonly<Record<string, unknown>>): string =>
    String(paidon || payment || '');
