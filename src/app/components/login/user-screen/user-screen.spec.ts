import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { dataService } from '../../../modules/data-service';
import type { Place } from '../../../modules/model/place';
import { TestSurroundings } from '../../../modules/model/testing/test-surroundings';
import type { User } from '../../../modules/model/user';
import { viewService } from '../../../modules/view-service';
import { UserScreen } from './user-screen';

async function chooser() {
    const data = Object.assign(new TestSurroundings(), { user: null as User | null, SetPlace: vi.fn() });
    data.Apply(
        { table: 'USER', objid: '1', firstname: 'Carmen', places: ['10', '11'], waiter: ['5', '6'] },
        { table: 'PLACE', objid: '10', name: 'Bar La Esquina', status: 'AC', user: '1' },
        { table: 'PLACE', objid: '11', name: 'Cerrado', status: 'DE', user: '1' },
        { table: 'PLACE', objid: '12', name: 'Taberna', status: 'AC', user: '2' },
        { table: 'PLACE', objid: '13', name: 'Café del Sol', status: 'AC', user: '2' },
        { table: 'STAFF', objid: '5', status: 'AC', user: '1', place: '12' },
        { table: 'STAFF', objid: '6', status: 'PA', user: '1', place: '13' },
    );
    data.Tick();
    data.user = data.Get<User>('USER', '1');
    const view = { View: 'USER', OnViewChanged: new Subject<void>() };
    TestBed.configureTestingModule({
        imports: [UserScreen],
        providers: [
            { provide: viewService, useValue: view },
            { provide: dataService, useValue: data },
        ],
    });
    await TestBed.compileComponents();
    const fixture = TestBed.createComponent(UserScreen);
    const cards = async () => {
        data.Tick();
        await fixture.whenStable();
        const found = (fixture.nativeElement as HTMLElement).querySelectorAll('.zb-venue');
        return [...found]
            .slice(0, -1)
            .map(card => card.textContent!.trim() + (card.querySelector('.staff') ? '*' : ''));
    };
    return { data, view, fixture, cards };
}

it('lists the venues that a person owns or works in, as they are now', async () => {
    const { data, cards } = await chooser();
    expect(await cards()).toEqual(['Bar La Esquina', 'Taberna*']);
    data.Apply({ table: 'STAFF', objid: '6', status: 'AC', user: '1', place: '13', updated: '2027-01-01 12:00:01' });
    expect(await cards()).toEqual(['Bar La Esquina', 'Taberna*', 'Café del Sol*']);
    data.Apply({
        table: 'PLACE',
        objid: '12',
        name: 'Izarra',
        status: 'AC',
        user: '2',
        updated: '2027-01-01 12:00:01',
    });
    expect(await cards()).toEqual(['Bar La Esquina', 'Izarra*', 'Café del Sol*']);
    data.Apply({ table: 'PLACE', objid: '10', status: 'DE', user: '1', updated: '2027-01-01 12:00:01' });
    data.Apply({ table: 'STAFF', objid: '5', status: 'DE', user: '1', place: '12', updated: '2027-01-01 12:00:01' });
    expect(await cards()).toEqual(['Café del Sol*']);
});

it('starts one new venue, which belongs to the person and is not listed before it is saved', async () => {
    const { data, view, fixture, cards } = await chooser();
    await cards();
    const button = fixture.nativeElement.querySelector('[data-id="user-place-create-button"]') as HTMLElement;
    button.click();
    button.click();
    await vi.waitFor(() => expect(view.View).toBe('PLACE'));
    expect(data.SetPlace).toHaveBeenCalledTimes(1);
    const place = data.SetPlace.mock.calls[0][0] as Place;
    expect([place.objid, place.ToInsert, place.status, place.IsOwner(data.user)]).toEqual([null, true, 'AC', true]);
    expect(await cards()).toEqual(['Bar La Esquina', 'Taberna*']);
});
