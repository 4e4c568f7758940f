/*
 * Works out one day of a month from the closings and tickets of the whole month. The constructor
 * does all the summing: it picks what falls on the day by the clock of the venue, then derives the
 * brief and the chart from that, and the getters only word or read the result. Tickets are counted
 * in two ways: for the day by the time of payment, for a closing by the span since the closing
 * before.
 */
import type { ChartConfiguration } from 'chart.js';
import type { languageService } from '../../../modules/common/language-service';
import { venueClock, venueMoment } from '../../../modules/common/venue-clock';
import type { Audit } from '../../../modules/model/audit';
import type { Place } from '../../../modules/model/place';
import { sumCents, toCents } from '../../../modules/model/values/price-parts';
import type { Ticket } from '../../../modules/model/ticket';
import { closingReport } from '../../../modules/model/till/till';
import { GREY, barChart } from '../common/charts';
import { TaxSums, type Taxes } from '../common/taxes';
import { monthIndex, two, weekdayIndex } from '../../common/date-texts';
import { daysLater } from '../report-period/periods';

/** The closings of a month, and the tickets that were paid in it or stand in its first closing. */
export interface MonthData {
    readonly audits: readonly Audit[];
    /**
     * May reach back before the month, since the first closing can hold payments of the evening
     * before.
     */
    readonly orders: readonly Ticket[];
}

/** A closing with the sums of the tickets that it took in. */
export interface AuditRow {
    readonly audit: Audit;
    readonly created: Date;
    readonly user: string;
    readonly tickets: number;
    /**
     * Takes in every method of payment, so it can be more than cash, card and paypal together.
     */
    readonly income: number;
    /** What was put into the till by hand, less what was taken out. */
    readonly inout: number;
    readonly cash: number;
    readonly card: number;
    readonly paypal: number;
}

export interface DayBrief extends Taxes {
    readonly audits: number;
    readonly orders: number;
    readonly total: number;
    readonly avrge: number;
}

const HOURS = 24;

/** One day of the monthly report. */
export class UiOneDayReport {
    readonly Audits: readonly AuditRow[];
    readonly Orders: readonly Ticket[];
    readonly Brief: DayBrief;
    /** None for a day without tickets. */
    readonly HourlyChart: ChartConfiguration | null;

    constructor(
        private readonly _lang: Pick<languageService, 'tr'>,
        private readonly _place: Place,
        private readonly _month: MonthData,
        readonly Day: Date,
    ) {
        // The end is the start of the next day, turned into a moment of its own rather than
        // reckoned in hours from the start.
        const [start, end] = [venueMoment(Day), venueMoment(daysLater(Day, 1))];
        // The start belongs to the day and the end does not, so a payment at midnight sharp counts
        // once, on the new day.
        const isToday = (time: Date | null) => time !== null && time >= start && time < end;
        this.Orders = _month.orders.filter(({ paidon }) => isToday(paidon));
        this.Audits = _month.audits.filter(({ created }) => isToday(created)).map(audit => this._auditRow(audit));
        // Reads Audits and Orders, so both must be set by now.
        this.Brief = this._brief();
        this.HourlyChart = this.Orders.length ? this._hourlyChart() : null;
    }

    get Title(): string {
        const { Day } = this;
        const [weekday, month] = [`@full_wd${weekdayIndex(Day)}`, `@full_month${monthIndex(Day)}`];
        return this._lang.tr('@fulldate', [
            this._lang.tr(weekday),
            Day.getDate(),
            this._lang.tr(month),
            Day.getFullYear(),
        ]);
    }

    get Label(): string {
        return `${this._lang.tr(`@wd${weekdayIndex(this.Day)}`)} ${this.Day.getDate()}`;
    }

    get Income(): number {
        return this.Brief.total;
    }

    /**
     * A day with a closing but no payments still counts as active.
     */
    get Empty(): boolean {
        return !this.Audits.length && !this.Orders.length;
    }

    private _brief(): DayBrief {
        const { Audits, Orders } = this;
        const total = sumCents(Orders, ({ price }) => price);
        // 101.99 over 4 tickets is 25.4975 and becomes 25.50. A day without tickets gives 0 and
        // not a division by zero.
        const avrge = Orders.length ? toCents(total / Orders.length) : 0;
        const taxes = new TaxSums();
        // Ticket by ticket, so that the bases add up as they stand on the invoices: two tickets of
        // 0.05 at 10% have a base of 0.05 each, 0.10 together, where their joint 0.10 would give
        // 0.09.
        for (const order of Orders) taxes.Add(order);
        return { audits: Audits.length, orders: Orders.length, total, avrge, ...taxes.Taxes(this._place.TaxRate) };
    }

    private _hourlyChart(): ChartConfiguration {
        // Once for each order: the clock of a zone is slow.
        const hours = this.Orders.map(({ paidon }) => venueClock(paidon!).getUTCHours());
        // Gives a bar to every hour, with 0 where nothing was paid. An order finds its hour by its
        // position, so hours and Orders must stay in step.
        const bars = Array.from({ length: HOURS }, (_, hour) => {
            const orders = this.Orders.filter((_, at) => hours[at] === hour);
            return { label: `${two(hour)}:00`, value: sumCents(orders, ({ price }) => price) };
        });
        return barChart(this._lang.tr('@place_reports_monthly_income_legend'), bars, GREY);
    }

    /** A closing takes in what was paid since the one before it, also when that was on another day. */
    private _auditRow(audit: Audit): AuditRow {
        // Never null here, as the constructor passes on just the closings whose time lies within
        // the day.
        const created = audit.created!;
        const { last, user, inout } = closingReport(audit);
        // Searches the whole month and not this day's Orders. The closing before is included and
        // this one is not, so a payment falls to one closing; two closings at the same moment
        // leave an empty span for the second.
        const taken = this._month.orders.filter(({ paidon }) => Number(paidon) >= Number(last) && paidon! < created);
        const paidBy = (method: string) =>
            sumCents(
                taken.filter(({ payment }) => payment === method),
                ({ price }) => price,
            );
        return {
            audit,
            created,
            user: user ?? '',
            tickets: taken.length,
            income: sumCents(taken, ({ price }) => price),
            inout,
            cash: paidBy('PAYCASH'),
            card: paidBy('PAYCARD'),
            paypal: paidBy('PAYPAL'),
        };
    }
}
