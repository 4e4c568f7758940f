/*
 * Tests the tables tab on model objects filled from plain records: adding and deleting tables,
 * marks for unsent orders, changing the area beside an open editor, and the menu of a user who
 * doesn't own the place. Each test calls tab(), which builds the data, replaces the alert service
 * and opens the screen. Chores run asynchronously, so settle() is awaited before their effect is
 * read. Panel requests are merely collected in asked, and a test runs a sync callback itself where
 * it needs one.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../../testing/screen';
import { alertService } from '../../../../../modules/common/alert-service';
import type { Place } from '../../../../../modules/model/place';
import { TestSurroundings } from '../../../../../modules/model/testing/test-surroundings';
import type { User } from '../../../../../modules/model/user';
import { type PanelRequest, viewService } from '../../../../../modules/view-service';
import { TabOrder } from './tab-order';

/** Tables 1, 2 and 10 in two areas. Every dialog is answered with `count`, and every question with no. */
async function tab(count: number, user = '1') {
    const data = new TestSurroundings();
    data.Apply(
        { table: 'USER', objid: '1', status: 'AC', places: ['10'] },
        { table: 'USER', objid: '2', status: 'AC' },
        { table: 'PLACE', objid: '10', status: 'AC', user: '1', tables: ['1', '2', '3'] },
        { table: 'PLACEAREA', objid: '20', status: 'AC', place: '10', name: 'Salón' },
        { table: 'PLACEAREA', objid: '21', status: 'AC', place: '10', name: 'Terraza' },
    );
    // Numbers run against ids: table 10 gets id 1 in area 21, while tables 2 and 1 get ids 2 and 3
    // in area 20. Cards sorted by id (10, 2, 1) or as text (1, 10, 2) would therefore fail the
    // expected order 1, 2, 10.
    for (const [at, number] of ['10', '2', '1'].entries()) {
        const objid = String(at + 1);
        const area = at ? '20' : '21';
        data.Apply(
            { table: 'DRAWITEM', objid, status: 'AC', area, type: 'TABLE' },
            { table: 'QRCODE', objid, status: 'AC', place: '10', number, area, draw: objid },
        );
    }
    // Choose resolves to the count directly, so the range check and the checkbox of the real
    // dialog are not exercised here. Ask is a spy so that a test can count the questions.
    const alert = { Choose: async () => count, Ask: vi.fn(async () => false) };
    const place = data.Get<Place>('PLACE', '10');
    const opened = await openScreen(TabOrder, {
        data,
        providers: [{ provide: alertService, useValue: alert }],
        inputs: { user: data.Get<User>('USER', user), place, active: true },
    });
    // The work runs at once, and whatever it sends is committed through the object's own DoCommit.
    Object.assign(data, {
        InTransaction: async (work: (transaction: object) => void) => {
            work({ SendCommit: (object: { DoCommit(): void }) => object.DoCommit() });
        },
    });
    const asked: PanelRequest[] = [];
    opened.screen.onPanel.subscribe(request => asked.push(request));
    // A function rather than a list, because the cards must be read from the page again after each
    // change.
    const cards = () => [...opened.element.querySelectorAll('.name b')].map(name => name.textContent);
    return { ...opened, place, asked, cards, alert };
}

it('adds tables after the last number', async () => {
    const { tap, cards, settle, data } = await tab(2);
    expect(cards()).toEqual(['1', '2', '10']);
    await tap('taborder-options-button');
    await tap('taborder-addtables-option');
    await settle();
    // With three tables present the new ones are expected as 4 and 5, so their cards land between
    // 2 and 10, not at the end.
    expect(cards()).toEqual(['1', '2', '4', '5', '10']);
    expect(data.committed.map(({ entrynfo }) => entrynfo._actn)).toEqual(['do_insert', 'do_insert']);
});

it('removes the tables with the highest numbers, and what is drawn of them', async () => {
    const { tap, cards, settle, place } = await tab(2);
    await tap('taborder-options-button');
    await tap('taborder-deltables-option');
    await settle();
    expect(cards()).toEqual(['1']);
    // The tables stand here in the order 10, 2, 1: the drawings of 10 and 2 are gone with them,
    // and table 1 keeps its own.
    expect(place.tables.map(({ draw }) => draw!.status)).toEqual(['DE', 'DE', 'AC']);
});

it('asks before tables go that still owe something', async () => {
    const { tap, cards, settle, place, alert } = await tab(2);
    const open = place.tables.find(({ number }) => number === '2')!;
    // IsBusy is a getter, hence the 'get' form of the spy. One busy table among the two that would
    // go is enough to raise the question, and the answer no leaves all three cards.
    vi.spyOn(open, 'IsBusy', 'get').mockReturnValue(true);
    await tap('taborder-options-button');
    await tap('taborder-deltables-option');
    await settle();
    expect(alert.Ask).toHaveBeenCalledOnce();
    expect(cards()).toEqual(['1', '2', '10']);
});

it('marks the tables and the bar where an order was begun that nobody has sent', async () => {
    const { element, settle, place } = await tab(0);
    const marked = () =>
        [...element.querySelectorAll('[data-id$=unsent-icon]')].map(mark => mark.closest('button')!.textContent.trim());
    const [table, bar] = [place.tables.find(({ number }) => number === '2')!, null].map(at => place.CreateTicket(at));
    // Creating a ticket isn't enough for a mark; it takes the comment written below to make the
    // order count as begun.
    await settle();
    expect(marked()).toEqual([]);
    for (const order of [table, bar]) order.comments = 'Sin sal';
    await settle();
    // The marks come in document order, so the bar is first although the table is listed first in
    // the loop.
    expect(marked()).toEqual(['Ticket de barra', expect.stringContaining('2')]);
    for (const order of [table, bar]) place.DelCart(order);
    await settle();
    expect(marked()).toEqual([]);
});

it('changes the plan beside an open editor only when the editor lets go', async () => {
    const { screen, asked, place } = await tab(0);
    // Sorted by name, so that the test doesn't depend on the order in which the place lists its
    // areas.
    const [salon, terrace] = [...place.areas].sort((one, other) => (one.name! < other.name! ? -1 : 1));
    screen.SetArea(salon);
    expect([screen.Area, asked]).toEqual([salon, []]);
    // The panel is set by hand to pose as an open editor. From here SetArea must emit a request
    // and leave the plan alone until sync is called.
    TestBed.inject(viewService).Panel = { main: 'view', scnd: 'area', args: { area: salon } };
    screen.SetArea(terrace);
    expect([screen.Area, asked.length]).toEqual([salon, 1]);
    asked[0].sync!();
    expect(screen.Area).toBe(terrace);
});

it('offers a waiter the plans, and nothing that changes them', async () => {
    const { tap, element } = await tab(0, '2');
    await tap('taborder-mapview-button');
    const options = [...element.querySelectorAll('ui-menu .zb-row')].map(row => row.getAttribute('data-id'));
    expect(options).toEqual(['taborder-area-salon-option', 'taborder-area-terraza-option']);
});
