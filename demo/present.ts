/*
 * Builds the orders in progress from a fixed list, so nothing is random and only their times move
 * with `now`. Each entry becomes a Plan: its wishes turn into lines through Orders.named, and
 * priceOrder applies the offers. Guests also get a session row, which has to exist before the
 * waiter call that refers to it.
 */
import { localTime, MINUTE } from './local-time';
import type { Orders } from './orders';
import { priceOrder } from './pricing';
import type { DemoRows } from './rows';
import { writeGuest } from './past';
import type { Plan } from './tickets';
import type { Venue } from './venue';

/**
 * The count repeats the product with the same options: [2, 'Patatas bravas', 'Mitad y mitad']
 * gives two separate lines.
 */
type Wish = readonly [count: number, name: string, ...options: string[]];

interface Open {
    /** None is the bar. */
    readonly table: number | null;
    /**
     * How long ago it was ordered. It also selects the device for orders that staff took.
     */
    readonly minutes: number;
    readonly isReady?: boolean;
    /**
     * Ordered by guests from their own session instead of a device of the venue.
     */
    readonly isGuest?: boolean;
    readonly wishes: readonly Wish[];
}

// prettier-ignore
const OPEN: readonly Open[] = [
    { table: 4, minutes: 2, isGuest: true, wishes: [[1, 'Patatas bravas'], [1, 'Caña'], [1, 'Gilda'], [1, 'Cola', 'Con hielo']] },
    { table: 8, minutes: 6, isGuest: true, wishes: [[1, 'Calamares a la romana'], [1, 'Entrecot a la brasa', 'Al punto'], [1, 'Patatas bravas', 'Alioli'], [1, 'Tinto crianza']] },
    { table: 15, minutes: 9, wishes: [[1, 'Café con leche'], [1, 'Cortado'], [1, 'Tarta de manzana']] },
    { table: null, minutes: 11, isReady: true, wishes: [[1, 'Jarra']] },
    { table: 3, minutes: 18, isReady: true, wishes: [
        [2, 'Croquetas de jamón'], [2, 'Patatas bravas', 'Mitad y mitad'], [2, 'Calamares a la romana'], [1, 'Tabla de quesos'],
        [2, 'Hamburguesa La Esquina'], [6, 'Caña'], [1, 'Botella de crianza'], [2, 'Tarta de queso'],
    ] },
    { table: 12, minutes: 25, wishes: [[2, 'Caña'], [1, 'Croquetas de jamón'], [1, 'Ensalada mixta'], [1, 'Merluza a la plancha']] },
    { table: 17, minutes: 33, isReady: true, wishes: [[1, 'Hamburguesa La Esquina'], [2, 'Caña'], [1, 'Pan con tomate']] },
    { table: 5, minutes: 41, isReady: true, wishes: [
        [1, 'Croquetas de bacalao', '10 unidades'], [1, 'Tortilla de patatas'], [1, 'Pimientos de Padrón'], [2, 'Bocadillo de lomo', 'Queso'],
        [1, 'Ensalada mixta'], [3, 'Clara con limón'], [1, 'Agua mineral'],
    ] },
    { table: 2, minutes: 52, isReady: true, wishes: [[1, 'Calamares a la romana'], [2, 'Caña doble'], [1, 'Tortilla de patatas', 'Sin cebolla']] },
    { table: 11, minutes: 58, isReady: true, wishes: [
        [3, 'Merluza a la plancha'], [1, 'Ensaladilla rusa'], [2, 'Crema de calabaza'], [4, 'Agua mineral'], [3, 'Flan casero'], [2, 'Café solo'],
    ] },
];

/** The orders that are open right now; the guests of one table are calling. */
export function openOrders(rows: DemoRows, venue: Venue, orders: Orders, now: number): Plan[] {
    return OPEN.map(({ table: number, minutes, isReady, isGuest, wishes }) => {
        const at = now - minutes * MINUTE;
        // The bar's null matches no table and stays null. A number the venue lacks also ends up as
        // null, as if ordered at the bar.
        const table = venue.tables.find(entry => entry.number === number) ?? null;
        // A line is one unit, so six beers are six lines and an offer can take some of them. A
        // name missing from the menu throws.
        const lines = wishes.flatMap(([count, name, ...options]) =>
            Array.from({ length: count }, () => orders.named(name, ...options)),
        );
        // Guests get an active session here, unlike the past ones with their default 'DE'. For
        // staff the minutes spread orders over the devices: with three devices, 11 minutes gives
        // index 2.
        const device =
            isGuest && table ? writeGuest(rows, table, at, 'AC') : venue.devices[minutes % venue.devices.length];
        // The call is a minute old, so this table's order must be older than that; at 2 minutes it
        // is.
        if (number === 4) {
            rows.add('ASKWAITER', now - MINUTE, { status: 'AC', session: device.session, qrcode: table?.id });
        }
        // Offers are judged by the time of ordering, not by `now`, so one that has ended since
        // still counts.
        const bill = priceOrder(lines, venue.catalogue.offers, localTime(at));
        const ending = { kind: isReady ? ('ready' as const) : ('open' as const) };
        return { at, table, device, bill, firstRound: null, ending, client: null, account: null, settledFor: null };
    });
}
