/*
 * Checks when a server row overrules the account that this device chose. Helpers build the sent
 * changes and the answering rows, and each test feeds changes to Sent before it asks Overruled,
 * whose answers depend on the calls before.
 */
import type { ChangeRecord } from '@wire/records';
import { expect, it } from 'vitest';
import { ChargedAccount } from './charged-account';

const note = (payid: string, account: string | null) => ({ payid, account, payment: 'PAYACCOUNT', paidon: null });
const row = (payid: string, account: string | null) =>
    ({ table: 'TICKET', objid: '1', ...note(payid, account) }) as const;
/**
 * The rest arguments become the payids listed as seen when this choice was made.
 */
const sent = (payid: string, account: string | null, ...seen: string[]) =>
    ({ entrynfo: note(payid, account), changed: ['account', 'payid'], seen }) as unknown as ChangeRecord;

it('an account is overruled by another one of a colleague, by nothing that was known when it was chosen, and once', () => {
    const charged = new ChargedAccount();
    // The waiter had chosen the wrong room first, and corrects that before the server has answered.
    charged.Sent(sent('a', '101'));
    charged.Sent(sent('', null, 'a'));
    charged.Sent(sent('b', '102', ''));
    // The row names another account than '102', yet its payid 'a' is one of this device's earlier
    // choices. Only the unknown 'c' overrules, and 'd' comes too late because the answer is given
    // once.
    expect(charged.Overruled(row('a', '101'))).toBeNull();
    expect(charged.Overruled(row('c', '103'))).toBe('102');
    expect(charged.Overruled(row('d', '104'))).toBeNull();
});

// Each first answer also settles the matter: 'd' on '104' differs from '102' and still gets null.
it.each([
    ['the one that a colleague chose as well', row('c', '102')],
    ['the own one', row('b', '102')],
    ['left by who took the money', { ...row('c', null), paidon: '2027-01-01 21:00:00' }],
])('an account is not overruled when it is %s', (_, answer) => {
    const charged = new ChargedAccount();
    charged.Sent(sent('b', '102', ''));
    expect([charged.Overruled(answer), charged.Overruled(row('d', '104'))]).toEqual([null, null]);
});
