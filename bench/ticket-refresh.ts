/*
 * Times the recalculation of one large ticket, built in memory from made-up rows without server or
 * browser. The same ticket is worked out again in every round, and building it stays outside the
 * timing. Its lines and offers are then reduced to ids and prices, on which a plain greedy search
 * gives the floor. The extras weigh on the measured value only, as the floor leaves them out.
 */
import type { Place } from '../src/app/modules/model/place';
import { Session } from '../src/app/modules/model/session';
import type { Product } from '../src/app/modules/model/product';
import type { QrCode } from '../src/app/modules/model/qr-code';
import { TestSurroundings } from '../src/app/modules/model/testing/test-surroundings';
import type { Ticket } from '../src/app/modules/model/ticket';
import { Bench, figure } from './measure';

/**
 * More lines than products, so products repeat: 1 to 20 get three lines each, 21 to 40 get two.
 */
const LINES = 100;
const PRODUCTS = 40;
const OFFERS = 30;
const EXTRAS = 20;
const ROUNDS = 60;

/**
 * Working out a ticket of 100 lines against 50 active offers and supplements, as each tap on a product does. The floor
 * picks the same offers from plain lists of numbers.
 */
export const ticketRefresh: Bench = async () => {
    const ticket = fullTicket();
    const refresh = middle(() => ticket.DoUpdate());
    const lines = ticket.products.map(({ product, TotalPrice }) => ({ id: product!.objid, price: TotalPrice }));
    const offers = ticket.place!.offers.map(({ price, products }) => {
        return { price: price ?? 0, wanted: products.map(({ product }) => product!.objid) };
    });
    const floor = middle(() => pick(lines, offers));
    return figure('ticket-refresh', 'ms', refresh, floor);
};

/**
 * The rows come first, then place and session, and only then the ticket that is created from them.
 */
function fullTicket(): Ticket {
    const data = new TestSurroundings();
    const ids = (count: number) => Array.from({ length: count }, (_, at) => String(at + 1));
    const common = { place: '1', status: 'AC', allday: '1' };
    for (const objid of ids(PRODUCTS)) {
        // Prices run from 1.00 (product 9) to 4.60 (product 8), as text with two decimals.
        data.Apply({ table: 'PRODUCT', objid, ...common, price: (1 + (Number(objid) % 9) * 0.45).toFixed(2) });
    }
    for (const objid of ids(OFFERS)) {
        const products = [0, 1].map(grouped => {
            // Two link ids for each offer, without overlap: offer 1 has 2 and 3, offer 2 has 4 and
            // 5.
            const link = String(Number(objid) * 2 + grouped);
            // Spreads the pairs over the products: offer 1 wants 8 and 11, offer 30 wants 11 and
            // 14. The two of a pair lie 3 apart around the circle of 40, so they always differ.
            const product = String(1 + ((Number(objid) * 7 + grouped * 3) % PRODUCTS));
            data.Apply({
                table: 'OFFERPRODUCT',
                objid: link,
                offer: objid,
                product,
                status: 'AC',
                grouped: `${grouped}`,
            });
            return link;
        });
        // Offer 1 costs 1.90, while its products 8 and 11 cost 4.60 and 1.90 on their own, so it
        // saves 4.60.
        data.Apply({ table: 'OFFER', objid, ...common, price: (1.5 + (Number(objid) % 7) * 0.4).toFixed(2), products });
    }
    data.Apply({ table: 'QRCODE', objid: '1', place: '1', status: 'AC' });
    for (const objid of ids(EXTRAS)) {
        // The three types take turns: extra 1 is ITEMPCNT, 2 is TICKET, 3 is ITEMFIXED.
        const type = ['ITEMFIXED', 'ITEMPCNT', 'TICKET'][Number(objid) % 3];
        // Links the extra to QRCODE 1, the one the ticket is created for.
        data.Apply({ table: 'EXTRATABLE', objid, extra: objid, qrcode: '1', status: 'AC' });
        data.Apply({ table: 'EXTRA', objid, ...common, type, price: '0.10', allprd: '1', tables: [objid] });
    }
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', offers: ids(OFFERS), extras: ids(EXTRAS) });
    data.place = data.Get<Place>('PLACE', '1');
    data.session = new Session('9', data);
    const ticket = data.place.CreateTicket(data.Get<QrCode>('QRCODE', '1'));
    for (let line = 0; line < LINES; line++) {
        ticket.AddProduct(ticket.ToCart(data.Get<Product>('PRODUCT', String(1 + (line % PRODUCTS))), []));
    }
    ticket.isopen = true;
    ticket.DoUpdate();
    // Stops the bench when the rows no longer lead to offers and extras, since the time would then
    // be that of a nearly idle update.
    if (ticket.offers.length < 5 || ticket.extras.length !== EXTRAS) throw new Error('the offers do not apply');
    return ticket;
}

interface Line {
    readonly id: string | null;
    readonly price: number;
}

/** Again and again the offer that saves most, until none is left. */
function pick(lines: readonly Line[], offers: readonly { price: number; wanted: (string | null)[] }[]): number {
    let [left, total] = [[...lines], 0];
    for (;;) {
        // Starting below zero lets an offer that saves exactly nothing still be taken.
        let [most, taken, price] = [-1, [] as Line[], 0];
        for (const offer of offers) {
            // Finds the first remaining line of each wanted product; an offer with one product
            // missing is skipped.
            const found = offer.wanted.map(id => left.find(line => line.id === id));
            if (found.some(line => !line)) continue;
            const savings = found.reduce((sum, line) => sum + line!.price, -offer.price);
            // On equal savings the earlier offer stays.
            if (savings > most) [most, taken, price] = [savings, found as Line[], offer.price];
        }
        // What is left is charged at its own price, on top of the offers taken so far.
        if (most < 0) return left.reduce((sum, line) => sum + line.price, total);
        // Compares the line objects and not their ids, so other lines of the same product remain
        // for a later pass.
        left = left.filter(line => !taken.includes(line));
        total += price;
    }
}

/** The median time of one round, in milliseconds. */
function middle(work: () => unknown): number {
    const times = Array.from({ length: ROUNDS }, () => {
        const start = performance.now();
        work();
        return performance.now() - start;
    });
    // Of 60 sorted times this takes the one at index 30, the upper of the middle two. Two decimals
    // are kept, where median in measure.ts keeps one.
    return Math.round(times.sort((one, other) => one - other)[ROUNDS / 2] * 100) / 100;
}
