/*
 * Draws the account page for the owner and for a waiter over one venue, then begins an account and
 * lets another arrive from the server, to check what the list holds at each step.
 */
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../../testing/screen';
import { openBar } from '../../../../../modules/model/testing/test-bar';
import type { User } from '../../../../../modules/model/user';
import { TabAccount } from './tab-account';

it.each([
    ['the owner', '1', 3],
    ['a waiter', '2', 2],
])('shows %s the accounts in use, and lets only the owner begin one', async (_person, person, cards) => {
    const { data, place } = openBar();
    const account = (objid: string, status: string) =>
        data.Apply({ table: 'PAYACCOUNT', objid, place: '1', status, name: `Account ${objid}` });
    // The account with DE is not in use and must never be listed, which leaves 5 and 6; the
    // owner's third card is the one that begins a new account.
    for (const [objid, status] of Object.entries({ 5: 'AC', 6: 'BL', 7: 'DE' })) account(objid, status);
    data.Apply({ table: 'USER', objid: '1' }, { table: 'USER', objid: '2' });
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', user: '1', accounts: ['5', '6', '7'] });
    const user = data.Get<User>('USER', person);
    const { element, screen, settle } = await openScreen(TabAccount, { data, inputs: { place, user } });
    expect(element.querySelectorAll('ui-payaccount-thumbnail')).toHaveLength(cards);

    screen.OnCreate();
    await settle();
    // The editor is open, but the venue still has its three accounts: a new one isn't added before
    // it is saved.
    expect([element.querySelector('ui-payaccount-edit') !== null, place.payaccounts.length]).toEqual([true, 3]);
    screen.OnView(null);
    account('8', 'AC');
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', user: '1', accounts: ['5', '6', '7', '8'] });
    await settle();
    // Account 8 shows although the list was already cached, so the refresh has renewed it.
    expect(screen.Accounts.map(({ objid }) => objid)).toEqual(['5', '6', '8']);
});
