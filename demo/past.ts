import { HOUR, localTime, MINUTE, onDayOf } from './local-time';
import type { Moment } from './menu';
import type { Orders } from './orders';
import { giveAway, priceOrder } from './pricing';
import type { Random } from './random';
import type { DemoRows } from './rows';
import { LONGEST_STAY, stay, type Plan } from './tickets';
import type { Device, Table, Venue } from './venue';

/** Each moment of the day with its hours and its share of the orders. */
const DAY_PLAN: readonly { moment: Moment; from: number; until: number; share: number }[] = [
    { moment: 'b', from: 8, until: 11.5, share: 24 },
    { moment: 'a', from: 12, until: 14, share: 18 },
    { moment: 'l', from: 14, until: 15.75, share: 18 },
    { moment: 't', from: 16.5, until: 19.5, share: 12 },
    { moment: 'd', from: 20, until: 23, share: 28 },
];

/** How busy the days of the week are, Monday first. */
const WEEK = [7, 8, 9, 10, 14, 16, 12];

const ALONE: Device = { session: 0, series: 'S00000000' };

interface Hours {
    readonly moment: Moment;
    readonly since: number;
    readonly until: number;
    /** Its share of the orders. */
    readonly weight: number;
}

/** The hours of business on these days, as far as they lie before `latest`. */
function hoursBefore(latest: number, days: readonly number[]): Hours[] {
    const hours = days.flatMap(day =>
        DAY_PLAN.map(({ moment, from, until, share }) => {
            const [since, end] = [from, until].map(hour => onDayOf(day, hour * HOUR));
            const past = Math.min(end, latest);
            return {
                moment,
                since,
                until: past,
                weight: (WEEK[localTime(day).weekday] * share * (past - since)) / (end - since),
            };
        }),
    );
    return hours.filter(({ since, until }) => since < until);
}

/**
 * Invents the orders of the past days, as many as asked for, spread as a bar has them; none where these days have only
 * just begun.
 */
export function pastOrders(
    rows: DemoRows,
    random: Random,
    venue: Venue,
    orders: Orders,
    days: readonly number[],
    count: number,
    now: number,
): Plan[] {
    // Today is not over yet: its evening has not happened.
    const hours = hoursBefore(now - LONGEST_STAY - HOUR, days);
    if (!hours.length) return [];
    const plans = Array.from({ length: count }, () => {
        const { moment, since, until } = random.weighted(hours, ({ weight }) => weight);
        const at = Math.floor(since + random.next() * (until - since));
        return pastOrder(rows, random, venue, orders, moment, at);
    });
    return chargeRegulars(plans, venue, now);
}

function pastOrder(rows: DemoRows, random: Random, venue: Venue, orders: Orders, moment: Moment, at: number): Plan {
    const table = random.chance(moment === 'l' || moment === 'd' ? 0.85 : 0.45) ? random.pick(venue.tables) : null;
    const people = table ? random.weighted([1, 2, 3, 4], size => [3, 6, 2, 1][size - 1]) : 1;
    const lines = orders.order(moment, people);
    const time = localTime(at);
    const { offers } = venue.catalogue;
    const priced = priceOrder(lines, offers, time);
    const bill = random.chance(0.015) ? giveAway(priced) : priced;
    const isGuest = table !== null && random.chance(0.08);
    const device = isGuest ? writeGuest(rows, table, at) : random.pick(venue.devices);
    const leaves = at + stay(random, table);
    const hasMore = table !== null && bill === priced && lines.length > 2 && random.chance(0.1);
    const total = hasMore ? priceOrder(lines.slice(0, -1), offers, time).total : 0;
    const firstRound = hasMore ? { total, moreAt: at + 10 * MINUTE } : null;
    const plan = { at, table, device, bill, firstRound, client: null, account: null, settledFor: null };
    if (random.chance(0.012)) return { ...plan, firstRound: null, ending: { kind: 'cancelled', at: at + 3 * MINUTE } };
    const client = !isGuest && bill.total > 2000 && random.chance(0.2) ? (random.pick(venue.clients) ?? null) : null;
    const canCard = bill.total >= 1000;
    const by = isGuest && venue.takesPayPal ? 'PAYPAL' : canCard && random.chance(0.6) ? 'PAYCARD' : 'PAYCASH';
    return { ...plan, client, ending: { kind: 'paid', at: leaves, by } };
}

/**
 * Regulars have an order charged to their accounts every other day, so that each account always has some that are settled
 * and some that are owed. The last settlement was a week ago.
 */
function chargeRegulars(plans: readonly Plan[], { accounts, devices }: Venue, now: number): Plan[] {
    const settled = onDayOf(now - 7 * 24 * HOUR, 11 * HOUR);
    const byTime = [...plans].sort((one, other) => one.at - other.at);
    let served = 0;
    return byTime.map(plan => {
        const { ending, device } = plan;
        if (!accounts.length || ending.kind !== 'paid' || !devices.includes(device) || ++served % 30) return plan;
        const account = accounts[(served / 30) % accounts.length];
        const charged = { ...plan, client: null, account: account.id };
        if (ending.at >= settled) return { ...charged, ending: { kind: 'charged', at: ending.at } };
        return { ...charged, settledFor: account.client, ending: { kind: 'paid', at: settled, by: 'PAYCARD' } };
    });
}

/** Somebody who scanned the code of a table. All guests share one series. */
export function writeGuest(rows: DemoRows, table: Table, at: number, status = 'DE'): Device {
    const session = rows.add('SESSION', at, { status, qrcode: table.id });
    return { ...ALONE, session };
}
