/*
 * Opens the waiters tab for the owner of a venue with five staff entries and reads the names off
 * the tiles. It then follows one person leaving and an invitation being started, all on the same
 * screen, so the steps build on each other.
 */
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../../testing/screen';
import type { Place } from '../../../../../modules/model/place';
import { TestSurroundings } from '../../../../../modules/model/testing/test-surroundings';
import type { User } from '../../../../../modules/model/user';
import { TabWaiter } from './tab-waiters';

it('lists who works in the venue by name, those who have not come yet first, and invites somebody new', async () => {
    const data = new TestSurroundings();
    const people = { '2': 'zoe', '3': 'Zoe', '4': undefined, '5': 'Gone', '6': 'Pending' };
    // Ids 5 and 6 get a status that keeps them off the list; the others fall back to 'AC'.
    const status = (id: string) => ({ '5': 'DE', '6': 'PA' })[id] ?? 'AC';
    for (const [id, firstname] of Object.entries(people)) {
        data.Apply(
            { table: 'USER', objid: id, firstname },
            { table: 'STAFF', objid: id, place: '1', user: id, status: status(id) },
        );
    }
    data.Apply({ table: 'USER', objid: '1' }, { table: 'PLACE', objid: '1', user: '1', waiters: Object.keys(people) });
    const place = data.Get<Place>('PLACE', '1');
    const opened = await openScreen(TabWaiter, { data, inputs: { place, user: data.Get<User>('USER', '1') } });
    const { screen, element, settle } = opened;
    const names = () =>
        [...element.querySelectorAll('[data-id=waiterthumb-name-info]')].map(name => name.textContent!.trim());
    // The last name belongs to the tile for inviting, which the owner sees after the three active
    // people.
    expect(names()).toEqual(['Sin nombre', 'Zoe', 'zoe', 'Nuevo camarero']);
    expect(element.querySelectorAll('[data-id=waiterthumb-image-photo]')).toHaveLength(4);

    const shown = screen.Waiters;
    // Index 1 is "Zoe". The list must shrink within the same array, which the comparison with
    // shown proves.
    screen.Waiters[1].status = 'DE';
    await settle();
    expect([names(), screen.Waiters === shown]).toEqual([['Sin nombre', 'zoe', 'Nuevo camarero'], true]);
    let invited: unknown;
    screen.onPanel.subscribe(request => (invited = request));
    element.querySelector<HTMLElement>('ui-waiter-thumbnail:last-child button')!.click();
    expect(invited).toMatchObject({ scnd: 'waiter', args: { waiter: { status: 'AC', user: { status: 'PA' } } } });
    // The invited person is only handed to the panel, so the venue still has its five entries.
    expect(place.waiters).toHaveLength(5);
});
