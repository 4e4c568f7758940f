/*
 * Tests when the period chooser announces its period and which day it opens on. The system time is
 * set by hand, minute ticks are sent through a subject, and switching active off and on plays the
 * part of leaving the reports and coming back.
 */
import { Subject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import { TestSurroundings } from '../../../modules/model/testing/test-surroundings';
import { ReportPeriod } from './report-period';

it('goes on bringing a day that ended at midnight, until the next one is over as well', async () => {
    onTestFinished(() => void vi.useRealTimers());
    vi.setSystemTime(new Date(2027, 0, 3, 23, 59, 30));
    const data = new TestSurroundings();
    const minutes = new Subject<void>();
    // Takes the place of the clock's own tick, so a minute passes only when the test says so.
    Object.assign(data.Clock, { OnOneMinuteTick: minutes });
    const { screen } = await openScreen(ReportPeriod, { data });
    const loads = vi.fn();
    screen.onChange.subscribe(loads);
    const loadsAt = (...time: [number, number, number]) => {
        vi.setSystemTime(new Date(2027, 0, ...time));
        loads.mockClear();
        minutes.next();
        return loads.mock.calls.map(([{ ini }]) => ini as Date);
    };
    const sunday = new Date(2027, 0, 3);
    // The period of the 3rd ends at midnight on the 4th, which is not before the start of the 4th;
    // on the 5th it is, and nothing is sent.
    expect([loadsAt(4, 0, 0), loadsAt(4, 9, 0), loadsAt(5, 0, 0)]).toEqual([[sunday], [sunday], []]);
});

it('opens on the day that is running, unless another one was chosen', async () => {
    onTestFinished(() => void vi.useRealTimers());
    vi.setSystemTime(new Date(2027, 0, 3, 20));
    const { screen, set } = await openScreen(ReportPeriod, {});
    const openedOn = async (day: number) => {
        await set({ active: false });
        vi.setSystemTime(new Date(2027, 0, day, 12));
        await set({ active: true });
        return screen.Ini.getDate();
    };
    expect([screen.Ini.getDate(), await openedOn(5)]).toEqual([3, 5]);
    screen.OnPrev();
    // Stepping back from the 5th chose the 4th by hand, so reopening leaves it alone.
    expect(await openedOn(8)).toBe(4);
    screen.OnStep('DAY');
    // Pressing the step makes the chooser follow the running day again.
    expect([screen.Ini.getDate(), await openedOn(9)]).toEqual([8, 9]);
});
