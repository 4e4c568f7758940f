/*
 * Runs a real server and syncs with it as an owner's device would. Both tests share the owner and
 * the venue made in `beforeAll`, so rows that one test adds are there for those after it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { serve } from './testing/serve';
import { Follower, insert } from './testing/venue';

let server: Awaited<ReturnType<typeof serve>>;
let owner: Follower;
let place: string;

beforeAll(async () => {
    server = await serve();
    owner = await follow('owner@zentabo.example');
    const venue = insert('PLACE', { name: 'Bar', status: 'AC' });
    await owner.sync(venue);
    place = owner.idOf(venue);
    // The venue's id is known only from the answer to the first sync, so its rows need a second
    // one that names it.
    owner.target = { place };
    await owner.sync();
});
afterAll(() => server.close());

async function follow(email: string, target = {}): Promise<Follower> {
    const device = server.device(`BROWSER-${Math.random()}`);
    await device.login(email);
    const follower = await new Follower(device, target).connect();
    await follower.sync();
    return follower;
}

it('gives a new venue all its rows, although the device goes on with the time of its last answer', async () => {
    expect(owner.all('PLACE')[0]).toMatchObject({ name: 'Bar', status: 'AC' });
    expect(owner.all('USER')[0]).toMatchObject({ email: 'owner@zentabo.example', places: [place] });
    expect(owner.all('SESSION')[0].id).toBe(owner.device.session);
});

it('stores a change once, however often it is sent', async () => {
    const group = insert('PRODUCT', { name: 'Vinos', place, isgroup: '1' });
    // The group has no id yet: `parent` is null, and the third argument points to the group's
    // relation instead.
    const product = insert('PRODUCT', { name: 'Rioja', place, price: 3, parent: null }, { parent: group.relation });
    await owner.sync(group, product);
    const id = owner.idOf(product);
    // The product goes out again under its old relation with a new name, which has to change the
    // stored row.
    await owner.sync(group, { ...product, entrynfo: { ...product.entrynfo, name: 'Rioja tinto' } });
    expect(owner.idOf(product)).toBe(id);
    // The group and the product; had the repeat been inserted anew, there would be four.
    expect(owner.all('PRODUCT')).toHaveLength(2);
    expect(owner.rows.get(`PRODUCT${id}`)).toMatchObject({
        ...{ name: 'Rioja tinto', price: '3.00', parent: owner.idOf(group), isgroup: '0' },
    });
    expect(owner.all('PLACE')[0].products).toContain(id);
});
