/*
 * Opens the row of a supplement on a test order, switches the access from DEVRY to LOGIN, and
 * checks which buttons are there and how the price follows each tap.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { type AccessMode, viewService } from '../../../../modules/view-service';
import { UiCartExtra } from './ui-cart-extra';

it('only staff leave a supplement out, and charge it again', async () => {
    const bar = openBar();
    // The supplement of 1.5 comes on top of a product at 3: the ticket costs 3 while it is left
    // out and 4.5 once it is charged again.
    bar.supplement('TICKET', 1.5);
    const ticket = bar.order(bar.sell(3));
    const { tap, part, settle } = await openScreen(UiCartExtra, {
        data: bar.data,
        inputs: { ticket, extra: ticket.extras[0] },
    });
    const buttons = () => ['del', 'add'].filter(name => part(`extratcart-${name}-button`));
    const enter = async (access: AccessMode) => {
        TestBed.inject(viewService).Access = access;
        // The row follows the refreshes of its ticket, so an update lets it show the new access.
        ticket.DoUpdate();
        await settle();
    };
    await enter('DEVRY');
    expect(buttons()).toEqual([]);
    await enter('LOGIN');
    await tap('extratcart-del-button');
    expect([ticket.price, buttons(), part('extratcart-brief-removel')!.textContent]).toEqual([
        3,
        ['add'],
        '¡Eliminado!0,00€',
    ]);
    await tap('extratcart-add-button');
    expect([ticket.price, buttons(), part('extratcart-brief-removel')]).toEqual([4.5, ['del'], null]);
});
