import { Injectable, inject } from '@angular/core';
import type { Place } from '../model/place';
import { sharedTime } from '../model/values/shared-clock';
import type { Ticket } from '../model/ticket';
import { closingsOf } from '../model/till/till';
import { reportService } from '../report-service';

const DAY_MS = 86_400_000;
/** A device holds the paid tickets of the last days only. */
const HELD_MS = 5 * DAY_MS;

/** The tickets of the running till period, of which the server is asked for those that this device no longer holds. */
@Injectable()
export class TillTickets {
    private readonly _reports = inject(reportService);
    private _period: string | null = null;
    private _older: readonly Ticket[] = [];
    /** The server has been asked, and has not answered. */
    IsLoading = false;
    /** The takings lack what the server has of the period. */
    HasFailed = false;

    /** Those that the device holds are newer than what the server once answered. */
    Of(place: Place): readonly Ticket[] {
        if (!this._older.length) return place.tickets;
        const held = new Set(place.tickets.map(({ objid }) => objid));
        return [...this._older.filter(({ objid }) => !held.has(objid)), ...place.tickets];
    }

    /** Asks once for each period. After a failure the next call tries again. */
    async Load(place: Place): Promise<void> {
        const [last] = closingsOf(place);
        const period = [place.objref, last?.objref].join();
        if (period !== this._period) {
            this._period = period;
            this._older = [];
            // Nobody waits any more for what was asked of an earlier period.
            this.IsLoading = this.HasFailed = false;
        } else if (this.IsLoading || !this.HasFailed) return;
        // Orders may be a little older than the venue's record by the clock of their device.
        const since = last?.created ?? new Date(Number(place.created) - DAY_MS);
        if (sharedTime() - since.getTime() < HELD_MS) return;
        // The server's clock may be ahead of this one.
        this.IsLoading = true;
        const tickets = await this._reports.LoadUpdatedTickets(place, since, new Date(sharedTime() + DAY_MS));
        if (this._period !== period) return;
        this.IsLoading = false;
        this.HasFailed = !tickets;
        this._older = tickets ?? [];
    }
}
