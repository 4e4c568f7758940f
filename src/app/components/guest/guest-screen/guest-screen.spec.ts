import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { overlayService } from '../../../modules/common/overlay-service';
import { nearByControl } from '../../../modules/guest/near-by-control';
import { openBar } from '../../../modules/model/testing/test-bar';
import type { AskWaiter } from '../../../modules/model/ask-waiter';
import type { QrCode } from '../../../modules/model/qr-code';
import { syncService } from '../../../modules/sync-service';
import { openScreen } from '../../../../testing/screen';
import { GuestScreen } from './guest-screen';

/** A table of a venue whose waiters come to the tables. */
async function sitDown() {
    const bar = openBar();
    const { data, configure } = bar;
    configure({ optionTableService: '1' });
    data.qrcode = data.Get<QrCode>('QRCODE', '1');
    // OnLeft is a real Subject because the screen follows it from its constructor. Enable says yes
    // at once unless a test gives it another answer.
    const near = { OnLeft: new Subject<void>(), Enable: vi.fn(async () => true), Disable: vi.fn(), End: vi.fn() };
    const providers = [
        { provide: nearByControl, useValue: near },
        { provide: overlayService, useValue: { LoadAhead: vi.fn() } },
    ];
    const opened = await openScreen(GuestScreen, { data, providers });
    // What was sent waits for the network.
    Object.assign(TestBed.inject(syncService), { Changes: data.committed });
    // A function, so that each test reads the requests as they are at that moment.
    return { ...opened, bar, near, calls: (): readonly AskWaiter[] => data.qrcode!.requests };
}

it('an impatient guest calls one waiter', async () => {
    const { part, calls, settle, near } = await sitDown();
    // The answer is held back until both clicks are made, so the second one falls while the first
    // call is still under way.
    let arrive!: (near: boolean) => void;
    near.Enable.mockReturnValueOnce(new Promise(resolve => (arrive = resolve)));
    const button = part('guest-call-waiter')!;
    button.click();
    button.click();
    arrive(true);
    await settle();
    expect(calls()).toHaveLength(1);
});

it('a call is taken back before its table has told of it', async () => {
    const { screen, calls } = await sitDown();
    await screen.OnCallWaiter();
    await screen.OnEndWaiter(true);
    expect(calls().filter(({ IsValid }) => IsValid)).toEqual([]);
});

it('an order that its guest left without sending it is offered again', async () => {
    const { screen, part, bar, settle } = await sitDown();
    const offered = () => part('guest-make-order')!.querySelector('span')!.textContent;
    const leave = async () => {
        // Closes the panel as the back button does, past OnEndOrder.
        screen['panel'].set(null);
        await settle();
    };
    const start = offered();
    screen.OnMakeOrder();
    await leave();
    // An order that is opened and left empty changes nothing in what the button offers.
    expect(offered()).toBe(start);
    screen.OnMakeOrder();
    const ticket = screen['ticket']!;
    ticket.CartAdd(ticket.ToCart(bar.sell(2), []));
    await leave();
    expect(offered()).not.toBe(start);
});
