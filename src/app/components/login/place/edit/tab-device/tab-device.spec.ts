/*
 * Drives the device settings of a venue and checks what reaches its records. open() builds a venue
 * with two printers from rows, opens TabDevice on it and hands back helpers that edit controls and
 * read what was committed. A test then changes controls or printer entries, saves or cancels, and
 * compares the records with the outcome it expects. Some tests apply further rows in between, as
 * if somebody else had saved meanwhile, to see whose values win.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../../testing/screen';
import { alertService } from '../../../../../modules/common/alert-service';
import { openBar } from '../../../../../modules/model/testing/test-bar';
import { PrintProduct } from '../../../../../modules/model/print-product';
import type { User } from '../../../../../modules/model/user';
import { printService } from '../../../../../modules/print-service';
import { withEntry, withoutEntry } from './device-entry';
import { TabDevice } from './tab-device';

/**
 * The entries of this device in the option lists are expected under this name.
 */
const DEVICE = 'test-device';

/** A bar that prints on a printer for receipts and on one for its beer. */
async function open(layout: 'mobile' | 'desktop' = 'desktop', options: Record<string, string> = {}) {
    const bar = openBar();
    const [beer, wine] = [bar.sell(2), bar.sell(3)];
    const { data, place } = bar;
    const printer = { table: 'PRINTER', rasppi: '1', status: 'AC', width: '80', font: '12', copies: '1' } as const;
    bar.configure(options);
    // Printer 1 is the bar printer and has no products. Printer 2 prints the beer through link 5.
    // The RASPPI row ties both to the venue, so indexes 0 and 1 in the tests mean bar and beer.
    data.Apply(
        { table: 'USER', objid: '1' },
        { ...printer, objid: '1', type: 'BAR', name: 'Barra', device: 'bar', oncash: '1' },
        { ...printer, objid: '2', type: 'SPC', name: 'Cerveza', device: 'beer', products: ['5'] },
        { table: 'PRINTERPRODUCT', objid: '5', printer: '2', product: beer.objid, status: 'AC' },
        { table: 'RASPPI', objid: '1', place: '1', status: 'ONLINE', id: 'BAR-1', printers: ['1', '2'] },
        { table: 'PLACE', objid: '1', status: 'AC', user: '1', printer: '1' },
    );
    // Three answers are possible: false for a taken identifier, null when no answer could be had,
    // and true for the rest.
    const Available = vi.fn(async (_place: string, id: string) =>
        id === 'taken' ? false : id === 'lost' ? null : true,
    );
    const opened = await openScreen(TabDevice, {
        data,
        layout,
        inputs: { place, user: data.Get<User>('USER', '1') },
        providers: [{ provide: printService, useValue: { Available } }],
    });
    // splice empties the list while reading it, so a second call gives only what was committed
    // after the first.
    const sent = () => data.committed.splice(0).map(({ entrynfo }) => entrynfo as Record<string, unknown>);
    const { controls } = opened.screen.PlaceForm;
    // setValue from code leaves a control pristine. It is marked dirty as typing would do, or
    // CanAcceptChanges would stay false.
    const type = async (key: keyof typeof controls, value: unknown) => {
        controls[key].setValue(value as never);
        controls[key].markAsDirty();
        await opened.settle();
    };
    return { ...opened, bar, place, beer, wine, Available, controls, sent, type };
}

// With null the entry is the bare name, otherwise the value follows after a semicolon. An entry
// that already has the value keeps its place, as "me;90" does. A changed one moves to the end, and
// duplicates shrink to one: "me;90|other|me;80" with 70 gives "other|me;70".
it.each([
    ['', null, 'me'],
    ['me', null, 'me'],
    ['me|other', null, 'other|me'],
    ['me;90|other', '90', 'me;90|other'],
    ['me;90|other|me;80', '70', 'other|me;70'],
])('sets the entry of a device in the list "%s" to %s', (list, value, result) => {
    expect(withEntry(list, 'me', value)).toBe(result);
    // Removal has to find the entry with a value as well as the bare one, and leaves an empty text
    // when nobody else is listed.
    expect(withoutEntry(result, 'me')).toBe(list.includes('other') ? 'other' : '');
});

it('saves how this device works and leaves the others alone', async () => {
    const { screen, place, type, sent } = await open('desktop', {
        optionPosTerminal: 'other',
        optionZoomLevel: 'other;50',
    });
    await type('optionPosTerminal', true);
    await type('optionZoomLevel', 75);
    expect(screen.CanAcceptChanges).toBe(true);
    await screen.AcceptChanges();
    expect(place.GetConfigList('optionPosTerminal')).toBe(`other|${DEVICE}`);
    expect(place.GetConfigList('optionZoomLevel')).toBe(`other;50|${DEVICE};75`);
    // Only options of the device were touched, so neither the print service nor a printer may be
    // written along with them.
    expect(sent().some(({ table }) => table === 'RASPPI' || table === 'PRINTER')).toBe(false);
});

it('keeps the keyboard of a device that is saved from the view for phones', async () => {
    const { screen, place, type } = await open('mobile', { optionVirtualKeyboard: DEVICE });
    // The phone view sets the keyboard option to false and disables it. Saving another option must
    // not take that false for a choice of the person.
    await type('optionScrollbar', true);
    await screen.AcceptChanges();
    expect(place.isKiosk).toBe(true);
});

it('changes no printer before the settings are saved', async () => {
    const { screen, place, sent, controls, tap, settle } = await open();
    const [bar, beer] = controls.printers.value;
    await screen.OnDelPrinterDevice(bar);
    screen.OnSetPrinterDevice(beer);
    await settle();
    // The removal has made the list dirty, yet saving has to wait while the form of a printer is
    // open.
    expect(screen.CanAcceptChanges).toBe(false);
    screen.DeviceForm.patchValue({ width: '58', top: '', left: '4.7', copies: '' });
    screen.OnAcceptPrinterDevice();
    screen.PlaceForm.controls.optionPrintService.setValue(false);
    await screen.CancelChanges();
    await settle();
    const statuses = () => place.printsvc!.printers.map(({ status, width }) => [status, width]);
    expect([statuses(), place.printsvc!.status, sent()]).toEqual([
        [
            ['AC', 80],
            ['AC', 80],
        ],
        'ONLINE',
        [],
    ]);

    // After the cancel the list holds both printers again. Index 0 is the bar printer here, and
    // the beer printer on the next line, once the bar is gone.
    await screen.OnDelPrinterDevice(controls.printers.value[0]);
    screen.OnSetPrinterDevice(controls.printers.value[0]);
    screen.DeviceForm.patchValue({ width: '58', top: '', left: '4.7', copies: '' });
    screen.OnAcceptPrinterDevice();
    await settle();
    await tap('placedevice-submit-button');
    const [gone, kept] = place.printsvc!.printers;
    // Fields give texts, which are cut to whole numbers and raised to their least: "4.7" becomes
    // 4, an empty top becomes 0 and empty copies become 1.
    expect([gone.status, kept.width, kept.top, kept.left, kept.copies]).toEqual(['DE', 58, 0, 4, 1]);
});

it('writes of a printer only what was changed here, and shows what others have changed', async () => {
    const { screen, place, data, wine, controls, settle } = await open();
    const edit = (at: number, values: object) => {
        screen.OnSetPrinterDevice(controls.printers.value[at]);
        screen.DeviceForm.patchValue(values);
    };
    // The form now holds font 14 and, from before the rows below, width 80 and the old name.
    edit(1, { font: '14' });
    const printer = { table: 'PRINTER', objid: '2', rasppi: '1', status: 'AC', type: 'SPC', device: 'beer' } as const;
    const link = { table: 'PRINTERPRODUCT', objid: '6', printer: '2', product: wine.objid, status: 'AC' } as const;
    data.Apply({ ...printer, name: 'Frío', width: '58', font: '12', products: ['5', '6'] }, link);
    await settle();
    screen.OnAcceptPrinterDevice();
    await screen.AcceptChanges();
    const { name, width, font, products } = place.printsvc!.printers[1];
    // Width 80 in the form equals the 80 it was filled with, so it counts as untouched and the 58
    // of the others stays. Font 14 differs from 12 and is written. Link 6 was not there when the
    // form was filled, so its absence in the form does not remove it.
    expect([name, width, font, products.length]).toEqual(['Frío', 58, 14, 2]);

    // Nothing is being edited any more, so the list is filled anew from these rows without a save.
    data.Apply({ ...link, objid: '7' }, { ...printer, name: 'Vino', products: ['5', '6', '7'] });
    await settle();
    expect(controls.printers.value[1].values).toMatchObject({ name: 'Vino', products: { length: 3 } });
});

it('changes and removes printers that have got new records since the form was filled', async () => {
    const { screen, place, data, controls, beer } = await open();
    const [bar, griddle] = controls.printers.value;
    screen.OnSetPrinterDevice(griddle);
    screen.DeviceForm.patchValue({ width: '58', products: [] });
    screen.OnAcceptPrinterDevice();
    await screen.OnDelPrinterDevice(bar);
    const printer = { table: 'PRINTER', rasppi: '1', status: 'AC', width: '80' } as const;
    // The rows 1 and 2 are given up, and 3 and 4 take their place for the same devices. The
    // entries in the form still point to the old records, so writing has to go through Latest.
    data.Apply(
        ...['1', '2'].map(objid => ({ ...printer, objid, status: 'DE', device: objid === '1' ? 'bar' : 'beer' })),
        { ...printer, objid: '3', device: 'bar' },
        { ...printer, objid: '4', device: 'beer', products: ['8'] },
        { table: 'PRINTERPRODUCT', objid: '8', printer: '4', product: beer.objid, status: 'AC' },
        { table: 'RASPPI', objid: '1', place: '1', status: 'ONLINE', id: 'BAR-1', printers: ['3', '4'] },
    );
    await screen.AcceptChanges();
    const [, , newBar, newGriddle] = place.printsvc!.printers;
    // Link 8 is a different record from link 5, but both stand for the beer. Links are compared by
    // product, so emptying the list removes the new one too.
    expect([newBar.status, newGriddle.width, newGriddle.products]).toEqual(['DE', 58, []]);
});

it('removes a printer whose row has come again while the question stood there', async () => {
    const { screen, place, controls, settle } = await open();
    // The refresh fills the list with new entry objects while the question is open. The entry
    // passed in is then no longer in the list and can be found only by its printer record.
    vi.mocked(TestBed.inject(alertService).Ask).mockImplementationOnce(async () => {
        place.printsvc!.DoRefresh('PRINTER');
        await settle();
        return true;
    });
    await screen.OnDelPrinterDevice(controls.printers.value[0]);
    await screen.AcceptChanges();
    expect(place.printsvc!.printers.map(({ status }) => status)).toEqual(['DE', 'AC']);
});

it('creates a new printer once, also when its first save was refused', async () => {
    const { screen, place, data, sent } = await open();
    screen.OnAddPrinterDevice();
    screen.DeviceForm.patchValue({ device: 'wine' });
    screen.OnAcceptPrinterDevice();
    // The printer is written to the venue before the commit is refused, so the second save meets a
    // printer that already exists there.
    data.refuses = true;
    await screen.AcceptChanges();
    expect([screen.CanAcceptChanges, sent()]).toEqual([true, []]);
    data.refuses = false;
    await screen.AcceptChanges();
    expect(place.printsvc!.printers.map(({ device }) => device)).toEqual(['bar', 'beer', 'wine']);
    // If the entry still counted as new after the refusal, the second save would create another
    // printer and this would find two inserts.
    expect(sent().filter(({ table, _actn }) => table === 'PRINTER' && _actn === 'do_insert')).toHaveLength(1);
});

it('can always be saved once what stands in the way was switched off', async () => {
    const { screen, place, tap, type } = await open();
    await tap('placedevice-logger-check');
    // The "|" makes the name invalid. Switching the logger off disables the field, and a disabled
    // control does not count for the validity of the form.
    await type('optionLoggerCampaign', 'one|two');
    expect(screen.CanAcceptChanges).toBe(false);
    await tap('placedevice-logger-check');
    expect(screen.CanAcceptChanges).toBe(true);
    // This form is left open on purpose. With the print service off it no longer blocks the save,
    // and saving closes it, which is why IsChanged ends up false.
    screen.OnAddPrinterDevice();
    await tap('placedevice-printsvc-check');
    await tap('placedevice-submit-button');
    expect([place.printsvc!.status, screen.IsChanged]).toEqual(['OFFLINE', false]);
});

it('adds a printer with its products, and takes back one that was given up', async () => {
    const { screen, place, beer, wine, controls, sent } = await open();
    screen.OnAddPrinterDevice();
    screen.OnCancelPrinterDevice();
    // A new printer joins the list only when its form is accepted, so giving it up leaves the two
    // from before.
    expect(controls.printers.value).toHaveLength(2);

    screen.OnAddPrinterDevice();
    // A new printer has no device yet, and that field is required.
    expect(screen.DeviceForm.invalid).toBe(true);
    screen.DeviceForm.patchValue({ name: ' Vino ', device: ' wine ', type: 'SPC' });
    const link = Object.assign(new PrintProduct(null, place.data), { product: wine, status: 'AC' });
    screen.OnAddProducts([link]);
    screen.OnAcceptPrinterDevice();
    await screen.AcceptChanges();
    const added = place.printsvc!.printers.at(-1)!;
    expect([added.name, added.device, added.products.map(({ product }) => product)]).toEqual(['Vino', 'wine', [wine]]);
    // The wine link must land on the new printer alone and leave the beer printer as it was.
    expect(place.printsvc!.printers[1].products.map(({ product }) => product)).toEqual([beer]);
    expect(sent().map(({ table }) => table)).toEqual(expect.arrayContaining(['PRINTER', 'PRINTERPRODUCT']));
});

it('refuses the identifier of another print service, and takes one that nobody could be asked about', async () => {
    const { controls, type, Available } = await open();
    // Opening the screen asks nothing, since the identifier that the venue already has needs no
    // check.
    expect(Available).not.toHaveBeenCalled();
    await type('serviceid', 'taken');
    expect(controls.serviceid.errors).toEqual({ available: true });
    await type('serviceid', 'lost');
    expect(controls.serviceid.valid).toBe(true);
    // Angular runs the async check only after the plain validators pass, so an empty identifier
    // gives just the required error.
    await type('serviceid', '');
    expect(controls.serviceid.errors).toEqual({ required: true });
});
