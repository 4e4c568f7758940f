/*
 * Drives the venue shell in a test bed with stubbed services and checks mainly which panels are on
 * view after a series of requests. Module variables carry the state: `beforeEach` builds fresh
 * data, `open` creates the screen and fills `view`, `shell`, `element` and `draw`, and `loaded`
 * also waits until the loading gate has opened. A test therefore calls one of these two before it
 * touches the shell. Requests then go in through `ask` or the shell's own methods, and results are
 * read from the DOM by `shown` or from the stubs' calls. Timers are fake, so time moves just when
 * a test advances it.
 */
import { Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Subject, Subscription } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { alertService } from '../../../../modules/common/alert-service';
import { backService } from '../../../../modules/common/back-service';
import { httpService } from '../../../../modules/common/http-service';
import { platformService } from '../../../../modules/common/platform-service';
import { toastService } from '../../../../modules/common/toast-service';
import { dataService } from '../../../../modules/data-service';
import type { Place } from '../../../../modules/model/place';
import { Product } from '../../../../modules/model/product';
import { TestSurroundings } from '../../../../modules/model/testing/test-surroundings';
import { PayAccount } from '../../../../modules/model/pay-account';
import { Ticket } from '../../../../modules/model/ticket';
import type { User } from '../../../../modules/model/user';
import { printService } from '../../../../modules/print-service';
import { storeService } from '../../../../modules/store-service';
import { syncService } from '../../../../modules/sync-service';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { ticketPrinting } from '../../../model/ticket/ticket-printing';
import { emptyPanels } from '../../../../../testing/screen';
import { PANELS } from './panels';
import { PlaceScreen } from './place-screen';

/** A screen that knows some of the inputs, hears of its tabs, and asks for other panels. */
@Component({ selector: 'ui-test-panel', template: '' })
class TestPanel {
    /**
     * The shell has `place`, `ticket` and `active` to hand out as well. Declaring `user` alone
     * lets a test prove that a panel gets on with fewer inputs than the shell offers.
     */
    @Input() user: User | null = null;
    @Output() readonly onPanel = new EventEmitter<PanelRequest>();
    @Output() readonly onRight = new EventEmitter<void>();
    readonly tabs: string[] = [];

    constructor() {
        // Subscribed while the panel is being created, because the shell publishes a waiting tab
        // as soon as the panel reports that it is ready.
        inject(viewService).OnTabChanged.subscribe(tab => this.tabs.push(tab));
        made.push(this);
    }
}
/**
 * Collects instances across tests, so a test takes the last one for its own.
 */
const made: TestPanel[] = [];

const ticked = new Subject<void>();
const stages = new Subject<number>();
const printing = { OpenDrawer: vi.fn() };
const toast = { ShowAlert: vi.fn() };
/**
 * One object for all tests. Some of them overwrite `IsStageReady` and `LoadPercent`, which
 * `beforeEach` puts back; the gate reads both anew at each check.
 */
const sync = {
    IsStageReady: true,
    LoadStage: 9,
    LoadPercent: { act: 1 },
    OnRefreshStage: stages,
    OnExpired: new Subject(),
    OnRefreshPercent: new Subject(),
    OnStageReady: new Subject(),
    UploadChanges: vi.fn(),
};

class VenueData extends TestSurroundings {
    override readonly Clock = { Enable: true, OnRefreshTick: new Subject<void>(), OnOneSecondTick: ticked };
    /**
     * Made with each `VenueData`, so its calls start empty in every test.
     */
    readonly SetPlace = vi.fn(async (): Promise<void> => undefined);
    user: User | null = null;
}

let data: VenueData;
let view: viewService;
let shell: PlaceScreen;
let element: HTMLElement;
let draw: () => Promise<void>;

async function open(layout: 'desktop' | 'mobile' = 'desktop'): Promise<void> {
    const [_isMobile, _isDesktop] = [layout === 'mobile', layout === 'desktop'];
    const platform = {
        _isMobile,
        _isDesktop,
        LegacyMobile: _isMobile,
        LegacyDesktop: _isDesktop,
        is: () => false,
        OnThemeChanged: new Subject(),
        OnKioskChanged: new Subject(),
        OnLayoutChanged: new Subject(),
    };
    // The providers must be in place before the first `inject`, which fixes them. `viewService`,
    // `alertService` and `backService` are not replaced here, so tests spy on them or answer their
    // requests.
    TestBed.configureTestingModule({
        imports: [PlaceScreen],
        providers: [
            { provide: dataService, useValue: data },
            { provide: syncService, useValue: sync },
            { provide: platformService, useValue: platform },
            { provide: httpService, useValue: { IsOnline: true, OnOnline: new Subject() } },
            { provide: printService, useValue: printing },
            { provide: storeService, useValue: {} },
            { provide: ticketPrinting, useValue: { Follow: () => new Subscription() } },
            { provide: toastService, useValue: toast },
        ],
    });
    await TestBed.compileComponents();
    view = TestBed.inject(viewService);
    const fixture = TestBed.createComponent(PlaceScreen);
    shell = fixture.componentInstance;
    element = fixture.nativeElement;
    // Advancing by 0 ms lets settled promises and due timers run before the first drawing; the 20
    // ms and the second drawing catch what that drawing set off. Each call moves the fake clock on
    // by 20 ms.
    draw = async () => {
        await vi.advanceTimersByTimeAsync(0);
        fixture.detectChanges();
        await vi.advanceTimersByTimeAsync(20);
        fixture.detectChanges();
    };
    await draw();
}

async function loaded(layout?: 'desktop' | 'mobile'): Promise<void> {
    await open(layout);
    // The gate starts its 100 ms when the screen is created. With the drawings before and after,
    // 20 + 100 + 20 = 140 ms have passed at the end: the gate is open, but `OnRendered`, due 1,000
    // ms after the opening, has not run yet.
    await vi.advanceTimersByTimeAsync(100);
    await draw();
}

/** The panels that a person sees, by the ends of their identifiers. */
function shown(): string[] {
    // `closest` looks at the panel itself and at all that encloses it, so a panel in a hidden
    // column counts as unseen too.
    const isSeen = (panel: Element) => !panel.closest('[hidden], .shut');
    // Drops a leading `place` and turns `-`, any one character and `panel-` into a space:
    // `placeview-xpanel-cash` would read `view cash`.
    return [...element.querySelectorAll('ui-panel')].filter(isSeen).map(panel =>
        panel
            .getAttribute('data-id')!
            .replace(/^place/, '')
            .replace(/-.panel-/, ' '),
    );
}

async function ask(...requests: PanelRequest[]): Promise<void> {
    // One after the other, since `OnPanel` waits for permission before it applies a request.
    // Nothing is drawn on purpose until the last one is through.
    for (const request of requests) await shell.OnPanel(request);
    await draw();
}

beforeEach(() => {
    emptyPanels();
    // Has to come before the screen is created, or its gate and delays would run on real time.
    vi.useFakeTimers();
    vi.clearAllMocks();
    Object.assign(sync, { IsStageReady: true, LoadPercent: { act: 1 } });
    data = new VenueData();
    data.Apply(
        { table: 'USER', objid: '1', firstname: 'Carmen', places: ['10'] },
        { table: 'PLACE', objid: '10', name: 'Bar La Esquina', status: 'AC', user: '1', printer: '3' },
    );
    data.Tick();
    // The shell's constructor reads user and place once to follow their changes, so both must be
    // set before `open`.
    data.user = data.Get<User>('USER', '1');
    data.place = data.Get<Place>('PLACE', '10');
});

afterEach(() => {
    // Destroying the screen clears its pending timers, which are fake ones; that is why real time
    // returns only afterwards.
    TestBed.resetTestingModule();
    vi.useRealTimers();
});

const close: PanelRequest = { scnd: null, args: null };

describe('the panels', () => {
    // Functions, because the table of cases is built before `beforeEach` has assigned `data`. Each
    // call also gives a new object, so the two layouts do not share one.
    const product = (): PanelRequest => ({ args: { product: new Product(null, data) } });
    const order = (): PanelRequest => ({ main: 'cart', scnd: null, args: { ticket: new Ticket(null, data) } });
    const opts = (): PanelRequest => ({ scnd: 'opts', ...product() });
    const till: PanelRequest = { main: 'view', scnd: 'cash', args: { cash: true } };

    // Each row gives the requests, then what a desktop shows, then what a mobile shows. A closed
    // till leaves the right column open on a desktop, so the ticket list appears there. An editor
    // without arguments opens no column, yet still covers the first panel on a mobile. An order
    // outlives `close`, which empties the arguments, because `PanelState` keeps the ticket apart
    // in `_cart`. `moon` has no mode, so the view keeps its last one.
    it.each<[string, () => PanelRequest[], string[], string[]]>([
        ['nothing', () => [], ['view view'], ['view view']],
        ['the till', () => [till], ['view view', 'view cash'], ['view cash']],
        ['a closed till', () => [till, close], ['view view', 'view tickets'], ['view view']],
        ['a product', () => [{ scnd: 'product', ...product() }], ['view view', 'view product'], ['view product']],
        ['an editor of nothing', () => [{ scnd: 'product', args: null }], ['view view'], []],
        ['the settings', () => [{ main: 'edit' }], ['edit edit', 'edit reports'], ['edit edit']],
        ['an order', () => [order()], ['ticket select', 'ticket ticket'], ['ticket select']],
        ['its options', () => [order(), opts()], ['ticket select', 'ticket product'], ['ticket product']],
        ['no options', () => [order(), opts(), close], ['ticket select', 'ticket ticket'], ['ticket select']],
        ['its lines', () => [order(), { scnd: 'cart' }], ['ticket select', 'ticket ticket'], ['ticket ticket']],
        ['an unknown panel', () => [till, { main: 'moon' }], ['view view', 'view cash'], ['view cash']],
    ])('that show for %s', async (_case, requests, desktop, mobile) => {
        await loaded('desktop');
        await ask(...requests());
        expect(shown()).toEqual(desktop);
        TestBed.resetTestingModule();
        await loaded('mobile');
        await ask(...requests());
        expect(shown()).toEqual(mobile);
    });

    it('keep what they show when an earlier one ends its close late', async () => {
        await loaded('mobile');
        // The lone `scnd: null` remembers the first product's arguments as closing. The second
        // `opts()` brings new ones, so the late `args: null` finds a difference and is dropped.
        await ask(order(), opts(), { scnd: null }, opts(), { args: null });
        expect(shown()).toEqual(['ticket product']);
        // Now nothing opens in between: the remembered arguments are still the current ones, so
        // `args: null` does empty them. Options without a product then show nothing.
        await ask({ scnd: null }, { args: null }, { scnd: 'opts' });
        expect(shown()).toEqual([]);
    });

    it('stay as they are while somebody keeps what they changed on an order, and drop it otherwise', async () => {
        await loaded();
        const place = data.place!;
        const ticket = Object.assign(new Ticket(null, data), { place }).Copy();
        place.AddCart(ticket);
        ticket.comments = 'Sin ajo';
        await ask({ main: 'cart', scnd: null, args: { ticket } });
        const asked = vi
            .spyOn(TestBed.inject(alertService), 'Ask')
            .mockResolvedValueOnce(false)
            .mockResolvedValue(true);
        // Array elements are evaluated in order, so the cart is read after the request has been
        // decided. The first answer is no and keeps the copy; the second is yes and removes it.
        expect([await shell.OnPanel({ main: 'edit' }), place.cart]).toEqual([false, [ticket]]);
        expect([await shell.OnPanel({ main: 'edit' }), place.cart]).toEqual([true, []]);
        expect(asked).toHaveBeenCalledTimes(2);
    });

    it('stay as they are while an editor keeps its changes', async () => {
        await loaded();
        const sync = vi.fn();
        // Plays an editor with unsaved changes that refuses each request to close. The request's
        // `sync` runs only once a request is granted, and `SetPlace` only once leaving is, so
        // neither may have been called.
        view.OnCloseRequest.subscribe(() => view.OnCloseResponse(false));
        expect(await shell.OnPanel({ main: 'edit', sync })).toBe(false);
        await shell.OnClose();
        await draw();
        expect([shown(), sync.mock.calls, data.SetPlace.mock.calls]).toEqual([['view view'], [], []]);
    });

    it('uncover the ticket list when it is asked for, and hide it when it was in view', async () => {
        await loaded();
        // `sync` runs after the panels have changed, but while the shell still knows whether
        // something covered the list. After the till it did, so the column stays open; the second
        // time nothing did, so the open column is turned over and closes.
        const tickets = { ...close, sync: () => shell.OnRight() };
        await ask(till, tickets);
        expect(shown()).toEqual(['view view', 'view tickets']);
        await ask(tickets);
        expect(shown()).toEqual(['view view']);
    });
});

describe('a screen of its own', () => {
    let arrive: () => void;

    beforeEach(() => {
        // The load stays pending until the test calls `arrive`, which is set only when the shell
        // asks for the screen. This hook runs after the outer one, so `emptyPanels` cannot undo
        // it.
        const load = () => new Promise<typeof TestPanel>(resolve => (arrive = () => resolve(TestPanel)));
        Object.assign(PANELS, { 'ui-place-view': load });
    });

    it('takes the inputs that it knows, and hears the tab that was asked for while it loaded', async () => {
        await loaded();
        // The panel has not loaded, so the shell holds the tab back and publishes it when the
        // panel is ready.
        shell.OnMenu('placeproducts');
        await draw();
        arrive();
        await draw();
        const [last] = made.slice(-1);
        expect([last.user, last.tabs]).toEqual([data.user, ['placeproducts']]);
        last.onPanel.emit({ main: 'edit' });
        await draw();
        expect(shown()).toEqual(['edit edit', 'edit reports']);
    });
});

it('opens when the venue has all it needs, and never hides what is being done again', async () => {
    Object.assign(sync, { IsStageReady: false, LoadPercent: { act: 0.4 } });
    await open();
    expect([shell.View, shown()]).toEqual(['LOADING', []]);
    Object.assign(sync, { IsStageReady: true, LoadPercent: { act: 1 } });
    // The number sent does not matter to the gate, which looks at `sync` itself. This check starts
    // the 100 ms, but `act` is 0.9 when they end, so the gate stays closed and waits for another
    // check.
    stages.next(7);
    sync.LoadPercent = { act: 0.9 };
    await vi.advanceTimersByTimeAsync(200);
    expect(shell.IsLoading).toBe(true);
    sync.LoadPercent = { act: 1 };
    stages.next(8);
    await vi.advanceTimersByTimeAsync(100);
    // Once open, the gate returns from each check at once, so a new load does not bring the
    // loading view back.
    sync.IsStageReady = false;
    stages.next(0);
    await draw();
    expect([shell.View, shown()]).toEqual(['VIEW', ['view view']]);
});

it('starts a new venue with its settings, and leads nowhere else before it is saved', async () => {
    // A place still to be inserted makes the shell's constructor ask for `edit` instead of `view`.
    data.place = data.NewObject('PLACE', null) as Place;
    await loaded();
    expect(shown()).toEqual(['edit edit', 'edit reports']);
    expect(element.querySelector('[data-id=menu-placeproducts-button]')).toBeNull();
});

it('tells who took money for an order that another device had been paid for to give it back', async () => {
    await loaded();
    const Tell = vi.spyOn(TestBed.inject(alertService), 'Tell').mockResolvedValue();
    data.place!.OnPaidTwice.next({
        ticket: Object.assign(new Ticket(null, data), { orderno: '20270101-26' }),
        order: null,
    });
    expect(Tell).toHaveBeenCalledExactlyOnceWith('Ya estaba pagada', expect.stringContaining('la comanda #26'));
    const ticket = Object.assign(new Ticket(null, data), { orderno: '20270101-27' });
    data.place!.OnBackTwice.next({ ticket, amount: 2.5 });
    expect(Tell).toHaveBeenLastCalledWith('Ya estaba devuelto', expect.stringMatching(/#27.* 2,50€/));
    const account = Object.assign(new PayAccount(null, data), { name: 'Peña' });
    const charged = Object.assign(new Ticket(null, data), { orderno: '20270101-28', account });
    const meant = Object.assign(new PayAccount(null, data), { name: 'Vecinos' });
    data.place!.OnOtherAccount.next({ ticket: charged, meant });
    expect(Tell).toHaveBeenLastCalledWith('Está en otra cuenta', expect.stringMatching(/#28.*Peña.*Vecinos/));
    // Both are sent in one go for the same account object. The first waits a microtask before it
    // tells, in which the second adds its price: 10 + 20.5 gives one message of 30,50€. With the
    // three before, that makes four calls.
    for (const price of [10, 20.5]) {
        const settled = Object.assign(new Ticket(null, data), { account, paidon: new Date(), price });
        data.place!.OnPaidTwice.next({ ticket: settled, order: null });
    }
    await draw();
    expect(Tell).toHaveBeenCalledTimes(4);
    expect(Tell).toHaveBeenLastCalledWith('Ya estaba pagada', expect.stringMatching(/Peña.* 30,50€/));
});

it('shows the time as it passes', async () => {
    // One second before the minute turns: the 140 ms of `loaded` still leave the clock at 21:07.
    vi.setSystemTime(new Date(2027, 0, 1, 21, 7, 59));
    await loaded();
    expect(element.querySelector('time')!.textContent).toBe('21:07');
    vi.setSystemTime(new Date(2027, 0, 1, 21, 8, 0));
    ticked.next();
    await draw();
    expect(element.querySelector('time')!.textContent).toBe('21:08');
});

it.each([
    ['is told to close while it still opens, closes after that', ['ionWillOpen', 'ionWillClose'], 1],
    ['is opened again while it closes, stays open', ['ionWillClose', 'ionWillOpen'], 0],
])('a side menu that %s', async (_case, events, closed) => {
    await loaded('mobile');
    const menu = element.querySelector('ion-menu')!;
    const close = vi.fn();
    // The menu claims to be open at all times, so the number of closes depends only on whether the
    // shell's 500 ms delay survived the events. An opening after the closing cancels it; one
    // before has nothing to cancel.
    Object.assign(menu, { isOpen: async () => true, close });
    for (const event of events) menu.dispatchEvent(new CustomEvent(event));
    await vi.advanceTimersByTimeAsync(1_000);
    expect(close).toHaveBeenCalledTimes(closed);
});

it('opens the drawer at the main printer', async () => {
    const printer = (objid: string, type: string, status = 'AC') =>
        data.Apply({ table: 'PRINTER', objid, type, status, device: `device-${objid}`, rasppi: '3' });
    await loaded();
    // The place names `3` as its printer, and each printer points to it by `rasppi`. A kitchen
    // type and a `BAR` with status `DE` yield no main printer, so the first try ends in a toast;
    // the active printer 6 does yield one.
    data.Apply({ table: 'RASPPI', objid: '3', id: 'A1', place: '10', printers: ['4', '5', '6'] });
    printer('4', 'KIT');
    printer('5', 'BAR', 'DE');
    shell.OnMenu('opendrawer');
    expect([toast.ShowAlert.mock.calls.length, printing.OpenDrawer.mock.calls.length]).toEqual([1, 0]);
    printer('6', 'BAR');
    shell.OnMenu('opendrawer');
    // The device is the third argument of `OpenDrawer`, after the source and the place.
    expect(printing.OpenDrawer.mock.calls[0][2].device).toBe('device-6');
    data.Apply({ table: 'RASPPI', objid: '3', id: '__old__', place: '10', updated: '2027-01-01 12:00:01' });
    shell.OnMenu('opendrawer');
    expect(printing.OpenDrawer.mock.calls[1][2].device).toBe('__old_BAR');
});

it('Back asks before it leaves an order that was in the cart already, as for who comes back to the venue', async () => {
    const place = data.place!;
    const cart = place.CreateTicket(null);
    cart.CartAdd(cart.ToCart(new Product(null, data), []));
    // Spied on the prototype, because the service does not exist yet and the shell checks the cart
    // while it is being constructed. The cart has to be filled before that, too.
    const below = vi.spyOn(backService.prototype, 'OpenBelow');
    await loaded();
    expect(below).toHaveBeenCalledOnce();
});

it('a venue that somebody deletes is left once what was sold there is sent', async () => {
    await loaded();
    const [told, steps] = [vi.spyOn(TestBed.inject(alertService), 'Tell'), [] as string[]];
    // All three stubs write into one list, which makes their order across the services comparable:
    // the sales must be sent before the place is let go.
    told.mockImplementation(async () => void steps.push('told'));
    sync.UploadChanges.mockImplementation(async () => void steps.push('sent'));
    data.SetPlace.mockImplementation(async () => void steps.push('left'));
    data.Apply({ table: 'PLACE', objid: '10', name: 'Bar La Esquina', status: 'DE', user: '1' });
    data.Tick();
    await draw();
    expect([steps, view.View]).toEqual([['told', 'sent', 'left'], 'USER']);
});
