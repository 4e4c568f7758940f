import { afterAll, beforeAll, expect, it } from 'vitest';
import { serve, type TestServer } from '../testing/serve';
import { follow, insert, openVenue, update, type Follower } from '../testing/venue';

let server: TestServer;
let owner: Follower;
let place: string;
beforeAll(async () => {
    server = await serve();
    ({ owner, place } = await openVenue(server));
});
afterAll(() => server.close());

it('keeps a file that comes after its empty link, and one that comes after a removal', async () => {
    const empty = { place, link: 'pdfmenu', url: null };
    const link = insert('PLACELINK', empty);
    await owner.sync(link);
    const objid = owner.idOf(link);
    const urlAfter = async (values: object) => {
        await owner.sync(update('PLACELINK', objid, { ...empty, ...values }));
        return owner.rows.get(`PLACELINK${objid}`)!.url;
    };
    const b64 = Buffer.from('%PDF-1.4 menu').toString('base64');
    const first = await urlAfter({ b64 });
    expect(first).toMatch(/\.pdf$/);
    expect(await urlAfter({})).toBeNull();
    expect(await urlAfter({ b64 })).toBe(first);
});

it.each(['java\nscript:alert(1)', '\x01javascript:alert(1)', 'data:text/html,x', 'ftp://bar.example'])(
    'keeps no link that guests should not open: %j',
    async url => {
        const link = insert('PLACELINK', { place, link: 'facebook', url });
        await owner.sync(link, insert('PLACELINK', { place, link: 'instagram', url: 'www.bar.example/menu' }));
        expect(owner.last.refused).toEqual([link.relation]);
    },
);

it('changes the settings of the sending device only, whatever it believes of the others', async () => {
    const second = await follow(server, 'owner@zentabo.example', { place });
    const [one, two] = [owner.device.name, second.device.name];
    const option = insert('PLACEOPT', { place, opkey: 'optionViewTheme', value: `${one};dark` });
    await owner.sync(option);
    const objid = owner.idOf(option);
    const save = async (who: Follower, value: string) => {
        await who.sync(update('PLACEOPT', objid, { place, opkey: 'optionViewTheme', value }));
        return who.rows.get(`PLACEOPT${objid}`)!.value;
    };
    expect(await save(second, `${two};light`)).toBe(`${one};dark|${two};light`);
    expect(await save(owner, `${one};light`)).toBe(`${two};light|${one};light`);
    expect(await save(second, `${one};light`)).toBe(`${one};light`);
});

it('what is put into a group stands a level higher when somebody else removes the group at the same time', async () => {
    const add = async (name: string, parent: string | null, isgroup: string) => {
        const product = insert('PRODUCT', { place, name, parent, isgroup, status: 'AC' });
        await owner.sync(product);
        return owner.idOf(product);
    };
    const remove = (group: string) => owner.sync(update('PRODUCT', group, { status: 'DE' }));
    const food = await add('Comida', null, '1');
    const [game, season] = [await add('Caza', food, '1'), await add('Temporada', food, '1')];
    await remove(game);
    const dishes = [await add('Perdiz', game, '0'), await add('Setas', season, '0')];
    await remove(season);
    expect(dishes.map(dish => owner.rows.get(`PRODUCT${dish}`)!.parent)).toEqual([food, food]);
    await remove(food);
    expect(dishes.map(dish => owner.rows.get(`PRODUCT${dish}`)!.parent)).toEqual([null, null]);
});

it('lets no group lie in itself, as when two devices put one into the other', async () => {
    const groups = ['Bebidas', 'Vinos', 'Tintos'].map(name =>
        insert('PRODUCT', { place, name, isgroup: '1', status: 'AC' }),
    );
    await owner.sync(...groups);
    const [drinks, wines, reds] = groups.map(group => owner.idOf(group));
    const move = async (objid: string, parent: string) => {
        await owner.sync(update('PRODUCT', objid, { parent }));
        return owner.rows.get(`PRODUCT${objid}`)!.parent;
    };
    expect([await move(wines, drinks), await move(reds, wines)]).toEqual([drinks, wines]);
    expect([await move(drinks, reds), await move(drinks, drinks), await move(reds, drinks)]).toEqual([
        null,
        null,
        drinks,
    ]);
});

it('tells a device the id of each of its objects, also when two of them are one row', async () => {
    const twice = ['a', 'b'].map(value => insert('PLACEOPT', { place, opkey: 'optionTaxRate', value }));
    const rows = await owner.sync(...twice);
    const ids = twice.map(({ relation }) => rows.find(({ _uuid }) => _uuid === relation._uuid)?.objid);
    expect(ids).toEqual([expect.any(String), ids[0]]);
});
