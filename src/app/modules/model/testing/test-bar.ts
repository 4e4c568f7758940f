/*
 * Sets up a venue in TestSurroundings and returns functions that fill its menu and take orders.
 * The functions share one data object, one venue and one counter of ids. Whatever they create goes
 * in as server rows through data.Apply, so the model builds its objects as it would from real
 * updates. A test sells products first, as offers, supplements and orders refer to them, and may
 * then pass a ticket or product to send, which plays the server's part.
 */
import type { VenueOption } from '@wire/options';
import type { Offer } from '../offer';
import type { Place } from '../place';
import type { Product } from '../product';
import type { ProductOption } from '../product-option';
import type { QrCode } from '../qr-code';
import { Session } from '../session';
import type { Ticket } from '../ticket';
import { TestSurroundings } from './test-surroundings';

/** A bar with one table and an empty menu, and what it takes to fill that and to take orders. */
export function openBar() {
    const data = new TestSurroundings();
    let next = 100;
    // Ids begin at 101, which keeps them apart from the venue and the table, both written by hand
    // as 1.
    const id = () => String(++next);
    const links = (group: Product, objid: string, grouped: number) => {
        const link = id();
        const fields = { offer: objid, product: group.objid, status: 'AC', grouped: String(grouped) };
        data.Apply({ table: 'OFFERPRODUCT', objid: link, ...fields });
        return link;
    };
    data.Apply(
        { table: 'PLACE', objid: '1', status: 'AC' },
        { table: 'QRCODE', objid: '1', place: '1', status: 'AC', number: '12' },
    );
    // Later PLACE rows update this same object, because Apply looks it up by its id, so the
    // reference stays valid for the returned functions.
    const place = (data.place = data.Get<Place>('PLACE', '1'));
    data.session = new Session('9', data);

    /** Options of the venue, by their keys. */
    function configure(options: Readonly<Partial<Record<VenueOption, string>>>): void {
        const ids = Object.entries(options).map(([opkey, value]) => {
            const objid = id();
            data.Apply({ table: 'PLACEOPT', objid, place: '1', opkey, value });
            return objid;
        });
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', options: ids });
    }

    /** A product of the venue with its price, and options with theirs. */
    function sell(price: number, ...options: number[]): Product {
        // Both ids are drawn first because the product and its category name each other. On a new
        // bar, sell(2.5, 1) makes product 101 with price 2.50, category 102 and option 103 with
        // price 1.
        const [objid, category] = [id(), id()];
        const ids = options.map(added => {
            const option = id();
            const fields = { category, product: objid, status: 'AC', price: String(added) };
            data.Apply({ table: 'PRODUCTOPT', objid: option, ...fields });
            return option;
        });
        data.Apply({ table: 'CATEGORY', objid: category, product: objid, type: 'MULTIPLE', options: ids });
        const row = { table: 'PRODUCT', objid, place: '1', status: 'AC', isgroup: '0', generic: '0' } as const;
        data.Apply({ ...row, price: price.toFixed(2), categories: [category] });
        return data.Get('PRODUCT', objid);
    }

    function offer(price: number, ...groups: Product[][]): Offer {
        const objid = id();
        // The position of a group becomes the grouped value of its products: offer(10, [a, b],
        // [c]) links a and b with 0 and c with 1.
        const products = groups.flatMap((group, grouped) => group.map(product => links(product, objid, grouped)));
        data.Apply({ table: 'OFFER', objid, place: '1', status: 'AC', price: price.toFixed(2), allday: '1', products });
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', offers: [objid] });
        return data.Get('OFFER', objid);
    }

    /** For the products that are named, or for all. */
    function supplement(type: string, price: number, ...only: Product[]): void {
        const [objid, link] = [id(), id()];
        // Each named product gets a row of its own that ties it to the supplement. With none named
        // the list is empty and allprd is 1 instead.
        const products = only.map(product => {
            const limit = id();
            data.Apply({ table: 'EXTRAPRODUCT', objid: limit, extra: objid, product: product.objid, status: 'AC' });
            return limit;
        });
        data.Apply({ table: 'EXTRATABLE', objid: link, extra: objid, qrcode: '1', status: 'AC' });
        const fields = {
            place: '1',
            status: 'AC',
            type,
            price: String(price),
            allday: '1',
            allprd: only.length ? '0' : '1',
        };
        data.Apply({ table: 'EXTRA', objid, ...fields, tables: [link], products });
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', extras: [objid] });
    }

    function order(...items: (Product | [Product, ...ProductOption[]])[]): Ticket {
        const ticket = place.CreateTicket(data.Get<QrCode>('QRCODE', '1'));
        ticket.isopen = true;
        for (const item of items) {
            // A product alone is treated like one with an empty list of options. The ticket stays
            // uncommitted until the test sends it.
            const [ordered, ...options] = Array.isArray(item) ? item : [item];
            ticket.CartAdd(ticket.ToCart(ordered, options));
        }
        return ticket;
    }

    /** What was changed goes to the server and comes back as its rows. */
    async function send(item: Ticket | Product): Promise<void> {
        // Emptied first, so that only the rows of this commit come back.
        data.committed.length = 0;
        await item.DoCommit();
        // Objects without an id get one before any row is applied, since rows of the same commit
        // can refer to each other.
        const ids = new Map(data.committed.map(({ relation }) => [relation._uuid, relation.objid ?? id()]));
        for (const { entrynfo, requires } of data.committed) {
            // The action is dropped so that the do_update of Apply stands. The _uuid stays among
            // the fields, as Apply hands it to the storage as a further key for finding the
            // object.
            const { _actn, ...fields } = entrynfo;
            const row: Record<string, unknown> = { ...fields, objid: entrynfo.objid ?? ids.get(entrynfo._uuid) };
            // Its order number is the server's own.
            if (row.table === 'TICKET')
                row.orderno = (data.storage.GetByRef('TICKET', String(row.objid)) as Ticket | null)?.orderno;
            if ('photo' in row) row.photo = (row.photo as { url?: string } | null)?.url;
            // Relations were sent as objects, but a row names them by id. An id that the object
            // already has goes before the one drawn above.
            for (const [name, { relation }] of Object.entries(requires))
                row[name] = relation.objid ?? ids.get(relation._uuid);
            data.Apply(row as never);
        }
    }

    return { data, place, configure, sell, offer, supplement, order, send };
}
