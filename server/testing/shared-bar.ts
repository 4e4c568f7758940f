import { expect } from 'vitest';
import { Extra } from '../../src/app/modules/model/extra';
import { ExtraQrCode } from '../../src/app/modules/model/extra-qr-code';
import { Offer } from '../../src/app/modules/model/offer';
import { OfferProduct } from '../../src/app/modules/model/offer-product';
import { Product } from '../../src/app/modules/model/product';
import type { Ticket } from '../../src/app/modules/model/ticket';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { serve } from './serve';
import { closeTill, openTill, until, type Till } from './tills';

const ticketsOf = ({ data }: Till) => [...data.storage.Objects('TICKET')] as Ticket[];

/** The ticket as another device has it. */
export const same = ({ data }: Till, { objid }: Ticket) => data.storage.GetByRef('TICKET', objid) as Ticket;

/** The demo bar with the devices of its owner and a waiter, and with prices that tell what is in a sum. */
export async function openSharedBar() {
    const server = await serve({ demoVenue: true });
    const tills = [await openTill(server, 'owner@zentabo.example'), await openTill(server, 'waiter@zentabo.example')];
    const [{ place, data }, other] = tills;
    const fields = { place, status: 'AC' };
    // The first two together cost 5.00, and at the table each ticket costs 1.00 more.
    const products = [2, 3.5, 9].map(price => {
        return Object.assign(new Product(null, data), { ...fields, name: `For ${price}`, price, type: 'BAR' });
    });
    for (const product of products) await product.DoCommit(true);
    const offer = Object.assign(new Offer(null, data), { ...fields, name: 'Both', price: 5, allday: true });
    for (const [grouped, product] of products.slice(0, 2).entries()) {
        offer.AddProduct(Object.assign(new OfferProduct(null, data), { offer, product, grouped, status: 'AC' }));
    }
    const table = place.tables.find(({ extras, IsValid }) => IsValid && !extras.length)!;
    const charge = { ...fields, name: 'Table', type: 'TICKET', price: 1, allday: true, allprd: true };
    const extra = Object.assign(new Extra(null, data), charge);
    extra.AddTable(Object.assign(new ExtraQrCode(null, data), { extra, qrcode: table, status: 'AC' }));
    place.AddOffer(offer);
    place.AddExtra(extra);
    expect(await place.DoCommit(true)).toBe(true);
    const known = (till: Till) => products.every(({ objid }) => till.data.storage.GetByRef('PRODUCT', objid)?.IsLoaded);
    await until(() => expect(tills.every(known)).toBe(true));

    let earlier: ReadonlySet<string | null> = new Set();
    const fresh = (till: Till) => ticketsOf(till).filter(({ objid }) => !earlier.has(objid));

    return {
        server,
        tills,
        products,
        table,
        /** The tickets since `forget`. */
        fresh,
        forget: () => void (earlier = new Set(tills.flatMap(ticketsOf).map(({ objid }) => objid))),

        async order(...items: Product[]): Promise<Ticket> {
            const cart = place.CreateTicket(table);
            cart.isopen = true;
            for (const product of items) cart.CartAdd(cart.ToCart(product, []));
            const ticket = staff.placeOrder(cart);
            await ticket.DoCommit();
            // What only its units have named so far is complete as well, but belongs to no venue yet.
            await until(() =>
                expect([same(other, ticket)?.IsLoaded, same(other, ticket)?.IsComplete]).toEqual([true, true]),
            );
            return ticket;
        },

        /** What is paid, what is still asked for, what has to go back, and the invoices that stand. */
        accounts(till: Till) {
            const tickets = fresh(till);
            const valid = tickets.filter(({ IsValid }) => IsValid);
            const prices = (isPaid: boolean) => valid.filter(one => one.IsPaid === isPaid).map(({ price }) => price!);
            const standing = tickets.flatMap(({ heads }) => heads.filter(({ reason }) => reason !== 'C'));
            return {
                paid: prices(true).sort(),
                asked: prices(false).sort(),
                back: valid.flatMap(({ ToRefund }) => ToRefund ?? []).sort(),
                invoices: standing.map(({ total }) => total!).sort(),
            };
        },

        /** Both devices work without hearing of each other, and are heard one after the other, from the given one on. */
        async apart(first: Till, work: () => readonly Ticket[]): Promise<void> {
            for (const { network } of tills) network.Cut();
            let changed: readonly Ticket[];
            try {
                changed = work();
            } catch (error) {
                for (const { network } of tills) network.Mend();
                throw error;
            }
            const sent = changed.map(ticket => ticket.DoCommit());
            await until(() => expect(changed.some(({ IsCommitting }) => IsCommitting)).toBe(false));
            for (const { network, device } of first === tills[0] ? tills : [...tills].reverse()) {
                network.Mend();
                await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
            }
            await Promise.all(sent);
        },

        async close(): Promise<void> {
            tills.forEach(closeTill);
            await server.close();
        },
    };
}

export type SharedBar = Awaited<ReturnType<typeof openSharedBar>>;
