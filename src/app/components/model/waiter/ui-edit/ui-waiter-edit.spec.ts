import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { alertService } from '../../../../modules/common/alert-service';
import type { Place } from '../../../../modules/model/place';
import { TestSurroundings } from '../../../../modules/model/testing/test-surroundings';
import { User } from '../../../../modules/model/user';
import { Waiter } from '../../../../modules/model/waiter';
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
    const { email } = opened.screen.WaiterForm.controls;
    const type = (text: string) => {
        email.setValue(text);
        opened.screen.MarkChanged();
    };
    const sent = () => data.committed.splice(0).map(({ entrynfo }) => [entrynfo['table'], entrynfo['email']]);
    return { ...opened, place, waiter, email, type, sent };
}

it.each([
    ['Owner@bar.example', ['owner']],
    [' IKER@bar.example', ['exists']],
    ['nobody', ['email']],
    ['ana@bar.example', []],
])('invites %s unless that is %j', async (address, errors) => {
    const { type, email } = await open(true);
    type(address);
    expect(
        Object.keys(email.errors ?? {}).filter(error => error !== 'email' || !errors.length || errors[0] === 'email'),
    ).toEqual(errors);
});

it('invites somebody, and says so once the invitation is on its way', async () => {
    const { screen, type, sent, place, waiter, data } = await open(true);
    const { Tell } = TestBed.inject(alertService);
    type('ana@bar.example');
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

it('gives a waiter a picture, and leaves the login alone', async () => {
    const { screen, sent, waiter, email } = await open(false);
    screen.WaiterForm.controls.photo.setValue('https://bar.example/iker.png');
    email.setValue('thief@bar.example');
    screen.MarkChanged();
    await screen.OnAccept();
    expect(sent()).toEqual([['STAFF', 'iker@bar.example']]);
    expect(waiter.user!.email).toBe('new@home.example');
});
