/*
 * Gives `TakenPayment` the changes that a device sends, then server rows as answers, and checks
 * whether the device's own payment is reported as beaten by another. The rows carry no `payid`, so
 * payments are compared here by time or account.
 */
import type { ChangeRecord } from '@wire/records';
import { expect, it } from 'vitest';
import { TakenPayment } from './taken-payment';

const [FIRST, SECOND, ACCOUNT] = ['2027-01-01 21:00:00', '2027-01-01 21:00:05', 'PAYACCOUNT'];
const sent = (paidon: string | null) => ({ entrynfo: { paidon }, changed: ['paidon'] }) as unknown as ChangeRecord;
const row = (paidon: string | null) => {
    // A payment on an account has no time: `Overruled` finds it through `account` instead.
    const payment = paidon === ACCOUNT ? { paidon: null, payment: ACCOUNT, account: '7' } : { paidon };
    return { table: 'TICKET', objid: '1', ...payment } as const;
};

it.each([
    ['was taken while another device took it', [FIRST], SECOND, true],
    ['was taken while another device put the order on an account', [FIRST], ACCOUNT, true],
    ['is the one that the server holds', [FIRST], FIRST, false],
    ['went back when the order was opened again, which others were paid for later', [FIRST, null], SECOND, false],
])('money that %s', (_, payments, answered, isOverruled) => {
    const money = new TakenPayment();
    for (const paidon of payments) money.Sent(sent(paidon));
    // Asked twice, because the first answer that settles the payment also forgets it. After the
    // reopening there is nothing left to settle, so both are null.
    expect([money.Overruled(row(answered)), money.Overruled(row(answered))]).toEqual([
        isOverruled ? payments[0] : null,
        null,
    ]);
});

it('money that is the one which a server holds that knows no ids of payments', () => {
    const money = new TakenPayment();
    money.Sent({ entrynfo: { paidon: FIRST, payid: 'a' }, changed: ['paidon'] } as unknown as ChangeRecord);
    expect(money.Overruled(row(FIRST))).toBeNull();
});

it('money that the server holds is settled, also when its order was sent twice: others may be paid for it later', () => {
    const money = new TakenPayment();
    const whole = { entrynfo: { paidon: FIRST } } as unknown as ChangeRecord;
    money.Sent({ ...whole, seen: [''] });
    // Sent again, the order lists its own payment in `seen`. That must not pass for old news, or
    // FIRST would stay unsettled and SECOND would then be reported as overruling it.
    money.Sent({ ...whole, seen: [FIRST] });
    expect([money.Overruled(row(FIRST)), money.Overruled(row(SECOND))]).toEqual([null, null]);
});
