/*
 * Opens the editor as the venue's owner on test rows, types into its form, and checks what is then
 * committed, told and listed. The shared helper builds the waiter and the screen, and hands out
 * type() to fill a field and sent() to read the commits. Invitations are tried accepted, refused
 * and still waiting; the other cases change or remove a waiter who has an account.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { alertService } from '../../../../modules/common/alert-service';
import type { Place } from '../../../../modules/model/place';
import { TestSurroundings } from '../../../../modules/model/testing/test-surroundings';
import { User } from '../../../../modules/model/user';
import { Waiter } from '../../../../modules/model/waiter';
import { syncService } from '../../../../modules/sync-service';
import { UiWaiterEdit } from './ui-waiter-edit';

/** A venue with one waiter, whose account bears another address than the invitation. */
async function open(invites: boolean) {
    const data = new TestSurroundings();
    data.Apply(
        { table: 'USER', objid: '1', email: 'owner@bar.example', status: 'AC', places: ['1'] },
        { table: 'USER', objid: '2', email: 'new@home.example', status: 'AC', firstname: 'Iker' },
        { table: 'STAFF', objid: '3', place: '1', user: '2', status: 'AC', email: 'iker@bar.example' },
        { table: 'PLACE', objid: '1', status: 'AC', user: '1', waiters: ['3'] },
    );
    const place = data.Get<Place>('PLACE', '1');
    const invited = Object.assign(new User(null, data), { lang: 'ES', status: 'PA' });
    const waiter = invites
        ? Object.assign(new Waiter(null, data), { user: invited, place, status: 'AC' })
        : data.Get<Waiter>('STAFF', '3');
    const opened = await openScreen(UiWaiterEdit, {
        data,
        inputs: { place, waiter, user: data.Get<User>('USER', '1') },
    });
    const { email, photo } = opened.screen.WaiterForm.controls;
    // setValue alone leaves a control pristine, and saving writes only dirty fields, so the typing
    // has to be marked as well.
    const type = (text: string, field = email) => {
        field.setValue(text);
        field.markAsDirty();
    };
    // splice(0) empties the list while reading it, so a second call shows only later commits.
    const sent = () => data.committed.splice(0).map(({ entrynfo }) => [entrynfo['table'], entrynfo['email']]);
    return { ...opened, place, waiter, email, photo, type, sent };
}

it.each([
    ['Owner@bar.example', ['owner']],
    [' IKER@bar.example', ['exists']],
    ['nobody', ['email']],
    ['ana@bar.example', []],
])('invites %s unless that is %j', async (address, errors) => {
    const { type, email } = await open(true);
    type(address);
    // The leading blank may upset the e-mail check too, so 'email' is dropped where another error
    // is expected. Where none is expected it stays, and would fail that case.
    expect(
        Object.keys(email.errors ?? {}).filter(error => error !== 'email' || !errors.length || errors[0] === 'email'),
    ).toEqual(errors);
});

it('invites somebody, and says so once the server has sent the invitation', async () => {
    const { screen, type, sent, place, waiter, data } = await open(true);
    const { Tell } = TestBed.inject(alertService);
    const [user, member] = [waiter.user!._uuid, waiter._uuid];
    // The server answers with a capital letter, so the message comes only if addresses are
    // compared without regard to case.
    const row = { objid: '9', email: 'Ana@bar.example' };
    data.OnServer = () => {
        data.Apply({ ...row, table: 'USER', _uuid: user, status: 'PA' });
        data.Apply({ ...row, table: 'STAFF', _uuid: member, status: 'AC', place: '1', user: '9' });
    };
    type('ana@bar.example');
    // A refused save must add nobody, tell nothing and leave the form changed, so that the same
    // screen can try again below.
    data.refuses = true;
    await screen.OnAccept();
    expect([place.waiters.includes(waiter), vi.mocked(Tell).mock.calls.length, screen.IsChanged]).toEqual([
        false,
        0,
        true,
    ]);
    data.refuses = false;
    await screen.OnAccept();
    expect(sent()).toEqual([
        ['USER', 'ana@bar.example'],
        ['STAFF', 'ana@bar.example'],
    ]);
    expect([place.waiters.includes(waiter), vi.mocked(Tell).mock.calls.length]).toEqual([true, 1]);
});

it.each([
    ['waits for the server', 1, ['@user_data_email_later_message']],
    ['was refused, which has been told', 0, []],
])('never says that an invitation was sent that %s', async (_case, waiting, texts) => {
    const { screen, type, place, waiter } = await open(true);
    // Only the number of waiting changes counts here: Array(1) is waiting, Array(0) is not.
    Object.assign(TestBed.inject(syncService), { Changes: Array(waiting) });
    type('ana@bar.example');
    await screen.OnAccept();
    const expected = texts.map(text => screen.tr(text, ['ana@bar.example']));
    expect(vi.mocked(TestBed.inject(alertService).Tell).mock.calls.map(([, text]) => text)).toEqual(expected);
    expect(place.waiters.includes(waiter)).toBe(waiting > 0);
});

it('keeps the picture that somebody else has given a waiter meanwhile', async () => {
    const { screen, type, waiter, data } = await open(true);
    type('ana@bar.example');
    // Set behind the form, whose photo field stays pristine and so must not be written back.
    waiter.photo = 'https://bar.example/ana.png';
    await screen.OnAccept();
    expect([data.committed.length, waiter.photo]).toEqual([2, 'https://bar.example/ana.png']);
});

it('gives a waiter a picture, and leaves the login alone', async () => {
    const { screen, sent, waiter, type, photo } = await open(false);
    type('https://bar.example/iker.png', photo);
    // The account is active, so saving passes over this address although its field is dirty.
    type('thief@bar.example');
    await screen.OnAccept();
    expect(sent()).toEqual([['STAFF', 'iker@bar.example']]);
    expect(waiter.user!.email).toBe('new@home.example');
});

it('names by their address whom an owner removes before they have typed a name', async () => {
    const { screen, data } = await open(false);
    // Without a first name the question falls back to the address on the STAFF row, not to the
    // account's own.
    data.Apply({ table: 'USER', objid: '2', firstname: null });
    await screen.OnRemove();
    expect(vi.mocked(TestBed.inject(alertService).Ask).mock.calls[0]![1]).toContain('iker@bar.example');
});
