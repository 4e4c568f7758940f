/*
 * Checks the order panel against a test bar: which groups a guest sees, how a cart follows a
 * changed dish, and what becomes of an order that was paid elsewhere. Each test applies rows to
 * the data as an update would and then reads the page or the ticket.
 */
import { ProductFlags } from '@wire/flags';
import { expect, it, vi } from 'vitest';
import { placeGuestOrder, resumeGuestOrder } from '../../../modules/model/orders/guest-actions';
import { openBar } from '../../../modules/model/testing/test-bar';
import { openScreen } from '../../../../testing/screen';
import { UiOrder } from './ui-order';

// Tapas stays although its one dish has status UN. Del día holds just a generic product, and
// Bodega just a group that is hidden from the app, so both are left out.
it('a guest is led into no group that holds nothing for guests', async () => {
    const { data, place } = openBar();
    const product = { table: 'PRODUCT', place: '1', status: 'AC', isgroup: '0', generic: '0', price: '2.00' } as const;
    const group = { ...product, isgroup: '1', price: null };
    const flags = ProductFlags.with(null, { HideApp: true });
    data.Apply(
        { ...group, objid: '20', name: 'Tapas' },
        { ...product, objid: '21', name: 'Gilda', status: 'UN', parent: '20' },
        { ...group, objid: '30', name: 'Del día' },
        { ...product, objid: '31', name: 'Pescado', generic: '1', parent: '30' },
        { ...group, objid: '40', name: 'Bodega' },
        { ...group, objid: '41', name: 'Reservas', flags, parent: '40' },
        { ...product, objid: '42', name: 'Tinto', parent: '41' },
        { table: 'PLACE', objid: '1', status: 'AC', products: ['20', '21', '30', '31', '40', '41', '42'] },
    );
    const { element } = await openScreen(UiOrder, { data, inputs: { place, table: null } });
    const shown = [...element.querySelectorAll('ui-product-thumbnail')].map(card => card.getAttribute('data-id'));
    expect(shown).toEqual(['order-product-tapas-thumbnail']);
});

it('the cart of a guest costs at once what the owner has just made of a dish', async () => {
    const { data, place, order, sell } = openBar();
    const dish = sell(8.5);
    const row = { table: 'PRODUCT', place: '1', name: 'Croquetas', isgroup: '0', generic: '0' } as const;
    data.Apply({ ...row, objid: dish.objid!, status: 'AC', price: '8.50' });
    const ticket = order(dish);
    const { element, settle } = await openScreen(UiOrder, { data, inputs: { place, table: ticket.qrcode, ticket } });
    // Spaces are taken out, so the check does not hang on how the amount is spaced from the euro
    // sign.
    const total = () => element.querySelector('ui-cart-modify')!.textContent!.replace(/\s/g, '');
    expect(total()).toContain('8,50€');
    // The dish is replaced, not edited: the old row goes and one with the same name comes under a
    // new id. The cart has to find its way from one to the other.
    data.Apply(
        { ...row, objid: dish.objid!, status: 'DE', price: '8.50' },
        { ...row, objid: '900', status: 'AC', price: '9.50' },
        { table: 'PLACE', objid: '1', status: 'AC', products: ['900'] },
    );
    await settle();
    await settle();
    expect([ticket.price, total().includes('9,50€'), total().includes('8,50€')]).toEqual([9.5, true, false]);
});

it('a guest who has paid on another page of the phone goes on with what was chosen since then', async () => {
    const { data, place, order, sell, send, configure } = openBar();
    configure({ optionPrePayment: '1' });
    const ticket = order(sell(2.2));
    // Places, sends and reopens the order, which is how it stands when a guest comes back from the
    // payment to the menu.
    placeGuestOrder(ticket);
    await send(ticket);
    resumeGuestOrder(ticket);
    const { screen, settle } = await openScreen(UiOrder, { data, inputs: { place, table: ticket.qrcode, ticket } });
    const done = vi.fn();
    screen.onClose.subscribe(done);
    // A second dish at 3.40 that the payment of 2.20 does not cover.
    ticket.CartAdd(ticket.ToCart(sell(3.4), []));
    await settle();
    expect(done).not.toHaveBeenCalled();
    // The news of the payment arrives as data, without anything pressed on this page.
    data.Apply({ table: 'TICKET', objid: ticket.objid!, status: 'PD', place: '1', qrcode: '1', price: '2.20' });
    await settle();
    expect([ticket.IsPaid, ...done.mock.calls]).toEqual([true, [true]]);
    const next = place.CreateTicket(ticket.qrcode);
    // The paid ticket keeps its one line, and the dish at 3.40 has moved to a new ticket of its
    // own.
    expect([ticket.Length, next.Length, next.price, next === ticket]).toEqual([1, 1, 3.4, false]);
});
