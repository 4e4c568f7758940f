/*
 * Checks the venue chooser as it is drawn: which venues it lists, how the list follows changed
 * rows, and that creating a venue happens once. Both tests start from the rows in `chooser`, and
 * `cards` reads the screen back as names, with a star for a venue where the person is staff. It
 * waits for the screen to settle first, so it can be called right after a change.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import type { Place } from '../../../modules/model/place';
import { viewService } from '../../../modules/view-service';
import { UserScreen } from './user-screen';

/**
 * The person owns 10 and 11, but 11 has status DE. Staff record 5 is active and brings in 12;
 * record 6 is still PA, so 13 stays out. That leaves 10 and 12 at the start.
 */
async function chooser() {
    const { data, element, settle, part } = await openScreen(UserScreen, {
        rows: [
            { table: 'USER', objid: '1', firstname: 'Carmen', places: ['10', '11'], waiter: ['5', '6'] },
            { table: 'PLACE', objid: '10', name: 'Bar La Esquina', status: 'AC', user: '1' },
            { table: 'PLACE', objid: '11', name: 'Cerrado', status: 'DE', user: '1' },
            { table: 'PLACE', objid: '12', name: 'Taberna', status: 'AC', user: '2' },
            { table: 'PLACE', objid: '13', name: 'Café del Sol', status: 'AC', user: '2' },
            { table: 'STAFF', objid: '5', status: 'AC', user: '1', place: '12' },
            { table: 'STAFF', objid: '6', status: 'PA', user: '1', place: '13' },
        ],
    });
    // The last card is cut off because it is not one of the listed venues.
    const cards = async () => {
        await settle();
        return [...element.querySelectorAll('.zb-venue')]
            .slice(0, -1)
            .map(card => card.textContent!.trim() + (card.querySelector('.staff') ? '*' : ''));
    };
    return { data, part, cards };
}

it('lists the venues that a person owns or works in, as they are now', async () => {
    const { data, cards } = await chooser();
    expect(await cards()).toEqual(['Bar La Esquina', 'Taberna*']);
    // Only the staff record changes here; venue 13 was active all along.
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
    // The two ways off the list: an owned venue that is no longer active, and a staff record that
    // ended while its venue goes on.
    data.Apply({ table: 'PLACE', objid: '10', status: 'DE', user: '1', updated: '2027-01-01 12:00:01' });
    data.Apply({ table: 'STAFF', objid: '5', status: 'DE', user: '1', place: '12', updated: '2027-01-01 12:00:01' });
    expect(await cards()).toEqual(['Café del Sol*']);
});

it('starts one new venue, which belongs to the person and is not listed before it is saved', async () => {
    const { data, part, cards } = await chooser();
    // Two clicks with no wait between them, so the second comes while the first is still at work.
    part('user-place-create-button')!.click();
    part('user-place-create-button')!.click();
    // The view changes only after `SetPlace` is done, so the calls can be counted from here on.
    await vi.waitFor(() => expect(TestBed.inject(viewService).View).toBe('PLACE'));
    expect(data.SetPlace).toHaveBeenCalledTimes(1);
    const place = data.SetPlace.mock.calls[0][0] as Place;
    expect([place.objid, place.ToInsert, place.status, place.IsOwner(data.user)]).toEqual([null, true, 'AC', true]);
    expect(await cards()).toEqual(['Bar La Esquina', 'Taberna*']);
});
