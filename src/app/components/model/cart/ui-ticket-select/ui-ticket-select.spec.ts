/*
 * Renders the ordering menu on a bar with test data and checks what cards, footer and order hold
 * after taps, searches, long presses and sending. Before each test the bar, the recorded panel
 * requests and the dialog's answer start anew. A test then fills the bar with `sell` and renders
 * the screen with `open`, which also makes the order. Dialogs are replaced by an `Ask` that
 * resolves to `answer`, so this has to be set before the tap that opens one. The last group also
 * replaces the date and the clock's ticks.
 */
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { alertService } from '../../../../modules/common/alert-service';
import { overlayService } from '../../../../modules/common/overlay-service';
import { toastService } from '../../../../modules/common/toast-service';
import type { Product } from '../../../../modules/model/product';
import type { QrCode } from '../../../../modules/model/qr-code';
import { openBar } from '../../../../modules/model/testing/test-bar';
import type { PanelRequest } from '../../../../modules/view-service';
import { openScreen } from '../../../../../testing/screen';
import { UiTicketSelect } from './ui-ticket-select';

let bar: ReturnType<typeof openBar>;
let asked: PanelRequest[];
/**
 * What the replaced dialog resolves to; undefined stands for a dialog that was called off.
 */
let answer: object | undefined;

beforeEach(() => {
    bar = openBar();
    asked = [];
    answer = undefined;
});

/** A product by its name, in a group or at the top. */
function sell(name: string, price: number, fields: Record<string, unknown> = {}, ...options: number[]): Product {
    const { objid, categories } = bar.sell(price, ...options);
    // These defaults are spread before `fields`, so a test can override them: `{ isgroup: '1' }`
    // wins over the '0' here.
    const own = { place: '1', status: 'AC', isgroup: '0', generic: '0', price: String(price) };
    const lists = { categories: categories.map(({ objid }) => objid!) };
    bar.data.Apply(
        { table: 'PRODUCT', objid: objid!, name, ...own, ...lists, ...fields },
        { table: 'PLACE', objid: '1', status: 'AC', products: [objid!] },
    );
    return bar.data.Get('PRODUCT', objid!);
}

async function open(layout: 'mobile' | 'desktop' = 'mobile') {
    const ticket = bar.order();
    // Reads `answer` when it is called, not when the screen opens, so a test can change the reply
    // between two taps.
    const Ask = vi.fn(async () => answer);
    const screen = await openScreen(UiTicketSelect, {
        data: bar.data,
        layout,
        inputs: { place: bar.place, ticket, active: true },
        providers: [{ provide: overlayService, useValue: { Ask } }],
    });
    screen.screen.onPanel.subscribe(request => asked.push(request));
    return {
        ...screen,
        ticket,
        Ask,
        card: (name: string) => screen.part(`tabselect-${name}-thumb`)!,
        // Clicks the first match inside the card and waits for the redraw. With '.drop' as the
        // mark the same helper takes a unit off.
        touch: async (name: string, mark = '.face, .tool') => {
            screen.part(`tabselect-${name}-thumb`)!.querySelector<HTMLElement>(mark)!.click();
            await screen.settle();
        },
        // Gives size and total as they are written on the screen; a part that is not drawn comes
        // out as undefined.
        footer: () => ['.size', '.total'].map(part => screen.element.querySelector(part)?.textContent?.trim()),
        // Cards may stay in the document below a hidden element, so those are filtered out before
        // the names are read.
        shown: () => {
            const cards = [...screen.element.querySelectorAll('ui-product-thumbnail')];
            return cards
                .filter(card => !card.closest('[hidden]'))
                .map(card => card.querySelector('.name')!.textContent!.trim());
        },
    };
}

it('says beside its tick that something on the order has run out, where nobody sees the order itself', async () => {
    const hake = sell('Merluza', 14.5);
    const { touch, element, settle, data } = await open();
    await touch('product-merluza');
    const isMissing = () => element.querySelector('.order')!.matches('.missing');
    expect(isMissing()).toBe(false);
    // The product runs out after it was added. The mark has to appear through the refresh of the
    // data alone, as nothing is tapped in between.
    data.Apply({ table: 'PRODUCT', objid: hake.objid!, place: '1', status: 'UN' });
    await settle();
    expect(isMissing()).toBe(true);
});

it('counts every tap at once, also while rows that arrive hold the redraws back', async () => {
    sell('Caña', 1.8);
    const { touch, footer, card, data } = await open();
    await touch('product-cana');
    expect(footer()).toEqual(['1', '1,80€']);
    // From here on the clock is off, so the next two taps must reach the footer and the card
    // without its help.
    data.Clock.Enable = false;
    await touch('product-cana');
    await touch('product-cana');
    // Three units at 1.80 make 5.40, and the count on the card has to agree with the footer.
    expect([footer(), card('product-cana').querySelector('.count')!.textContent!.trim()]).toEqual([
        ['3', '5,40€'],
        '3',
    ]);
});

it('shows on the next order nothing of the last, and takes off only what is on it', async () => {
    sell('Caña', 1.8);
    const { touch, card, ticket, set } = await open();
    await touch('product-cana');
    await touch('product-cana');
    // The first order still holds two units when the second one takes its place, so a count left
    // on the card could only come from there.
    const next = bar.place.CreateTicket(null);
    await set({ ticket: next });
    expect([card('product-cana').querySelector('.count'), ticket.isopen, next.isopen]).toEqual([null, false, true]);
    await touch('product-cana');
    await touch('product-cana', '.drop');
    // One unit was added to the new order and dropped again, which leaves 0 there; the two on the
    // first order must not be touched.
    expect([next.Length, ticket.Length]).toEqual([0, 2]);
    expect(TestBed.inject(alertService).Ask).not.toHaveBeenCalled();
});

it('leads into groups and ready-made choices and back, and leaves what is sold out', async () => {
    const group = sell('Cafés', 0, { isgroup: '1' });
    const coffee = sell('Café', 1.5, { parent: group.objid }, 0.3);
    sell('Agua', 1.8, { sort: '9' });
    const tea = sell('Té', 1.2, { parent: group.objid, sort: '2' });
    const { touch, tap, shown, settle, footer } = await open();
    // 'Varios' is the card for a product that is on no menu. It stands at the top level and is
    // absent inside a group.
    expect(shown()).toEqual(['Cafés', 'Agua', 'Varios']);
    await touch('product-cafes');
    expect(shown()).toEqual(['Café', 'Té']);
    await touch('product-cafe');
    // The coffee has an option to choose, so a tap opens a further level: the coffee as it comes,
    // and a card that leads to its options.
    expect(shown()).toEqual(['Café', 'Opciones']);
    await touch('direct-cafe');
    // Taken as it comes, the coffee costs its own 1.50, without the 0.30 of the option.
    expect(footer()).toEqual(['1', '1,50€']);
    await tap('tabselect-back-button');
    tea.status = 'UN';
    await settle();
    expect(shown()).toEqual(['Café']);
    // Once the group that is open and its last product are deleted there is nothing left to stand
    // in, and the menu has to return to the top level.
    coffee.status = group.status = 'DE';
    await settle();
    expect(shown()).toEqual(['Agua', 'Varios']);
});

it('takes away a ready-made choice that runs out while somebody looks at it', async () => {
    const cone = sell('Cono', 2.5, {}, 0);
    const [lemon] = cone.categories[0].options;
    // The choice consists of a single option, the lemon. It therefore depends wholly on whether
    // that option can be had.
    bar.data.Apply(
        { table: 'PRESELECTOPT', objid: '900', preselect: '90', prodopt: lemon.objid, status: 'AC' },
        { table: 'PRESELECT', objid: '90', product: cone.objid, name: 'Cono limón', options: ['900'] },
    );
    cone.AddSelect(bar.data.Get('PRESELECT', '90'));
    const { touch, shown, settle } = await open();
    await touch('product-cono');
    expect(shown()).toContain('Cono limón');
    // Only the option's row changes, not that of the ready-made choice, which must vanish all the
    // same.
    bar.data.Apply({ table: 'PRODUCTOPT', objid: lemon.objid!, product: cone.objid, status: 'UN' });
    await settle();
    expect(shown()).not.toContain('Cono limón');
});

it('says when a search leaves nothing, and finds the same again after it was cleared', async () => {
    sell('Caña', 1.8);
    const { shown, part, screen, settle } = await open();
    const search = async (text: string) => {
        // Calls the protected handler directly, so the test does not depend on how the search
        // field passes on its text.
        screen['OnProductSearch'](text);
        await settle();
        return [shown(), part('tabselect-noproducts-warning') !== null];
    };
    expect(await search('caña')).toEqual([['Caña', 'Varios'], false]);
    // 'Varios' stays through a search without being a match, so the warning has to appear although
    // one card is left.
    expect(await search('pan')).toEqual([['Varios'], true]);
    expect(await search('')).toEqual([['Caña', 'Varios'], false]);
    // The same text as two steps before: clearing must not leave behind a state in which a
    // repeated search counts as unchanged.
    expect(await search('pan')).toEqual([['Varios'], true]);
});

it('shows the whole menu for the next order, whatever was searched for the last one', async () => {
    sell('Caña', 1.8);
    sell('Pan', 0.5);
    const { shown, screen, set, element } = await open();
    screen['OnProductSearch']('pan');
    await set({});
    expect(shown()).toEqual(['Pan', 'Varios']);
    // The order goes away before the next one comes, and it is this step to null that clears the
    // search.
    await set({ ticket: null });
    await set({ ticket: bar.order() });
    expect([shown(), element.querySelector('input')!.value]).toEqual([['Caña', 'Pan', 'Varios'], '']);
});

it('tells whoever cannot see it that the next order begins with the whole menu', async () => {
    const group = sell('Cafés', 0, { isgroup: '1' });
    sell('Té', 1.2, { parent: group.objid });
    const { touch, set, element } = await open();
    const name = () => element.querySelector('.content')!.getAttribute('aria-label');
    await touch('product-cafes');
    expect(name()).toBe('Cafés');
    // Nothing is laid out here, as on the screen that an order leaves behind.
    await set({ ticket: null });
    // The label has to return from the group's name to that of the whole menu while there is no
    // order, before the next one is shown.
    expect(name()).toBe('productos');
});

// The columns are the title, the product's flags, its options, the units expected on the order,
// and the panels expected to be asked for.
it.each([
    ['a plain product', '00000', [], 3, []],
    ['a product with a choice to make', '00000', [1], 0, [{ amount: 3, options: [] }]],
    ['what is weighed', '00001', [], 0, []],
    ['what has the price of the day', '00010', [], 0, []],
])('a long press on %s asks how many', async (_what, flags, options, added, panels) => {
    const dish = sell('Plato', 5, { flags }, ...options);
    // Gives each category the type 'SINGLE', so that the second row has a choice to make and ends
    // in the options panel instead of on the order.
    for (const category of dish.categories) category.type = 'SINGLE';
    const { screen, ticket, settle, Ask } = await open();
    answer = { amount: 3 };
    await screen['OnPressed'](dish);
    await settle();
    // The dialog opens once for both rows with the flags '00000' and not at all for the other two,
    // whose amount cannot be asked for as a number of units.
    expect([ticket.Length, Ask.mock.calls.length]).toEqual([added, flags === '00000' ? 1 : 0]);
    expect(asked.map(({ args }) => ({ amount: args!.amount, options: args!.options }))).toEqual(panels);
});

it('sends once, says so when the order was taken, and pays large sums only with their invoice', async () => {
    sell('Cava', 1_600);
    const { touch, part, ticket, settle, data } = await open();
    await touch('product-cava');
    await touch('product-cava');
    // Both clicks come before anything settles, so the second one meets a sending that is still
    // under way.
    for (let time = 0; time < 2; time++) part('tabselect-cash-footer')!.click();
    await settle();
    // Two units at 1,600 make 3,200. The order is sent with cash as the intended payment, but it
    // is not paid: `payment` stays null.
    expect([ticket.status, ticket.pendpay, ticket.payment, bar.place.cart]).toEqual(['AC', 'PAYCASH', null, []]);
    expect(asked).toEqual([{ main: 'view', scnd: null, args: { ticket } }]);
    // The count of committed ticket rows shows that the second click did not send the order again.
    expect(data.committed.filter(({ entrynfo }) => entrynfo.table === 'TICKET')).toHaveLength(1);
    const { ShowAlert } = TestBed.inject(toastService);
    expect(ShowAlert).toHaveBeenCalledExactlyOnceWith('primary', 'COMANDA ENVIADA', 2_000);
});

it('changes nothing when the cash is called off, keeps an order that was refused for another try, and says when it is paid', async () => {
    sell('Caña', 1.8);
    bar.place.SetConfigOption('optionCashModal', true);
    const { touch, tap, ticket, data } = await open();
    await touch('product-cana');
    await tap('tabselect-cash-footer');
    // `answer` is still undefined here, so the dialog counts as called off: the order stays in the
    // cart as it was and no panel is asked for.
    expect([ticket.status, bar.place.cart, asked]).toEqual(['PR', [ticket], []]);
    data.refuses = true;
    answer = { amount: 20 };
    await tap('tabselect-cash-footer');
    // The cash was given but the commit was refused. The payment has to be taken back, or the next
    // try would begin with a paid order.
    expect([ticket.status, ticket.IsPaid, bar.place.cart, asked]).toEqual(['PR', false, [ticket], []]);
    expect(TestBed.inject(toastService).ShowAlert).not.toHaveBeenCalled();
    data.refuses = false;
    await tap('tabselect-cash-footer');
    // The third tap succeeds with the same answer of 20, which is kept in `given` as the cash
    // handed over.
    expect([ticket.status, ticket.given, bar.place.cart, asked.length]).toEqual(['PD', 20, [], 1]);
    const said = 'COMANDA ENVIADA · Pagado en efectivo';
    expect(TestBed.inject(toastService).ShowAlert).toHaveBeenCalledExactlyOnceWith('primary', said, 2_000);
});

it('an edited order that was emptied is cancelled itself', async () => {
    const beer = sell('Caña', 1.8);
    const order = bar.order(beer);
    order.status = 'AC';
    // The sent order leaves the cart and its copy takes the place, as when somebody edits an
    // order.
    bar.place.DelCart(order);
    const copy = order.Copy();
    bar.place.AddCart(copy);
    const { touch, tap, set } = await open();
    await set({ ticket: copy });
    await touch('product-cana', '.drop');
    await tap('tabselect-cancel-footer');
    // Cancelling the emptied copy must reach the order behind it, which is deleted, while the copy
    // goes from the cart and from the table.
    expect([order.status, bar.place.cart.includes(copy)]).toEqual(['DE', false]);
    expect(bar.data.Get<QrCode>('QRCODE', '1').tickets).not.toContain(copy);
});

describe('an offer that begins or ends while its order is in the editor', () => {
    // Both times lie on 4 January 2027, as months count from 0, and 11 seconds apart on either
    // side of a full minute.
    const [before, after] = [new Date(2027, 0, 4, 8, 14, 50), new Date(2027, 0, 4, 8, 15, 1)];

    /** Breakfast costs 3.50 in place of 3.80 while it is offered. */
    async function breakfast(ini: string, end: string) {
        // Only `Date` is replaced. Real timers keep running, so waiting for the screen to settle
        // still ends.
        vi.useFakeTimers({ now: before, toFake: ['Date'] });
        onTestFinished(() => void vi.useRealTimers());
        const seconds = new Subject<void>();
        // This has to happen before `open`, because the component takes the ticks from the clock
        // when it is constructed.
        Object.assign(bar.data.Clock, { OnOneSecondTick: seconds });
        const [coffee, toast] = [sell('Café', 1.8), sell('Tostada', 2)];
        const offer = bar.offer(3.5, [coffee], [toast]);
        const hours = { offer: offer.objid, status: 'AC', weekdays: '1111111', ini, end };
        bar.data.Apply(
            { table: 'OFFERPERIOD', objid: '900', ...hours },
            { table: 'OFFER', objid: offer.objid!, allday: '0', status: 'AC', price: '3.50', periods: ['900'] },
        );
        bar.place.SetConfigOption('optionCreditCard', true);
        const opened = await open();
        opened.ticket.CartAdd(...[coffee, toast].map(product => opened.ticket.ToCart(product, [])));
        await opened.settle();
        // The time is moved before the tick is sent, since the tick makes the component read
        // `Date.now()`.
        const turn = async () => {
            vi.setSystemTime(after);
            seconds.next();
            await opened.settle();
        };
        return { ...opened, turn };
    }

    // An offer until 08:14 still holds at 08:14:50 and is over at 08:15:01. Without it the two
    // products cost 1.80 + 2.00 = 3.80.
    it.each([
        ['ends', '07:00', '08:14', '3,50€', '3,80€'],
        ['begins', '08:15', '10:00', '3,80€', '3,50€'],
    ])('changes the sum on the screen when it %s', async (_, ini, end, one, other) => {
        const { footer, turn } = await breakfast(ini, end);
        expect(footer()).toEqual(['2', one]);
        await turn();
        expect(footer()).toEqual(['2', other]);
    });

    it.each([
        ['sent', 'prepare', '07:00', '08:14', 3.5],
        ['paid by card', 'card', '07:00', '08:14', 3.5],
        ['paid by card', 'card', '08:15', '10:00', 3.8],
    ])('leaves an order at the sum that the screen showed when it was %s', async (_, button, ini, end, sum) => {
        const { ticket, tap } = await breakfast(ini, end);
        // The time passes the full minute without a tick, so the screen still shows the old sum
        // when the button is tapped. That sum has to be the one that is kept.
        vi.setSystemTime(after);
        await tap(`tabselect-${button}-footer`);
        expect([ticket.status === 'PR', ticket.price, ticket.isagreed]).toEqual([false, sum, false]);
        expect(TestBed.inject(alertService).Tell).not.toHaveBeenCalled();
    });

    it('is asked for and taken at one sum, however long the dialog is open', async () => {
        const { ticket, tap, turn, Ask } = await breakfast('07:00', '08:14');
        bar.place.SetConfigOption('optionCashModal', true);
        // The minute turns while the dialog is open. The price is read before and after the turn
        // and must be 3.50 both times, or the guest would pay another sum than was asked for.
        Ask.mockImplementation(async () => {
            const asked = ticket.price;
            await turn();
            expect([asked, ticket.price]).toEqual([3.5, 3.5]);
            return { amount: 3.5 };
        });
        await tap('tabselect-cash-footer');
        expect([ticket.IsPaid, ticket.price, ticket.given]).toEqual([true, 3.5, 3.5]);
    });
});
