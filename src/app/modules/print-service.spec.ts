// @vitest-environment jsdom
import { Injector } from '@angular/core';
import { beforeEach, expect, it, vi } from 'vitest';
import { httpService } from './common/http-service';
import { languageService } from './common/language-service';
import { platformService } from './common/platform-service';
import { toastService } from './common/toast-service';
import type { Place } from './model/place';
import type { Ticket } from './model/ticket';
import type { Printer } from './model/paper/printed-page';
import { printService } from './print-service';
import * as frames from './print/frames';
import { syncService } from './sync-service';

vi.mock('./print/frames', () => ({ htmlHeight: async () => 40.4, browserPrint: vi.fn(async () => undefined) }));

const DoRequest = vi.fn();
const ShowAlert = vi.fn();
const kitchen: Printer = { objid: '5', device: 'kit', type: 'KIT', font: 8, width: 58 };
/**
 * The ticket below holds this very object, so a test that sets IsPOSDevice here changes what the
 * service sees.
 */
const place = { objid: '1', name: 'La Esquina', IsPOSDevice: false, printsvc: null };
const ticket = { objref: '9', orderno: '20270101-7', place: place as unknown as Place } as Ticket;
let printer: printService;

function slip(text: string): Element {
    const element = document.createElement('div');
    element.innerHTML = text;
    return element;
}

beforeEach(() => {
    // Forgets the calls but keeps the implementations, so browserPrint still resolves. The answer
    // of DoRequest, which some tests replace, is set again below.
    vi.clearAllMocks();
    place.IsPOSDevice = false;
    // The service fetches its style sheets while it is constructed, so this must stand before
    // injector.get. Each call makes a new Response because a body can be read only once.
    vi.stubGlobal('fetch', async () => new Response('td { padding: 0 }'));
    DoRequest.mockResolvedValue({ errorcode: 0 });
    const injector = Injector.create({
        providers: [
            { provide: printService, deps: [] },
            { provide: syncService, useValue: { DoRequest } },
            { provide: toastService, useValue: { ShowAlert } },
            { provide: languageService, useValue: { tr: (key: string) => key } },
            { provide: platformService, useValue: { is: () => false } },
            { provide: httpService, useValue: {} },
        ],
    });
    printer = injector.get(printService);
});

it('sends each slip once, also when several screens ask, and different slips of one order both', async () => {
    const sent = [slip('2 cañas'), slip('2 cañas'), slip('1 tapa')];
    // The calls start in the same tick. The first two slips have equal markup and so the same key,
    // and the second call gets the promise of the first: three answers from two requests.
    expect(await Promise.all(sent.map(elem => printer.SendChange('test', ticket, kitchen, elem)))).toEqual([
        true,
        true,
        true,
    ]);
    expect(DoRequest).toHaveBeenCalledTimes(2);
    const [path, params, page] = DoRequest.mock.calls[0];
    expect(path).toBe('printer/service/doprint.php');
    expect(params).toEqual({ place: '1', printer: 'kit', record: '5', height: 40.4, target: 'KIT' });
    expect(page).toContain('font-size: 10px !important;');
    expect(page).toContain('2 cañas');
});

it('tells everybody who asked when a slip was not printed, and prints a receipt here instead', async () => {
    DoRequest.mockResolvedValue({ errorcode: 4 });
    // Each call builds a new element, so the two match by their markup and share one failed
    // result.
    const ask = () => printer.SendChange('test', ticket, kitchen, slip('1 tapa'));
    expect(await Promise.all([ask(), ask()])).toEqual([false, false]);
    expect(frames.browserPrint).not.toHaveBeenCalled();
    await printer.SendTicket('test', ticket, kitchen, slip('Total'));
    expect(frames.browserPrint).toHaveBeenCalledTimes(1);
});

it('says of a slip for a printer without paper that it comes later, and sends it no second time', async () => {
    DoRequest.mockResolvedValue({ errorcode: 0, waits: true });
    // An errorcode of 0 counts as printed even with waits set, so the caller has no reason to send
    // the slip again.
    expect(await printer.SendChange('test', ticket, kitchen, slip('1 tapa'))).toBe(true);
    expect(ShowAlert.mock.calls).toEqual([['warning', '@print_change_waits']]);
});

it('opens the drawer only from a till', async () => {
    const bar: Printer = { objid: '6', device: 'bar', type: 'BAR' };
    // This returns before any request, so calls[0] below belongs to the receipt and calls[1] to
    // the second attempt at the drawer.
    expect(await printer.OpenDrawer('test', ticket.place!, bar)).toBe(false);
    await printer.SendTicket('test', ticket, bar, slip('Total'), true);
    expect(DoRequest.mock.calls[0][1]).not.toHaveProperty('drawer');
    place.IsPOSDevice = true;
    expect(await printer.OpenDrawer('test', ticket.place!, bar)).toBe(true);
    expect(DoRequest.mock.calls[1].slice(1, 3)).toEqual([{ place: '1', printer: 'bar', drawer: 'true' }, 'drawer']);
});
