/*
 * Checks the screens around tables against one small room of test data: the thumbnail, the search
 * by number, the work sheet of a table and the form for a drawn thing. `room` builds the data,
 * `call` lets somebody ask for the waiter, and `panel` opens the work sheet and collects its
 * requests to close. Changes from elsewhere are played in with `data.Apply`, and `data.refuses`
 * makes saving fail, so the tests can follow what stays on the screen in between.
 */
import { TestBed } from '@angular/core/testing';
import { toServerTime } from '@wire/time';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import { alertService } from '../../../modules/common/alert-service';
import { AreaDraft } from '../../../modules/floor/area-draft';
import type { Place } from '../../../modules/model/place';
import type { PlaceArea } from '../../../modules/model/place-area';
import type { QrCode } from '../../../modules/model/qr-code';
import { TestSurroundings } from '../../../modules/model/testing/test-surroundings';
import type { User } from '../../../modules/model/user';
import type { PanelRequest } from '../../../modules/view-service';
import { findTables } from '../place/ui-modal-searchno/find-by-number';
import { UiDrawEdit } from './ui-area-view/ui-draw-edit';
import { UiTableThumbnail } from './ui-table-thumbnail/ui-table-thumbnail';
import { UiQrCodeView } from './ui-table-view/ui-table-view';

/** A room with a bar, two corners and one table, and a table without a room. */
function room(): TestSurroundings {
    // Ids and numbers differ: the table with the id 1 has the number 12 and stands in the area,
    // the one with the id 2 has the number 1 and no area. Tests fetch them by id.
    const data = new TestSurroundings();
    const drawn = { status: 'AC', area: '20' };
    data.Apply(
        { table: 'USER', objid: '1', status: 'AC', places: ['10'] },
        { table: 'PLACE', objid: '10', status: 'AC', user: '1', name: 'Sol', tables: ['1', '2'] },
        { table: 'PLACEAREA', objid: '20', status: 'AC', place: '10', name: 'Salón', draw: ['31', '32', '33'] },
        { table: 'DRAWITEM', objid: '31', ...drawn, type: 'BAR', shape: 'LINEAR', coord_x: '100', coord_w: '200' },
        { table: 'DRAWITEM', objid: '32', ...drawn, type: 'VERTEX', sort: '1' },
        { table: 'DRAWITEM', objid: '33', ...drawn, type: 'VERTEX', sort: '2' },
        { table: 'DRAWITEM', objid: '51', ...drawn, type: 'TABLE', shape: 'CIRCLE', custom: '{"chairs":2}' },
        { table: 'QRCODE', objid: '1', status: 'AC', place: '10', number: '12', area: '20', draw: '51' },
        { table: 'QRCODE', objid: '2', status: 'AC', place: '10', number: '1', prefix: ' ' },
    );
    return data;
}

function call(data: TestSurroundings, objid = '7'): void {
    // The present moment, in the form the server writes times.
    const created = toServerTime(new Date());
    data.Apply({ table: 'ASKWAITER', objid, status: 'AC', qrcode: '2', reason: null, created });
    // The request must have been applied before, since it is fetched by its id here and then hung
    // on the table by hand.
    data.Get<QrCode>('QRCODE', '2').AddRequest(data.Get('ASKWAITER', objid));
}

/**
 * Opens the work sheet for the table without an area. `asked` fills up as the screen emits, so
 * tests read it after each step.
 */
async function panel(data: TestSurroundings) {
    const opened = await openScreen(UiQrCodeView, {
        data,
        inputs: {
            user: data.Get<User>('USER', '1'),
            place: data.Get<Place>('PLACE', '10'),
            table: data.Get<QrCode>('QRCODE', '2'),
        },
    });
    const asked: PanelRequest[] = [];
    // What it showed is let go once it has slid away.
    opened.screen.onPanel.subscribe(request => 'scnd' in request && asked.push(request));
    Object.assign(data, {
        // Stands in for a real transaction: each object that is sent commits at once. `refuses` is
        // read when the work is done, so a test can switch it between two taps.
        InTransaction: async (work: (transaction: object) => void) => {
            work({ SendCommit: (object: { DoCommit(): void }) => object.DoCommit() });
            return !data.refuses;
        },
    });
    return { ...opened, asked };
}

it('shows a table by its number alone while its prefix is blank, and who waits there', async () => {
    const data = room();
    const { part, settle } = await openScreen(UiTableThumbnail, {
        data,
        inputs: { table: data.Get<QrCode>('QRCODE', '2') },
    });
    // The prefix is a single space, which `tableLabel` trims away, so the general word for a table
    // is used.
    expect(part('tablethumb-name-info')!.textContent).toBe('Mesa: 1');
    call(data);
    await settle();
    // `calling` is the look that TABLE_LOOKS has for the state `goto`.
    expect(part('tablethumb-active')!.dataset['state']).toBe('calling');
});

it('finds tables whose numbers begin with what was typed, and the one that is meant', () => {
    const place = room().Get<Place>('PLACE', '10');
    const found = (text: string) => {
        const { matches, exact } = findTables(place, text);
        return [matches.map(({ number }) => number), exact?.number ?? null];
    };
    // The number 1 matches both tables but means only the first; 2 finds nothing, because 12
    // contains it but does not begin with it. An empty text matches no table instead of all of
    // them.
    expect([found('1'), found('12'), found('2'), found('')]).toEqual([
        [['1', '12'], '1'],
        [['12'], '12'],
        [[], null],
        [[], null],
    ]);
});

it('closes the work sheet once when somebody else has answered the call', async () => {
    const data = room();
    call(data);
    const { asked, settle, part } = await panel(data);
    expect(part('tableview-attended-done')).not.toBeNull();
    // The same request, now with the status DE, as if another person had dealt with it.
    data.Apply({ table: 'ASKWAITER', objid: '7', status: 'DE', qrcode: '2', updated: '2027-01-01 12:00:01' });
    await settle();
    // The second round gives a repeated close the chance to show up in `asked`.
    await settle();
    expect(asked).toEqual([{ scnd: null }]);
});

it('shows an order over the work sheet, and comes back to what is left to do', async () => {
    const data = room();
    call(data);
    const { screen, asked, settle, part } = await panel(data);
    const ticket = data.Get<Place>('PLACE', '10').CreateTicket(data.Get<QrCode>('QRCODE', '2'));
    screen.SelectTicket(ticket);
    await settle();
    // While the order is shown, the button for the calls is gone, though the call is still open.
    expect([part('tableview-ticket-view') !== null, part('tableview-attended-done')]).toEqual([true, null]);
    screen.SelectTicket(null);
    await settle();
    expect(part('tableview-attended-done')).not.toBeNull();

    screen.SelectTicket(ticket);
    data.Apply({ table: 'ASKWAITER', objid: '7', status: 'DE', qrcode: '2', updated: '2027-01-01 12:00:01' });
    await settle();
    await settle();
    // With the order on top, the sheet must not close under the reader, even though nothing is
    // left to do.
    expect(asked).toEqual([]);
    screen.SelectTicket(null);
    // Going back from the order is what closes it, and at once: there is no wait in between.
    expect(asked).toEqual([{ scnd: null }]);
});

it('answers the calls that were on the screen, which stay there until that could be handed on', async () => {
    const data = room();
    call(data);
    const { asked, tap, part } = await panel(data);
    data.refuses = true;
    await tap('tableview-attended-done');
    // Nothing was handed on, so the sheet neither closes nor drops the call, and the same button
    // can be tapped again.
    expect([asked.length, part('tableview-attended-done') !== null]).toEqual([0, true]);
    data.refuses = false;
    await tap('tableview-attended-done');
    // One entry for two taps: the refused try left nothing among the committed.
    expect(data.committed.map(({ entrynfo }) => entrynfo.table)).toEqual(['ASKWAITER']);
    expect([asked.length, part('tableview-attended-done')]).toEqual([1, null]);
});

it('says which order was paid already when its money was taken at the table', async () => {
    const data = room();
    const created = toServerTime(new Date());
    // Kept apart from its status because it is applied twice: first as PP, then as PD while the
    // question is open.
    const ticket = {
        table: 'TICKET' as const,
        objid: '5',
        place: '10',
        qrcode: '2',
        price: '8',
        orderno: '20270101-31',
        created,
    };
    data.Apply(
        { ...ticket, status: 'PP' },
        { table: 'ASKWAITER', objid: '7', status: 'AC', qrcode: '2', ticket: '5', reason: 'PAYCASH', created },
    );
    data.Get<QrCode>('QRCODE', '2').AddRequest(data.Get('ASKWAITER', '7'));
    const { tap } = await panel(data);
    // Only gives the type of a mock; the service has to be one already, which is why the panel is
    // opened first.
    const alert = vi.mocked(TestBed.inject(alertService));
    // The payment arrives after the question was put and before it is answered, so the state read
    // before asking is out of date when the answer comes.
    alert.Ask.mockImplementationOnce(() => {
        data.Apply({ ...ticket, status: 'PD', payment: 'PAYPAL', updated: '2027-01-01 12:00:01' });
        return Promise.resolve(true);
    });
    await tap('tableview-attended-done');
    // Comparing the whole list of calls also proves that it is said just once. The 31 is the end
    // of the order number, behind the dash.
    expect(alert.Tell.mock.calls).toEqual([['Ya estaba pagada', expect.stringContaining('31')]]);
});

it('gives a table its first drawing with its first area, and keeps what a refusal left unsaved', async () => {
    const data = room();
    const { screen, settle, tap, part, asked } = await panel(data);
    const table = data.Get<QrCode>('QRCODE', '2');
    // The form is not public, so the test reaches it through a cast that names only what it uses.
    const form = (screen as unknown as { _form: { patchValue(values: object): void; markAsDirty(): void } })._form;
    // The fields have reported what they were filled with by then.
    await new Promise(resolve => setTimeout(resolve));
    // Entry 1 is the area Salón, as the result below shows.
    form.patchValue({ area: screen.PlaceAreas[1], prefix: 'T' });
    // Values patched in by code do not make a form dirty, so this has to be said separately.
    form.markAsDirty();
    data.refuses = true;
    await settle();
    await tap('tableview-submit-button');
    const accept = part<HTMLButtonElement>('tableview-submit-button')!;
    // After the refusal the button can still be used and the sheet is open, so the second tap
    // sends the same values without filling them in again.
    expect([accept.disabled, asked]).toEqual([false, []]);
    data.refuses = false;
    await tap('tableview-submit-button');
    // The table had no drawing before; joining the area gave it one, with the shape SQUARE.
    expect([table.prefix, table.area?.name, table.draw?.shape, asked.length]).toEqual(['T', 'Salón', 'SQUARE', 1]);
    // Sorted because the order in which the two are committed does not matter here.
    expect(data.committed.map(({ entrynfo }) => entrynfo.table).sort()).toEqual(['DRAWITEM', 'QRCODE']);
});

it('changes a thing of the room with each number that is typed, and not where a field is emptied', async () => {
    const data = room();
    const draft = new AreaDraft(data.Get<PlaceArea>('PLACEAREA', '20'), data);
    const [bar] = draft.items;
    const { element, settle, fixture } = await openScreen(UiDrawEdit, { data, inputs: { draft, draw: bar } });
    // An element takes the focus only when it is part of the document, and this test depends on
    // focus and blur.
    document.body.append(fixture.nativeElement);
    const field = element.querySelector<HTMLInputElement>('[data-id="tableview-width-text"] input')!;
    // Replaces the whole text at each call, then reports the width in the draft beside what the
    // field shows.
    const type = async (text: string) => {
        field.value = text;
        field.dispatchEvent(new Event('input'));
        await settle();
        return [bar.coordinates.w, field.value];
    };
    field.focus();
    // Emptying the field leaves the width at 2. 250000 is held at 10000 in the draft, while the
    // field keeps what was typed as long as it has the focus.
    expect([await type('2'), await type(''), await type('25'), await type('250000')]).toEqual([
        [2, '2'],
        [2, ''],
        [25, '25'],
        [10_000, '250000'],
    ]);
    field.blur();
    await settle();
    // Only leaving the field brings its text in line with the width that was kept.
    expect(field.value).toBe('10000');
});

it('asks before an area loses its last table', async () => {
    const data = room();
    const { set, screen } = await panel(data);
    const table = data.Get<QrCode>('QRCODE', '1');
    // The panel opens with the other table, which has no area to lose, so it is given the only
    // table of Salón.
    await set({ table });
    // The answer is no. The mock is returned by this call, so its calls can be counted below.
    const ask = vi.mocked(TestBed.inject(alertService).Ask).mockResolvedValueOnce(false);
    const form = (screen as unknown as { _form: { patchValue(values: object): void } })._form;
    form.patchValue({ area: screen.PlaceAreas[0] });
    await screen.OnAccept();
    // Asked once, and after the no the table is still in its area.
    expect([ask.mock.calls.length, table.area?.name]).toEqual([1, 'Salón']);
});
