import { readFileSync } from 'node:fs';
import { DataFolder } from '../../../../../server/folder';
import { closingsOf } from '../../model/till/till';
import { sumCents, toCents } from '../../model/values/price-parts';
import { awaitsPayment } from '../../model/paper/order-slip';
import type { Ticket } from '../../model/ticket';
import type { TicketChange } from '../../model/ticket-change';
import type { TicketProduct } from '../../model/ticket-product';
import { reportService } from '../../report-service';
import { nameOf } from './evening';
import type { Owner } from './owner';
import { all } from './person';
import { readSlips, type SlipUnit } from './slips';

const DAY_MS = 86_400_000;

function expectSame(what: string, found: unknown, expected: unknown): void {
    const [one, other] = [JSON.stringify(found), JSON.stringify(expected)];
    if (one !== other) throw new Error(`${what}: ${one} instead of ${other}`);
}

/** All that the people of the evening know must stand in the books, which must agree with one another to the cent. */
export async function checkBooks(owner: Owner, dataDir: string): Promise<void> {
    const tickets = all<Ticket>(owner.data, 'TICKET').filter(({ place }) => place === owner.place);
    checkUnits(owner, tickets);
    checkSlips(owner, tickets, dataDir);
    checkInvoices(tickets);
    checkAccounts(owner, tickets);
    checkDocuments(tickets, dataDir);
    const paid = tickets.filter(({ IsValid, IsPaid }) => IsValid && IsPaid);
    checkMoney(owner, tickets);
    checkClosings(owner, paid);
    await checkReports(owner, tickets);
}

/** What was paid for orders that have had to do with one another is the money that people have taken for them. */
function checkMoney({ evening }: Owner, tickets: readonly Ticket[]): void {
    const groups: { units: ReadonlySet<string>; paid: number; taken: number; tickets: string[] }[] = [];
    const join = (units: readonly string[], paid: number, taken: number, ticket: string[]) => {
        const near = groups.filter(group => units.some(unit => group.units.has(unit)));
        for (const group of near) groups.splice(groups.indexOf(group), 1);
        groups.push({
            units: new Set([...units, ...near.flatMap(group => [...group.units])]),
            paid: toCents(paid + sumCents(near, group => group.paid)),
            taken: toCents(taken + sumCents(near, group => group.taken)),
            tickets: [...near.flatMap(group => group.tickets), ...ticket],
        });
    };
    for (const { amount, units } of evening.takings) join(units, 0, amount, []);
    for (const { products, price, objid, status, payment, IsValid, IsPaid } of tickets) {
        const paid = IsValid && IsPaid ? (price ?? 0) : 0;
        const units = products.map(item => `${nameOf(item)} ${item.status}`).join(', ');
        join(products.map(nameOf), paid, 0, [`${objid} ${status} (${units}) for ${price} by ${payment}`]);
    }
    const wrong = groups.filter(({ paid, taken }) => paid !== taken);
    const told = wrong.map(({ paid, taken, tickets: list }) => `${paid} instead of ${taken} for ${list.join('; ')}`);
    if (told.length) throw new Error(`the money of the paid tickets: ${told.join('\n')}`);
}

/** Nothing that was confirmed is lost, and nothing is there twice. */
function checkUnits({ evening }: Owner, tickets: readonly Ticket[]): void {
    const ordered = tickets.filter(({ IsValid, status }) => IsValid && status !== 'PR');
    const found = ordered.flatMap(({ products }) => products.filter(({ status }) => status === 'AC').map(nameOf));
    expectSame(
        'units that are there twice',
        found.filter((name, at) => found.indexOf(name) !== at),
        [],
    );
    const there = new Set(found);
    for (const [name, { isConfirmed, isGone }] of evening.units) {
        if (isConfirmed && !isGone && !there.has(name)) throw new Error(`'${name}' is lost`);
        if (isGone && there.has(name)) throw new Error(`'${name}' was taken off, and is there`);
    }
}

/** Each unit stands on the slips once for each place that prepares it. */
function checkSlips({ place }: Owner, tickets: readonly Ticket[], dataDir: string): void {
    const isTold = (ticket: Ticket) => ticket.IsValid && ticket.status !== 'PR' && !awaitsPayment(ticket);
    const unitsOf = (list: readonly Ticket[]) => list.flatMap(({ products }) => products);
    const activeOf = (list: readonly Ticket[]) => unitsOf(list).filter(({ status }) => status === 'AC');
    const units = activeOf(tickets.filter(isTold));
    // What was taken off elsewhere, once it had been paid and told, may lie on the order from which it was parted.
    const unpaid = new Set(activeOf(tickets.filter(awaitsPayment)).map(nameOf));
    const paidOnline = new Set(unitsOf(tickets.filter(({ payment }) => payment === 'PAYPAL')).map(nameOf));
    for (const { device, type } of place.printsvc!.printers) {
        const { made, left } = readSlips(dataDir, `${place.objid}-${device}`);
        const told = made.map(({ unit }) => unit);
        // Where payment comes first, one device may take the money for an order while another, which has not heard of
        // that, merges it with one that is known: both tell it. What the first had not heard of the server tells in its
        // place, and what a guest has paid online.
        const isToldFor = ({ by, unit, order }: SlipUnit) =>
            paidOnline.has(unit) || made.some(other => other.order === order && other.by && other.by !== by);
        const isToldByBoth = (one: SlipUnit, other: SlipUnit) =>
            place.IsPrepay && one.by !== other.by && ((one.by && other.by) || isToldFor(one.by ? one : other));
        const isRepeated = (one: SlipUnit, other: SlipUnit) => one.unit === other.unit && !isToldByBoth(one, other);
        const isPrepared = ({ product }: TicketProduct) => type === 'BAR' || product?.type === type;
        const expected = units.filter(isPrepared).map(nameOf);
        const missing = expected.filter(name => !told.includes(name));
        expectSame(`what ${device} was not told`, missing, []);
        expectSame(
            `what ${device} was told of orders that wait for their payment`,
            told.filter(name => unpaid.has(name)),
            [],
        );
        expectSame(
            `what ${device} was told twice`,
            made.filter((one, at) => made.slice(0, at).some(other => isRepeated(one, other))).map(({ unit }) => unit),
            [],
        );
        expectSame(
            `what ${device} was told to leave`,
            expected.filter(name => left.includes(name)),
            [],
        );
    }
}

/** Whether the number that lists and reports name is one of its own records, where it has any. */
export const hasOwnNumber = ({ changes, series, invceno }: Ticket): boolean =>
    !changes.length || changes.some(change => change.series === series && change.invoice === invceno);

/** Every ticket has one invoice that stands, over its price, and no number was given twice. */
function checkInvoices(tickets: readonly Ticket[]): void {
    // What guests got back was never sold.
    const sold = tickets.filter(({ status }) => status !== 'PR');
    for (const { heads, price, status, orderno, IsCancelled } of sold) {
        const standing = heads.filter(({ reason }) => reason !== 'C').map(({ total }) => total);
        expectSame(`the invoices of ${orderno} (${status})`, standing, IsCancelled ? [] : [price]);
    }
    const strange = sold.filter(ticket => !hasOwnNumber(ticket));
    expectSame(
        'tickets with the number of another sale',
        strange.map(({ objid }) => objid),
        [],
    );
    // A cancellation is recorded under the number that it cancels.
    const records = tickets.flatMap(({ changes }) => changes.filter(({ reason }) => reason !== 'C'));
    const numbers = records.map(({ series, invoice }) => `${series} ${invoice}`);
    expectSame(
        'invoice numbers that came twice',
        numbers.filter((one, at) => numbers.indexOf(one) !== at),
        [],
    );
}

/** An invoice over many tickets says what they cost when they were settled. */
function checkAccounts({ place }: Owner, tickets: readonly Ticket[]): void {
    const invoices = place.payaccounts.flatMap(account => account.invoices);
    for (const invoice of invoices) {
        const covered = tickets.filter(({ invceac }) => invceac === invoice);
        // What was given back since has taken its share of the supplements along.
        const isBack = (item: TicketProduct) => item.status !== 'AC' && item.HasEvent('PD');
        if (covered.some(({ products }) => products.some(isBack))) continue;
        expectSame(
            `the invoice ${invoice.invoice} over ${covered.map(({ orderno }) => orderno).join()}`,
            invoice.amount,
            sumCents(covered, ({ price }) => price),
        );
    }
}

const valueOf = (xml: string, name: string) => new RegExp(`<${name}>([^<]*)`).exec(xml)?.[1] ?? null;

/** The signed documents of each device name one another in a single row. */
function checkDocuments(tickets: readonly Ticket[], dataDir: string): void {
    const changes = tickets.flatMap(({ changes }) => changes.filter(({ reason }) => reason !== 'T'));
    const unsigned = changes.filter(({ ticketbai }) => !ticketbai);
    expectSame(
        'records without a document',
        unsigned.map(({ series, invoice }) => `${series} ${invoice}`),
        [],
    );
    const issued = changes.filter(({ reason }) => reason !== 'C');
    for (const series of new Set(issued.map(change => change.series))) {
        const own = issued.filter(change => change.series === series);
        const named = own.map(change => before(change, dataDir));
        const signs = new Set<string | null>(own.map(({ ticketbai }) => ticketbai!.sign));
        expectSame(`the documents of ${series} that begin a chain`, named.filter(sign => !sign).length, 1);
        const twins = own.flatMap(({ invoice }, at) => {
            const first = named.indexOf(named[at]);
            return first === at ? [] : [`${own[first].invoice} and ${invoice}`];
        });
        expectSame(`the documents of ${series} that name the same one`, twins, []);
        expectSame(
            `the unknown documents that ${series} names`,
            named.filter(sign => sign && !signs.has(sign)),
            [],
        );
    }
}

function before({ ticketbai }: TicketChange, dataDir: string): string | null {
    const xml = readFileSync(new DataFolder(dataDir).path('tax', ticketbai!.xmlfile!), 'utf8');
    return valueOf(xml, 'SignatureValueFirmaFacturaAnterior');
}

function checkClosings({ place }: Owner, paid: readonly Ticket[]): void {
    const closings = closingsOf(place);
    for (const [name, method] of [
        ['cash', 'PAYCASH'],
        ['card', 'PAYCARD'],
        ['paypal', 'PAYPAL'],
    ] as const) {
        const taken = paid.filter(({ payment }) => payment === method);
        const counted = sumCents(closings, ({ auditinfo }) => auditinfo?.[name] ?? 0);
        expectSame(
            `${name} in the closings`,
            counted,
            sumCents(taken, ({ price }) => price),
        );
    }
    const moved = sumCents(place.cashchanges, ({ amount }) => amount);
    expectSame(
        'cash moved by hand',
        sumCents(closings, ({ cash }) => cash),
        moved,
    );
}

async function checkReports({ place, device }: Owner, tickets: readonly Ticket[]): Promise<void> {
    const reports = device.Run.injector.get(reportService);
    reports.Period = { ini: new Date(Date.now() - DAY_MS), end: new Date(Date.now() + DAY_MS), steps: [] };
    const valid = (list: readonly Ticket[]) => list.filter(({ IsValid }) => IsValid);
    const income = valid((await reports.LoadIncome(place))!);
    expectSame(
        'the income report',
        sumCents(income, ({ price }) => price),
        sumCents(valid(tickets), ({ price }) => price),
    );
    const sold = (await reports.LoadProducts(place))!.flatMap(({ items }) => items);
    const extras = valid(tickets).flatMap(ticket => ticket.extras.filter(({ IsValid }) => IsValid));
    const sum = toCents(sumCents(sold, ({ charge }) => charge) + sumCents(extras, ({ charge }) => charge));
    expectSame(
        'the products report',
        sum,
        sumCents(valid(tickets), ({ price }) => price),
    );
}
