import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { toServerTime } from '@wire/time';
import { dataService } from '../../../modules/data-service';
import { ServiceRequests } from '../../../modules/data/service-requests';
import { partsOf } from '../../../modules/report-service';
import { IonIcon } from '../../common/icons';
import type { CsvRows } from '../common/csv-text';
import { ReportScreen } from '../common/report-screen';
import { UiReportState } from '../../common/ui-report-state/ui-report-state';
import type { SheetColumn } from '../common/ui-sheet/sheet-column';
import { UiSheet } from '../common/ui-sheet/ui-sheet';
import { UiTool } from '../common/ui-tool/ui-tool';
import { activityColumns } from './activity-columns';
import { LogRow, textOf } from './event-text';

/** All devices of the venue, or this one alone. */
type DataSource = 'SERVER' | 'LOCAL';

interface ActivityLog {
    readonly source: DataSource;
    readonly header: readonly string[];
    readonly reglog: CsvRows;
}

const SECOND_MS = 1000;

/** The field that tells the lines apart. */
const NUMBER = '#';

const tint = (colour: string, part: number) => `color-mix(in srgb, var(--zb-${colour}) ${part}%, transparent)`;

/** What happened to the venue's tickets, its drawer and its tax records. */
@Component({
    selector: 'ui-activity-report',
    imports: [IonIcon, UiReportState, UiSheet, UiTool],
    templateUrl: './ui-activity-report.html',
    styleUrls: ['../common/report.css', './ui-activity-report.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiActivityReport extends ReportScreen<ActivityLog> {
    private readonly _data = inject(dataService);
    private readonly _requests = inject(ServiceRequests);

    protected ColumnDefs: readonly SheetColumn<LogRow>[] = [];
    protected GridData: readonly LogRow[] = [];
    protected readonly rowId = (row: LogRow) => row[NUMBER] as string;
    private _shown: DataSource = 'SERVER';
    /** What a person has chosen; it counts until the network goes or returns. */
    private _picked: { readonly source: DataSource; readonly isOnline: boolean } | null = null;

    /** This device's own log is there without a network too. */
    override get IsOnline(): boolean {
        return true;
    }

    get DataSource(): DataSource {
        const { IsOnline } = this.view;
        if (this._picked?.isOnline === IsOnline) return this._picked.source;
        return IsOnline ? 'SERVER' : 'LOCAL';
    }

    get ShowLocal(): boolean {
        return this._shown === 'LOCAL';
    }

    /** The log that is shown stays with its title until the other one is here. */
    OnChangeSource(): Promise<void> {
        const pick = (source: DataSource) => (this._picked = { source, isOnline: this.view.IsOnline });
        return this._dialogs.Do(async () => {
            pick(this.ShowLocal ? 'SERVER' : 'LOCAL');
            await this._Fetched(this._Restart());
            pick(this._shown);
        });
    }

    OnRefresh(): Promise<void> {
        return this._Fetched(this.OnReload());
    }

    override async OnDownload(): Promise<CsvRows | null> {
        const log = await this._load();
        return log && [log.header, ...log.reglog];
    }

    /** What was changed by other means than the application is red, and so is what a tax service refused. */
    protected readonly RowStyle = ({ hshchk, event, error }: LogRow): string | null => {
        if (hshchk === false || hshchk === 0 || hshchk === '0') return tint('red', 30);
        if (event !== 'e2' && event !== 'e3') return null;
        return textOf(error) ? tint('red', 20) : tint('green', 20);
    };

    protected override get _choice(): string | null {
        const { Period } = this._reports;
        return Period && JSON.stringify([this.place.objid, Period.ini, Period.end]);
    }

    /** The log of a period is long: it is asked for again when somebody wants it. */
    protected override _OnPeriod(): void {
        if (!this._IsCurrent) super._OnPeriod();
    }

    protected async _load(): Promise<ActivityLog | null> {
        const { DataSource: source } = this;
        const { ini, end } = this._reports.Period!;
        if (source === 'LOCAL') return { source, ...(await this._data.GetActionsLog(this.place, ini, end)) };
        const parts: Omit<ActivityLog, 'source'>[] = [];
        // Here both ends belong to what is asked for.
        for (const [since, until] of partsOf(ini, new Date(end.getTime() + SECOND_MS))) {
            const span = { ini: toServerTime(since), end: toServerTime(until - SECOND_MS) };
            const params = { place: this.place.objid, ...span };
            const unreached = '@place_reports_failed';
            const answer = await this._requests.AskOrTell('place/ticketlog.php', { params, unreached });
            if (!answer) return null;
            parts.push(answer as unknown as Omit<ActivityLog, 'source'>);
        }
        return { source, header: parts[0].header, reglog: parts.flatMap(({ reglog }) => reglog) };
    }

    protected _show({ source, header, reglog }: ActivityLog): void {
        this._shown = source;
        this.ColumnDefs = activityColumns(this, this.place, header);
        this.GridData = reglog.map((row, number) => ({
            ...Object.fromEntries(header.map((name, at) => [name, row[at]])),
            [NUMBER]: String(number),
        }));
    }
}
