import type { ChartConfiguration } from 'chart.js';
import type { languageService } from '../../../modules/common/language-service';
import type { Business } from '../../../modules/model/business';
import { sumCents } from '../../../modules/model/values/price-parts';
import type { Ticket } from '../../../modules/model/ticket';
import type { PeriodRecord } from '../../../modules/report-service';
import { GREY, barChart } from '../common/charts';
import { columnsBetween, spread } from '../common/step-columns';

/** What one invoice client paid in the period. */
export class ClientReport {
    readonly Income: number;
    readonly ClientChart: ChartConfiguration;

    constructor(
        lang: Pick<languageService, 'tr'>,
        readonly Business: Business,
        readonly Tickets: readonly Ticket[],
        steps: PeriodRecord['steps'],
    ) {
        this.Income = sumCents(Tickets, ({ price }) => price);
        const columns = columnsBetween(steps);
        // What has been cancelled since it was loaded brought nothing.
        const counted = Tickets.filter(({ IsVolatile, IsValid }) => IsVolatile || IsValid);
        const bars = spread(columns, counted, ({ created }) => created).map((tickets, at) => ({
            label: columns[at].label,
            value: sumCents(tickets, ({ price }) => price),
        }));
        this.ClientChart = barChart(lang.tr('@place_reports_income_paid_legend'), bars, GREY);
    }

    /** The same client also after its address was corrected, which makes a new record. */
    get Key(): string {
        return clientKey(this.Business);
    }
}

export const clientKey = ({ taxid, name }: Business): string => JSON.stringify([taxid, name]);

/** The tickets of each client, most income first. A client shows its newest record; tickets without a client are left out. */
export function clientReports(
    lang: Pick<languageService, 'tr'>,
    tickets: readonly Ticket[],
    steps: PeriodRecord['steps'],
): ClientReport[] {
    const clients = new Map<string, { newest: Business; tickets: Ticket[] }>();
    for (const ticket of tickets) {
        const client = ticket.invoice?.client ?? ticket.account?.client;
        if (!client) continue;
        const known = clients.get(clientKey(client));
        if (!known) clients.set(clientKey(client), { newest: client, tickets: [ticket] });
        else {
            known.tickets.push(ticket);
            if (Number(client.objid) > Number(known.newest.objid)) known.newest = client;
        }
    }
    return [...clients.values()]
        .sort(({ newest: one }, { newest: other }) => Number(one.objid) - Number(other.objid))
        .map(({ newest, tickets }) => new ClientReport(lang, newest, tickets, steps))
        .sort((one, other) => other.Income - one.Income);
}
