/*
 * Opens the card on a blocked account and follows it through loading: the icon is there at once,
 * no debt is shown at half the load, and at full load the sum includes a ticket that arrives while
 * the card is open.
 */
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import type { PayAccount } from '../../../../modules/model/pay-account';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { UiPayAccountThumbnail } from './ui-payaccount-thumb';

it('shows what a blocked account owes as soon as all tickets are here, and what is charged to it elsewhere', async () => {
    const { data } = openBar();
    const charge = (objid: string, price: string) => {
        const fields = { status: 'PP', payment: 'PAYACCOUNT', account: '3', price };
        data.Apply({ table: 'TICKET', objid, place: '1', ...fields });
        // The second charge lists just its own ticket here, yet the sum expected at the end still
        // counts the first: 0.70 + 0.10 = 0.80.
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', tickets: [objid] });
    };
    data.Apply({ table: 'PAYACCOUNT', objid: '3', place: '1', status: 'BL' });
    charge('10', '0.70');
    const account = data.Get<PayAccount>('PAYACCOUNT', '3');
    const { element, part, settle, load } = await openScreen(UiPayAccountThumbnail, { data, inputs: { account } });
    expect(element.querySelector('ion-icon')).not.toBeNull();
    await load(0.5);
    expect(part('payaccount-thumb-debt')).toBeNull();
    await load(1);
    charge('11', '0.10');
    await settle();
    expect(part('payaccount-thumb-debt')!.textContent).toBe('0.80€');
});
