import { toCents } from '../../../modules/model/values/price-parts';
import type { Ticket } from '../../../modules/model/ticket';
import type { PeriodRecord } from '../../../modules/report-service';
import { TimeSlice } from '../../../modules/store/time-slice';
import { StepColumn, columnAt, columnsBetween } from '../common/step-columns';
import { TaxSums, type Taxes } from '../common/taxes';

export interface IncomeColumn extends StepColumn {
    readonly tickets: Ticket[];
    readonly paid: Sum;
    readonly open: Sum;
    /** What was charged by each method, in the order in which the methods first appear. */
    readonly methods: Map<string, number>;
}

interface Sum {
    amount: number;
    income: number;
}

/** The figures of a period. */
export interface IncomeGraph extends Taxes {
    readonly ini: Date;
    readonly end: Date;
    readonly columns: readonly IncomeColumn[];
    /** All of them, the newest first. */
    readonly tickets: readonly Ticket[];
    readonly amount: number;
    readonly income: number;
    readonly tckavg: number;
}

/** Adds up the tickets of a period. A year of them takes a while, in which the page stays free. */
export async function incomeGraph(
    { ini, end, steps }: PeriodRecord,
    tickets: readonly Ticket[],
    ownRate: number,
): Promise<IncomeGraph> {
    const columns = columnsBetween(steps).map(emptyColumn);
    const slice = new TimeSlice();
    const taxes = new TaxSums();
    let [amount, income] = [0, 0];
    for (const ticket of tickets) {
        const column = columns[columnAt(columns, ticket.created)];
        // What came back to its guest, or waits to be paid first, nobody has sold.
        if (!column || ticket.status === 'PR') continue;
        const price = ticket.price ?? 0;
        count(column, ticket, price);
        amount++;
        taxes.Add(ticket);
        income = toCents(income + price);
        if (amount % STRIDE === 0) await slice.Rest();
    }
    const newest: Ticket[] = [];
    for (const column of [...columns].reverse()) {
        for (const ticket of newestFirst(column.tickets)) newest.push(ticket);
        await slice.Rest();
    }
    const tckavg = amount ? toCents(income / amount) : 0;
    return { ini, end, columns, tickets: newest, amount, income, tckavg, ...taxes.Taxes(ownRate) };
}

/** Looking at the clock for each ticket would take longer than to count it. */
const STRIDE = 200;

function emptyColumn(column: StepColumn): IncomeColumn {
    const nothing = () => ({ amount: 0, income: 0 });
    return { ...column, tickets: [], paid: nothing(), open: nothing(), methods: new Map() };
}

function count({ tickets, paid, open, methods }: IncomeColumn, ticket: Ticket, price: number): void {
    tickets.push(ticket);
    const sum = ticket.IsPaid ? paid : open;
    sum.amount++;
    sum.income += price;
    const method = ticket.payment ?? 'UNKNOWN';
    methods.set(method, (methods.get(method) ?? 0) + price);
}

/** Tickets of the same moment keep their order. */
function newestFirst(tickets: readonly Ticket[]): Ticket[] {
    const time = (ticket: Ticket) => ticket.created!.getTime();
    return [...tickets].sort((one, other) => time(other) - time(one));
}
