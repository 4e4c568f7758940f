/*
 * Checks which log the activity report shows and downloads, how it splits a long period, and how
 * eventText words a line. The server is played by an AskOrTell of each test's own, so its answers
 * and the spans it is asked for are known. The made-up venue and the period come from the shared
 * test helpers.
 */
import { TestBed } from '@angular/core/testing';
import { fromServerTime } from '@wire/time';
import { config } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import { ServiceRequests } from '../../../modules/data/service-requests';
import { daysService, madeUpDays, words } from '../testing/made-up-days';
import { eventText } from './event-text';
import { UiActivityReport } from './ui-activity-report';

it('leaves its title and lines as they are when the other log cannot be had', async () => {
    const { data, place } = madeUpDays();
    // The two logs differ in header and lines, so the download at the end tells which of them was
    // read.
    const server = { header: ['action', 'price'], reglog: [['CREATED', '12.50']] };
    const AskOrTell = vi.fn(async (): Promise<object | null> => server);
    const requests = { provide: ServiceRequests, useValue: { AskOrTell } };
    const own = { header: ['action'], reglog: [['READY'], ['PAYMENT']] };
    Object.assign(data, { GetActionsLog: async () => own });
    const providers = [daysService([]).provider, requests];
    const { part, screen, tap } = await openScreen(UiActivityReport, {
        data,
        inputs: { place, active: true },
        providers,
    });
    const title = () => words(part('activityreport-change-source'));
    await vi.waitFor(() => expect(title()).toContain('Para todos los dispositivos'));
    await tap('activityreport-change-source');
    await vi.waitFor(() => expect(title()).toContain('Para este dispositivo'));
    // From here the server gives no log, so the change back to all devices fails after the source
    // has already been picked.
    AskOrTell.mockResolvedValue(null);
    await tap('activityreport-change-source');
    expect(title()).toContain('Para este dispositivo');
    // OnDownload loads again from the picked source. Had the pick not gone back to this device, it
    // would ask the server and get null.
    expect(await screen.OnDownload()).toEqual([own.header, ...own.reglog]);
});

it('waits for its venue when the period chooser is quicker', async () => {
    const failed = vi.fn();
    // RxJS hands an error thrown in a subscriber to this hook from a timer, not to the caller of
    // next(). The test therefore waits for a timeout before it looks, and resets the hook only
    // after that.
    config.onUnhandledError = failed;
    const { service, provider } = daysService([]);
    TestBed.configureTestingModule({ providers: [provider, { provide: ServiceRequests, useValue: {} }] });
    await openScreen(UiActivityReport, { inputs: { place: madeUpDays().place } });
    // This one gets no inputs, so the period change reaches a component that has no venue yet.
    TestBed.createComponent(UiActivityReport);
    service.OnPeriodChanged.next();
    await new Promise(resolve => setTimeout(resolve));
    config.onUnhandledError = null;
    expect(failed).not.toHaveBeenCalled();
});

it('asks for a long period in parts, which touch but hold no second twice', async () => {
    const { data, place } = madeUpDays();
    const asked: { ini: string; end: string }[] = [];
    const AskOrTell = async (_path: string, { params }: { params: (typeof asked)[number] }) => {
        asked.push(params);
        // The request is recorded before the answer is made, so the parts are numbered from 1.
        return { header: ['action'], reglog: [[`PART${asked.length}`]] };
    };
    const { screen } = await openScreen(UiActivityReport, {
        data,
        inputs: { place, active: false },
        providers: [
            daysService([], { step: '3MONTH' }).provider,
            { provide: ServiceRequests, useValue: { AskOrTell } },
        ],
    });
    expect(await screen.OnDownload()).toEqual([['action'], ['PART1'], ['PART2'], ['PART3']]);
    const seconds = asked.map(({ ini, end }) => [fromServerTime(ini)!, fromServerTime(end)!].map(Number));
    // Months count from 0, so this is 29 February to 29 May. The second that is added before
    // splitting is taken off again, so the last request ends exactly at the period's end.
    expect([seconds[0][0], seconds[2][1]]).toEqual([new Date(2024, 1, 29), new Date(2024, 4, 29)].map(Number));
    // Both ends belong to a request, so each part has to begin 1000 ms after the one before it
    // ends.
    expect([seconds[1][0] - seconds[0][1], seconds[2][0] - seconds[1][1]]).toEqual([1000, 1000]);
});

// Each case pairs a line with the values that its text is filled with, or null for an ordinary
// order. 'TBAI ERRNO (007) x' is cut down to 'ERROR: 007', and a missing price counts as '0,00€'.
it.each([
    [{ event: 'e1', drawer: '', session: '5' }, ['@place_reports_printer_no_name', '5']],
    [{ event: 'e2', change: 'INSERT', series: 'S1', invceno: 'T1', price: '9.5', error: '' }, ['S1', 'T1', '9,50€']],
    [{ event: 'e3', change: 'DELETE', error: 'TBAI ERRNO (007) x' }, ['', '', '0,00€', 'ERROR: 007']],
    [{ event: 'e0', orderno: '2024-1' }, null],
])('tells what %o was', (row, values) => {
    // Gives back the values in place of a sentence, so the cases check what is filled in and not
    // which key was chosen.
    const tr = (key: string, args?: readonly unknown[]) =>
        key === '@currency' ? '€' : args ? JSON.stringify(args) : key;
    expect(eventText({ tr }, row)).toBe(values && JSON.stringify(values));
});
