/*
 * Plays one race on TillTickets: the till is closed while the request for its old period is still
 * open, and the answer comes only afterwards.
 */
import { Injector } from '@angular/core';
import { expect, it } from 'vitest';
import { openBar } from '../model/testing/test-bar';
import type { Ticket } from '../model/ticket';
import { closeTill } from '../model/till/till';
import { reportService } from '../report-service';
import { TillTickets } from './till-tickets';

it('a till that is closed while its long period loads waits for nothing, and takes nothing of that period', async () => {
    const { place } = openBar();
    // Without a closing the period starts about here, which has to be more than five days back, or
    // Load wouldn't ask at all.
    place.created = new Date(2026, 0, 1);
    let answer!: (tickets: Ticket[]) => void;
    const reports = { LoadUpdatedTickets: () => new Promise<Ticket[]>(resolve => (answer = resolve)) };
    const injector = Injector.create({
        providers: [
            { provide: reportService, useValue: reports },
            { provide: TillTickets, deps: [] },
        ],
    });
    const tickets = injector.get(TillTickets);
    const loading = tickets.Load(place);
    expect(tickets.IsLoading).toBe(true);
    closeTill(place);
    // The closing makes this a new period, too short to ask the server for, so `answer` still
    // belongs to the first request.
    await tickets.Load(place);
    expect(tickets.IsLoading).toBe(false);
    answer([{ objid: '70' } as Ticket]);
    await loading;
    expect([tickets.IsLoading, tickets.Of(place)]).toEqual([false, place.tickets]);
});
