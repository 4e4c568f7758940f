/*
 * Runs PlaceViewScreen with a stubbed view service and test data, and reads the result from the
 * rendered page. `open` builds the screen and returns helpers that list tabs by their short names.
 * What the screen emits is gathered in `asked` and `turned`, which are reset before each test
 * together with `granted`, the stub's answer to a change of view.
 */
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { dataService } from '../../../../modules/data-service';
import type { Place } from '../../../../modules/model/place';
import { TestSurroundings } from '../../../../modules/model/testing/test-surroundings';
import { Ticket } from '../../../../modules/model/ticket';
import type { User } from '../../../../modules/model/user';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { emptyPanels } from '../../../../../testing/screen';
import { PlaceViewScreen } from './place-view-screen';

let granted: boolean;
let asked: PanelRequest[];
let turned: number;

/**
 * User 1 owns place 10 and user 2 does not, so the `user` argument chooses between the owner's and
 * a waiter's view. Further inputs, such as a ticket, go in through `inputs`.
 */
async function open(layout: 'Mobile' | 'Desktop', user = '1', inputs: Record<string, unknown> = {}) {
    const data = new TestSurroundings();
    data.Apply(
        { table: 'USER', objid: '1', status: 'AC', places: ['10'] },
        { table: 'USER', objid: '2', status: 'AC' },
        { table: 'PLACE', objid: '10', status: 'AC', user: '1' },
    );
    const view = {
        Mode: 'VIEW',
        Mobile: layout === 'Mobile',
        Desktop: layout === 'Desktop',
        OnViewChanged: new Subject(),
        OnTheme: new Subject(),
        OnTabChanged: new Subject<string>(),
        // Reads `granted` at each call, so a test can open the screen first and refuse the change
        // afterwards.
        GrantViewChange: async () => granted,
    };
    TestBed.configureTestingModule({
        imports: [PlaceViewScreen],
        providers: [
            { provide: viewService, useValue: view },
            { provide: dataService, useValue: data },
        ],
    });
    await TestBed.compileComponents();
    const fixture = TestBed.createComponent(PlaceViewScreen);
    const element = fixture.nativeElement as HTMLElement;
    // Plays the shell: it records the request and runs `sync` at once, as if whatever covered the
    // screen had closed. Without that call onRight would never fire for the tickets tab on a wide
    // screen.
    fixture.componentInstance.onPanel.subscribe(request => {
        asked.push(request);
        request.sync?.();
    });
    fixture.componentInstance.onRight.subscribe(() => turned++);
    fixture.componentRef.setInput('user', data.Get<User>('USER', user));
    fixture.componentRef.setInput('place', data.Get<Place>('PLACE', '10'));
    // Set before the first wait, because ngOnInit opens the order tab only if it finds no ticket.
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
    // Takes the middle part of the `data-id`: "placeview-order-footer" gives "order". The names
    // come in page order, not in the order of visits.
    const names = (selector: string) =>
        [...element.querySelectorAll(selector)].map(found => found.getAttribute('data-id')!.split('-')[1]);
    return {
        data,
        view,
        fixture,
        buttons: () => names('.zb-tab'),
        selected: () => names('.selected'),
        shown: () => names('section:not([hidden])'),
        // A section counts as made once it contains a ui-panel, even while it is hidden.
        made: () => names('section:has(ui-panel)'),
        tab: async (name: string) => {
            element.querySelector<HTMLElement>(`[data-id="placeview-${name}-footer"]`)!.click();
            await vi.waitFor(() => fixture.whenStable());
        },
    };
}

beforeEach(() => {
    emptyPanels();
    granted = true;
    asked = [];
    turned = 0;
});

// The tickets tab is made from the start on a phone, though not shown. Leaving the VIEW mode hides
// every section, but the chosen tab stays selected for the return.
it('makes each tab when it is first visited, and shows none beside an order or the settings', async () => {
    const screen = await open('Mobile');
    expect([screen.shown(), screen.made()]).toEqual([['order'], ['order', 'tickets']]);
    await screen.tab('products');
    expect([screen.shown(), screen.made()]).toEqual([['products'], ['order', 'tickets', 'products']]);
    screen.view.Mode = 'CART';
    screen.view.OnViewChanged.next(null);
    await screen.fixture.whenStable();
    expect([screen.shown(), screen.selected()]).toEqual([[], ['products']]);
});

// Tab names must match in full: "placeextras" opens its tab although the waiter has no button for
// it, while "reports" matches no tab and is ignored.
it('offers a waiter the tables and the orders, and opens the other tabs only when they are asked for by name', async () => {
    const screen = await open('Desktop', '2');
    expect(screen.buttons()).toEqual(['order', 'tickets']);
    for (const name of ['placeextras', 'reports']) screen.view.OnTabChanged.next(name);
    await screen.fixture.whenStable();
    expect(screen.shown()).toEqual(['extras']);
});

// The refusal comes before anything is emitted or created, so `asked` stays empty and the offers
// tab is not made.
it('stays where it is while an editor keeps its changes', async () => {
    const screen = await open('Desktop');
    granted = false;
    await screen.tab('offers');
    expect([screen.shown(), screen.made(), asked]).toEqual([['order'], ['order'], []]);
});

// The order tab stays current, since here the tickets are a column and not a tab. The request also
// carries `sync`, hence the looser toMatchObject.
it('turns the column with the orders on a wide screen, after what covered it has closed', async () => {
    const screen = await open('Desktop');
    await screen.tab('tickets');
    expect([screen.shown(), screen.selected(), turned]).toEqual([['order'], ['order'], 1]);
    expect(asked).toMatchObject([{ scnd: null, args: null }]);
});

// Opening with a ticket emits nothing. Leaving the tickets tab sends the request with nulls that
// clears the panel.
it('shows the ticket that an order ended with, and keeps it until the tab is left', async () => {
    const ticket = new Ticket(null, new TestSurroundings());
    const screen = await open('Mobile', '1', { ticket });
    expect([screen.shown(), asked]).toEqual([['tickets'], []]);
    await screen.tab('order');
    expect([screen.shown(), asked]).toEqual([['order'], [{ scnd: null, args: null }]]);
});
