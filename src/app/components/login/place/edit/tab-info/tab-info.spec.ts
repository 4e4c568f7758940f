/*
 * Tests the settings tab of a venue through its screen, its form and the records it commits, with
 * test data and a mocked server. Each case calls open, which builds a user, an address, a
 * certificate link and a venue, and then types or taps, lets the screen settle and looks at the
 * outcome. The mock `answers` is shared by the cases and reset in open, so a case that wants other
 * answers from the server sets them after opening.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, onTestFinished, vi } from 'vitest';
import { openScreen } from '../../../../../../testing/screen';
import { alertService } from '../../../../../modules/common/alert-service';
import { toastService } from '../../../../../modules/common/toast-service';
import { ServiceRequests } from '../../../../../modules/data/service-requests';
import { TestSurroundings } from '../../../../../modules/model/testing/test-surroundings';
import type { Place } from '../../../../../modules/model/place';
import type { User } from '../../../../../modules/model/user';
import { TabInfo } from './tab-info';

const ADDRESS = { formatted: 'Calle Mayor 1, 47001 Valladolid', latitude: '41.6', longitude: '-4.7' };

/** What the server answers to a path; by default the certificate names the business, and the account exists. */
const answers = vi.fn();

/**
 * Each entry of `options` becomes a PLACEOPT record of the venue. `fields` is spread last into the
 * PLACE record, so it replaces the defaults: `{ company: '0', name: null }` gives a person's venue
 * without a name.
 */
async function open(options: Record<string, string> = {}, fields: Record<string, unknown> = {}) {
    answers
        .mockReset()
        .mockImplementation(async (path: string) =>
            path === 'taxes/readcert.php'
                ? { errorcode: 0, certnam: 'Uno Bares, S.L.', certnif: 'B12345674' }
                : { errorcode: 0, criteria: 'NAME' },
        );
    const data = new TestSurroundings();
    const keys = Object.keys(options);
    // Numbered by position: the first option given to open is record 50, the second 51. Cases that
    // change an option from outside rely on this and name objid 50.
    const option = (key: string) => `5${keys.indexOf(key)}`;
    data.Apply(
        { table: 'USER', objid: '1', status: 'AC', email: 'ana@bar.example', firstname: 'Ana', lastname: 'Gil' },
        { table: 'ADDRESS', objid: '3', ...ADDRESS },
        ...keys.map(key => ({
            table: 'PLACEOPT' as const,
            objid: option(key),
            place: '1',
            opkey: key,
            value: options[key],
        })),
        { table: 'PLACELINK', objid: '7', place: '1', link: 'pemcert', url: 'https://bar.example/upload/cert.pem' },
        {
            table: 'PLACE',
            objid: '1',
            status: 'AC',
            user: '1',
            name: 'Bar',
            company: '1',
            address: '3',
            fiscal: '3',
            business: 'Uno Bares, S.L.',
            taxid: 'B12345674',
            options: keys.map(option),
            links: ['7'],
            ...fields,
        },
    );
    const place = (data.place = data.Get<Place>('PLACE', '1'));
    const opened = await openScreen(TabInfo, {
        data,
        inputs: { place, user: data.Get<User>('USER', '1') },
        providers: [{ provide: ServiceRequests, useValue: { Ask: answers, AskOrTell: answers } }],
    });
    const { controls } = opened.screen.PlaceForm;
    // setValue from code leaves a control clean, and writeVenue skips clean controls, so the
    // control is marked dirty as if a person had typed.
    const type = async (key: keyof typeof controls, value: unknown) => {
        controls[key].setValue(value as never);
        controls[key].markAsDirty();
        await opened.settle();
    };
    // Empties the list of commits as it reads it, so each call answers only what was committed
    // since the call before.
    const sent = () => data.committed.splice(0).map(({ entrynfo }) => entrynfo as Record<string, unknown>);
    return { ...opened, place, controls, type, sent };
}

// While the phone number is being typed, the tax rate goes from 10 to 21 elsewhere. Only the PLACE
// record may be sent, and the venue must keep 21: the control of the rate is clean, so its old
// value is not written back.
it('saves what was changed here, and leaves alone what others have changed meanwhile', async () => {
    const { screen, place, type, sent, data, settle } = await open({ optionTaxRate: '10', optionSiiEnabled: '1' });
    expect([screen.IsChanged, screen.CanAcceptChanges]).toEqual([false, false]);
    await type('phone', '555 010 100');
    data.Apply({ table: 'PLACEOPT', objid: '50', place: '1', opkey: 'optionTaxRate', value: '21' });
    await settle();
    expect(screen.CanAcceptChanges).toBe(true);
    await screen.AcceptChanges();
    expect(sent().map(({ table, phone }) => [table, phone])).toEqual([['PLACE', '555 010 100']]);
    expect([place.TaxRate, place.SendSIIEnabled, screen.IsChanged]).toEqual([21, true, false]);
});

// Company '0' is a person. Without name and number both hints show; typing the number takes away
// only its own.
it('says what receipts need, also for a person', async () => {
    const { type, part } = await open({}, { company: '0', business: null, taxid: null });
    const needs = () => ['businessname', 'businesstaxid'].map(id => part(`editinfo-${id}-need`) !== null);
    expect(needs()).toEqual([true, true]);
    await type('taxid', '12345678Z');
    expect(needs()).toEqual([true, false]);
});

// The activity 673.2 is not in ACTIVITIES, so the picker starts empty and is invalid for a person.
// As long as the name is missing too, two controls are invalid and neither is pointed out; with
// the name typed the activity is the only one left and gets touched.
it('points out the activity once nothing else holds up the venue; one that the register lacks is none', async () => {
    const { screen, controls, type } = await open({}, { company: '0', name: null, activity: '673.2' });
    await type('phone', '555 010 100');
    expect([screen.CanAcceptChanges, controls.activity.touched]).toEqual([false, false]);
    await type('name', 'Bar');
    expect([screen.CanAcceptChanges, controls.activity.touched]).toEqual([false, true]);
});

// The click has to land on the element with the handler itself, since OnAnswers ignores taps on
// what lies inside it. The missing last name of the account counts only after optionPaypal is on,
// because until then just the venue's own form is marked.
it('says what is missing to whoever taps the resting button', async () => {
    const { screen, type, element, settle } = await open({}, { company: '0', name: null });
    await type('phone', '555 010 100');
    const wrong = () => [...element.querySelectorAll('.wrong')].map(field => field.getAttribute('data-id'));
    expect(wrong()).toEqual([]);
    element.querySelector<HTMLElement>('.zb-answers')!.click();
    await settle();
    expect(wrong()).toEqual(['editinfo-name-text', 'editinfo-activity-picker']);
    screen.PaypalForm.controls.lastname.setValue(null);
    await type('optionPaypal', true);
    element.querySelector<HTMLElement>('.zb-answers')!.click();
    await settle();
    expect(wrong()).toContain('editinfo-paypallastname-text');
});

// The form was filled without business, number and fiscal address, so by its own values the tax
// reports would be impossible. writeVenue asks the venue instead, which is complete by now, and
// the untouched option stays on.
it('leaves on the tax reports that somebody else has set up since the form was opened', async () => {
    const none = { business: null, taxid: null, fiscal: null };
    const { screen, place, type, data } = await open({ optionSiiEnabled: '0' }, none);
    await type('phone', '1');
    const option = { table: 'PLACEOPT', objid: '50', place: '1', opkey: 'optionSiiEnabled', value: '1' } as const;
    const business = { business: 'Uno Bares, S.L.', taxid: 'B12345674', fiscal: '3' };
    data.Apply(option, { table: 'PLACE', objid: '1', status: 'AC', user: '1', name: 'Bar', address: '3', ...business });
    await screen.AcceptChanges();
    expect([place.SendSIIEnabled, place.business, place.phone]).toEqual([true, 'Uno Bares, S.L.', '1']);
});

// An empty name hides the box but must not clear the option behind it. Another name shows the box
// again, yet the certificate still names Uno Bares, so saving is held up. Only saving with the
// name empty switches the reports off, as the venue itself is then incomplete.
it('keeps the tax reports on while the name of the business is typed anew', async () => {
    const { screen, controls, type, place, part } = await open({ optionSiiEnabled: '1' });
    await type('business', '');
    expect([part('editinfo-ticketsii-check'), controls.optionSiiEnabled.value]).toEqual([null, true]);
    await type('business', 'Dos Bares, S.L.');
    expect([part('editinfo-ticketsii-check') !== null, screen.CanAcceptChanges]).toEqual([true, false]);
    await type('business', 'Uno Bares, S.L.');
    expect(screen.CanAcceptChanges).toBe(true);
    await type('business', '');
    await screen.AcceptChanges();
    expect(place.SendSIIEnabled).toBe(false);
});

it('takes no certificate for valid that the server can not read, also after a good one', async () => {
    const { screen, part, settle } = await open({ optionSiiEnabled: '1' });
    expect(part('editinfo-pemfile-status')!.dataset['state']).toBe('ready');
    answers.mockResolvedValue({ errorcode: 9 });
    // The files of a file input can't be assigned from a list made by hand, so the property is
    // redefined on the element before the change event is sent.
    const choose = async (content: string) => {
        const files = [new File([content], 'cert.pem')];
        const chooser = part('editinfo-certfile-select')!;
        Object.defineProperty(chooser, 'files', { value: files, configurable: true });
        chooser.dispatchEvent(new Event('change'));
        await vi.waitFor(() => expect(answers.mock.lastCall![1].body ?? content).toBeTruthy());
        await settle();
    };
    await choose('-----BEGIN CERTIFICATE-----');
    // The file is read asynchronously, so the form changes some time after the event.
    await vi.waitFor(() => expect(screen.IsChanged).toBe(true));
    await settle();
    expect([part('editinfo-pemfile-status')!.dataset['state'], screen.CanAcceptChanges]).toEqual(['danger', false]);
    // Nobody can insist on it either.
    screen.PlaceForm.controls.forcepem.setValue(true);
    // CanSign is false after error code 9, so CanForcePem is false and the ticked forcepem has no
    // effect.
    expect([part('editinfo-forcepem-check'), screen.CanAcceptChanges]).toEqual([null, false]);
});

// CertificateHolder asks about the same file again only when the date differs from that of its
// last question. The clock is therefore moved on by a day before the tab becomes active, and set
// back when the test is finished, so that later cases see the real date.
it('says that the certificate has expired when the settings are looked at again on another day', async () => {
    const { screen, part, settle } = await open({ optionSiiEnabled: '1' });
    expect(part('editinfo-pemfile-status')!.dataset['state']).toBe('ready');
    answers.mockResolvedValue({ errorcode: 9 });
    vi.setSystemTime(Date.now() + 24 * 3600_000);
    onTestFinished(() => void vi.useRealTimers());
    screen.active = true;
    await vi.waitFor(() => expect(screen.holder.CanSign()).toBe(false));
    await settle();
    expect(part('editinfo-pemfile-status')!.dataset['state']).toBe('danger');
});

// A null answer clears the day that the holder remembers, so the second Read of the same file does
// ask again. Until then nobody is named and PemTest is false, but a changed phone number has
// nothing to do with the certificate and can be saved.
it('asks again for a certificate that could not be read, which holds up no other change', async () => {
    answers.mockReset();
    const { screen, type } = await open({ optionSiiEnabled: '1' });
    answers.mockResolvedValue(null);
    await screen.holder.Read({ url: 'https://bar.example/upload/other.pem', base64: null });
    expect(screen.PemTest).toBe(false);
    await type('phone', '1');
    expect(screen.CanAcceptChanges).toBe(true);
    answers.mockResolvedValue({ errorcode: 0, certnam: 'Uno Bares, S.L.', certnif: 'B-12345674' });
    await screen.holder.Read({ url: 'https://bar.example/upload/other.pem', base64: null });
    expect(screen.PemTest).toBe(true);
    answers.mockResolvedValue({ errorcode: 0, certnam: 'Ana Gil', certnif: '05123456E' });
    await screen.holder.Read({ url: 'https://bar.example/upload/own.pem', base64: null });
    // Tax numbers are compared in their official form: a missing leading zero, a dash and a small
    // letter make no difference between 05123456E and 5123456-e.
    expect(screen.holder.Matches('Ana Gil', '5123456-e')).toBe(true);
});

// Filling the form already checks the user's own name and address, and the mock confirms them.
// With optionPaypal off and the account form clean, saving the phone number must still create no
// payment record.
it('links the account for payments once it is confirmed, and never one that nobody typed', async () => {
    const { screen, place, type, sent, settle } = await open();
    await type('phone', '1');
    await screen.AcceptChanges();
    expect([place.paypal, sent().length]).toEqual([null, 1]);

    await type('optionPaypal', true);
    screen.PaypalForm.controls.email.setValue('bar@bar.example');
    screen.PaypalForm.markAsDirty();
    await settle();
    expect([screen.check.Criteria(), screen.CanAcceptChanges]).toEqual(['RESET', false]);
    // Holds for one question only. The next account is answered by the default again, which is
    // NAME, and can be saved.
    answers.mockResolvedValueOnce({ errorcode: 0, criteria: 'NONE' });
    await screen.OnCheckPayPal();
    expect(screen.CanAcceptChanges).toBe(false);
    screen.PaypalForm.controls.email.setValue('uno@bar.example');
    await screen.OnCheckPayPal();
    await screen.AcceptChanges();
    expect([place.paypal?.email, place.paypal?.status]).toEqual(['uno@bar.example', 'AC']);

    // Cancelling asks once, because there are changes, and then fills the form from the saved
    // account. The count also proves that the saves before did not ask.
    screen.PaypalForm.controls.email.setValue('dos@bar.example');
    screen.PaypalForm.controls.email.markAsDirty();
    await screen.CancelChanges();
    expect(screen.PaypalForm.value.email).toBe('uno@bar.example');
    expect(TestBed.inject(alertService).Ask).toHaveBeenCalledTimes(1);
});

// Table service is the only one of the two services that is on. Tapping it off clears and disables
// optionQrOrders, and the cleared value must reach the venue although its control is disabled.
it('lets guests order by themselves only where somebody follows their orders', async () => {
    const { screen, controls, place, tap } = await open({ optionQrOrders: '1', optionTableService: '1' });
    expect([controls.optionQrOrders.enabled, screen.IsChanged]).toEqual([true, false]);
    await tap('editinfo-tableservice-check');
    expect([controls.optionQrOrders.enabled, controls.optionQrOrders.value]).toEqual([false, false]);
    await screen.AcceptChanges();
    expect([place.AcceptQR, place.TableService]).toEqual([false, false]);
});

// The venue is saved twice. The message belongs to the save that lets guests in, so the second
// one, with guests' orders already on, must not add to the count.
it.each([
    ['both are closed', {}, 1],
    ['the bar is open', { barIsOpen: '1' }, 0],
])('tells where guests are served from when they may order and %s', async (_case, opened, messages) => {
    const { screen, type } = await open({ optionTableService: '1', ...opened });
    await type('optionQrOrders', true);
    await screen.AcceptChanges();
    await type('phone', '1');
    await screen.AcceptChanges();
    expect(TestBed.inject(toastService).ShowAlert).toHaveBeenCalledTimes(messages);
});

it('opens the accounts of customers once the venue is saved', async () => {
    const { place, type, part } = await open();
    // Replaces only the getter, to make a stored venue look like a new one. Restoring it stands
    // for saving; the option is typed once more so that the screen is drawn again.
    const isSaved = vi.spyOn(place, 'IsCommited', 'get').mockReturnValue(false);
    await type('optionPayAccount', true);
    const button = part<HTMLButtonElement>('editinfo-accountsetup-button')!;
    expect(button.disabled).toBe(true);
    isSaved.mockRestore();
    await type('optionPayAccount', true);
    expect(button.disabled).toBe(false);
});

it('names the venue that is about to be deleted', async () => {
    const { screen } = await open({});
    // The refusal stops OnDeletePlace before it leaves the venue; only the arguments of the
    // question matter here.
    vi.mocked(TestBed.inject(alertService).Ask).mockResolvedValueOnce(false);
    await screen.OnDeletePlace();
    expect(vi.mocked(TestBed.inject(alertService).Ask).mock.calls[0]).toContain('Bar');
});
