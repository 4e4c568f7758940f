/*
 * Checks how a model object reconciles server rows with edits made on the device, up to the record
 * that is sent. Rows go in through data.Apply, edits through the object's own properties, and what
 * DoCommit sends is read back from data.committed. The surroundings are built anew before each
 * test, so no rows or records carry over. Objects are looked up by table and id, which shows
 * whether two paths lead to the same instance.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { Place } from '../place';
import type { OfferProduct } from '../offer-product';
import { Product } from '../product';
import type { ProductCategory } from '../product-category';
import type { ProductDepend } from '../product-depend';
import { ProductOption } from '../product-option';
import { TestSurroundings } from '../testing/test-surroundings';
import type { Ticket } from '../ticket';

let data: TestSurroundings;

beforeEach(() => {
    data = new TestSurroundings();
});

describe('rows', () => {
    it('fill objects that other rows have named before', () => {
        // The product names place 1 before that place has a row of its own, which leaves a
        // placeholder that can be found but is not loaded.
        data.Apply({ table: 'PRODUCT', objid: '7', name: 'Caña', place: '1', price: '1.80' });
        const place = data.Get<Place>('PLACE', '1');
        expect(place.IsLoaded).toBe(false);
        data.Apply({ table: 'PLACE', objid: '1', name: 'La Esquina', products: ['7', '5'] });
        expect(place.name).toBe('La Esquina');
        // Member 5 is still a placeholder without a name, while 7 keeps what its own row brought
        // earlier.
        expect(place.products.map(({ objid, name }) => [objid, name])).toEqual([
            ['5', null],
            ['7', 'Caña'],
        ]);
        expect(data.Get<Product>('PRODUCT', '7')).toMatchObject({ price: 1.8, place });
    });

    it('do not touch an object with unsent changes, and come in once those are dropped', () => {
        data.Apply({ table: 'PRODUCT', objid: '7', name: 'Caña' });
        const product = data.Get<Product>('PRODUCT', '7');
        product.name = 'Zurito';
        // The pending name bars this row, so OnUpdate only keeps it in _refused. Setting ToUpdate
        // to false forgets the local change and hands the kept row on.
        data.Apply({ table: 'PRODUCT', objid: '7', name: 'Cerveza' });
        expect(product.name).toBe('Zurito');
        product.ToUpdate = false;
        expect(product.name).toBe('Cerveza');
    });

    it("bring new members also while the list's owner is being edited", () => {
        data.Apply({ table: 'PRODUCT', objid: '7', name: 'Caña' });
        const product = data.Get<Product>('PRODUCT', '7');
        product.name = 'Zurito';
        // Both rows are refused for their fields, yet TakeLists still runs. The second names only
        // 21, and 20 has to stay.
        for (const id of ['20', '21']) data.Apply({ table: 'PRODUCT', objid: '7', categories: [id] });
        expect(product.categories.map(({ objid }) => objid)).toEqual(['20', '21']);
    });
});

describe('a new object', () => {
    it('is sent once, then takes the identity that the server gives it', async () => {
        data.Apply({ table: 'PLACE', objid: '1', name: 'La Esquina' });
        const place = data.Get<Place>('PLACE', '1');
        const product = new Product(null, data);
        product.name = 'Gilda';
        product.place = place;
        place.AddChild('products', product);
        expect(await product.DoCommit()).toBe(true);
        const [record] = data.committed;
        // The intofrom entry names the list on the place that holds the product; Restore uses it
        // to put a restored object back there.
        expect(record).toMatchObject({
            relation: { table: 'PRODUCT', _uuid: product._uuid },
            entrynfo: { _actn: 'do_insert', name: 'Gilda', place: '1' },
            requires: {
                place: { intofrom: { to: 'products', by: 'place' }, relation: { table: 'PLACE', objid: '1' } },
            },
        });

        // Changed again before the server has answered: the change is neither lost nor a second insert.
        product.price = 2.4;
        // There is no objid yet, so the update has to name the object by its _uuid.
        await product.DoCommit();
        expect(data.committed[1].entrynfo).toMatchObject({ _actn: 'do_update', _uuid: product._uuid, price: 2.4 });

        // The place's row comes first and names 9 before any product has that id. The next row
        // carries the known _uuid, so the existing instance must take over id 9 without a second
        // member in the list.
        data.Apply({ table: 'PLACE', objid: '1', products: ['9'] });
        data.Apply({ table: 'PRODUCT', objid: '9', _uuid: product._uuid, name: 'Gilda', place: '1' });
        expect(data.Get('PRODUCT', '9')).toBe(product);
        expect(place.products).toEqual([product]);
    });

    it('holds its changes again when the commit is refused', async () => {
        const product = new Product(null, data);
        product.name = 'Gilda';
        data.refuses = true;
        expect(await product.DoCommit()).toBe(false);
        // OnRefused puts the taken field names back into _changed, and the object counts as never
        // sent, so the next attempt is an insert again.
        expect(product.ToInsert).toBe(true);
        data.refuses = false;
        await product.DoCommit();
        expect(data.committed[0].entrynfo).toMatchObject({ _actn: 'do_insert', name: 'Gilda' });
    });

    it('says what was changed after a restart, since the server may have its first record already', async () => {
        const product = new Product(null, data);
        data.storage.AddObject(product);
        const { relation, _uuid } = { relation: product.Relation, _uuid: product._uuid };
        const entrynfo = { table: 'PRODUCT', _actn: 'do_insert', _uuid, name: 'Gilda', price: 2 } as const;
        // Restore marks the object as sent and its full record as written. The next record still
        // holds the restored name, but lists only price as changed.
        product.Restore({ relation, entrynfo, requires: {} });
        product.price = 2.4;
        await product.DoCommit();
        expect(data.committed[0]).toMatchObject({ entrynfo: { name: 'Gilda', price: 2.4 }, changed: ['price'] });
    });
});

it('keeps a committed value until its record is handed on, whatever rows come meanwhile', async () => {
    data.Apply({ table: 'PRODUCT', objid: '7', name: 'Caña', price: '1.80' });
    const product = data.Get<Product>('PRODUCT', '7');
    product.price = 2;
    const commit = product.DoCommit();
    // Gives the commit one microtask to get under way; awaiting it here would let it finish before
    // the next row comes.
    await Promise.resolve();
    expect(product.ToCommit).toBe(true);
    // The name is taken from the row, but price is still local, so _OnUpdate carries the 2 over
    // into the new record. Once the commit is through, 2.10 replaces it.
    data.Apply({ table: 'PRODUCT', objid: '7', name: 'Cerveza', price: '1.80' });
    expect(product).toMatchObject({ name: 'Cerveza', price: 2 });
    await commit;
    data.Apply({ table: 'PRODUCT', objid: '7', name: 'Cerveza', price: '2.10' });
    expect(product.price).toBe(2.1);
});

describe('a copy', () => {
    beforeEach(() => {
        // Dependency 40 sits in category 20 but refers to option 31 of category 21. A copy made in
        // list order reaches 40 before 31 has its own copy, which is why Copy sets references in a
        // second pass.
        data.Apply(
            { table: 'PLACE', objid: '1', products: ['7'] },
            { table: 'PRODUCT', objid: '7', name: 'Café', place: '1', categories: ['20', '21'] },
            { table: 'CATEGORY', objid: '20', product: '7', options: ['30'], depends: ['40'] },
            { table: 'CATEGORY', objid: '21', product: '7', options: ['31'] },
            { table: 'PRODUCTOPT', objid: '30', product: '7', category: '20', name: 'Solo' },
            { table: 'PRODUCTOPT', objid: '31', product: '7', category: '21', name: 'Con hielo' },
            { table: 'CATEGORYDEP', objid: '40', category: '20', productopt: '31' },
        );
    });

    it('has copies of all that its source owns, wherever they are named first, and shares the rest', () => {
        const source = data.Get<Product>('PRODUCT', '7');
        const copy = source.Copy();
        const [first, second] = copy.categories as readonly ProductCategory[];
        expect(copy.place).toBe(source.place);
        expect(first.product).toBe(copy);
        const depend = first.depends[0] as ProductDepend;
        expect(depend.option).toBe(second.options[0]);
        expect(second.options[0]).not.toBe(data.Get('PRODUCTOPT', '31'));
        // The copy's record is a structured clone, so renaming its option must leave option 31
        // alone.
        (second.options[0] as ProductOption).name = 'Sin hielo';
        expect(data.Get<ProductOption>('PRODUCTOPT', '31').name).toBe('Con hielo');
    });

    it('takes the place of its source in every list and reference, and is sent as its update', async () => {
        const source = data.Get<Product>('PRODUCT', '7');
        const copy = source.Copy();
        copy.name = 'Cortado';
        // Makes the copy and all it owns independent. The shared place is no copy, so the setter
        // returns there at once.
        copy.CopyOf = null;
        const offered = data.NewObject('OFFERPRODUCT', null) as OfferProduct;
        offered.product = copy;
        copy.Replace(source);
        expect([offered.product, copy.categories[0].product]).toEqual([copy, copy]);
        expect([...data.storage.Objects('PRODUCT')]).toEqual([copy]);
        expect(data.Get('PRODUCT', '7')).toBe(copy);
        expect(data.Get<Place>('PLACE', '1').products).toEqual([copy]);
        // The copy was built without an objid and now holds 7, hence an update and not an insert.
        await copy.DoCommit();
        expect(data.committed[0].entrynfo).toMatchObject({ _actn: 'do_update', objid: '7', name: 'Cortado' });
    });
});

it('sends the picture that was chosen last, also when that happened while another was read', async () => {
    data.Apply({ table: 'PRODUCT', objid: '7', name: 'Caña' });
    const product = data.Get<Product>('PRODUCT', '7');
    // Choosing the second picture during the read replaces the Photo object, so the first content
    // lands on one no longer shown. _PrepareChange then looks again and reads the second.
    vi.spyOn(data, 'ReadPicture').mockImplementation(async url => {
        if (url === 'blob:first') product.photo = 'blob:second';
        return `content of ${url}`;
    });
    product.photo = 'blob:first';
    await product.DoCommit();
    expect(data.committed.map(({ entrynfo }) => entrynfo.photo)).toEqual([
        { url: null, b64: 'content of blob:second' },
    ]);
});

it('clears only the reference that is cleared, also when another names the same object', () => {
    data.Apply({ table: 'SESSION', objid: '3', id: 'abc' }, { table: 'TICKET', objid: '5', session: '3', paidby: '3' });
    const ticket = data.Get<Ticket>('TICKET', '5');
    // Both references hold session 3, so clearing has to go by the reference's name, not by the
    // object held.
    ticket.paidby = null;
    expect(ticket.Change).toMatchObject({ session: '3', paidby: null });
});

it('tells once a tick that it changed', () => {
    data.Apply({ table: 'PRODUCT', objid: '7', name: 'Caña' });
    const product = data.Get<Product>('PRODUCT', '7');
    let told = 0;
    // Subscribing has to come before the edits, since DoRefresh does nothing while nobody follows.
    // The two writes then share one tick subscription, and the second tick finds none.
    product.OnRefresh.subscribe(() => told++);
    product.name = 'Zurito';
    product.price = 1.5;
    expect(told).toBe(0);
    data.Tick();
    data.Tick();
    expect(told).toBe(1);
});
