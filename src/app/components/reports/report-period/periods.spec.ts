/*
 * Checks the date arithmetic behind the report periods: where a period begins and ends, how it
 * moves, and which columns it has. Most cases set a fake time, ask for the latest period and
 * compare short texts of its limits. The cases about changing clocks set the time zone of the
 * process and the clock of the venue, and put both back afterwards, since the other tests share
 * them.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { goByClockOf } from '../../../modules/common/venue-clock';
import type { PeriodConfig, PeriodLength } from '../../../modules/report-service';
import { timeText } from '../../common/date-texts';
import { latestPeriod, moved, parseDay, parseTime, periodEnd, periodStart, periodSteps } from './periods';

const tr = (key: string) => key;
const day = (date: Date) => `${date.getDate()}/${date.getMonth() + 1}/${date.getFullYear() % 100}`;
const span = (config: PeriodConfig) => `${day(periodStart(config))}-${day(periodEnd(config))}`;

/**
 * The time is faked only while the period is worked out, and finally brings the real timers back
 * even when that throws.
 */
function pressed(now: Date, step: PeriodLength, time = '00:00'): PeriodConfig {
    vi.useFakeTimers({ now });
    try {
        return latestPeriod(step, time);
    } finally {
        vi.useRealTimers();
    }
}

// Each row gives the latest period and the one before it. On 30 March 2023 the next day is the
// 31st; a month earlier there is no 31st, so the period begins on 28 February. The remembered 31
// still makes it end on 31 March, and puts the start of the one before on 31 January.
it.each<[PeriodLength, Date, string, string]>([
    ['WEEK', new Date(2024, 2, 6), '29/2/24-7/3/24', '22/2/24-29/2/24'],
    ['MONTH', new Date(2024, 2, 5), '6/2/24-6/3/24', '6/1/24-6/2/24'],
    ['MONTH', new Date(2023, 2, 30), '28/2/23-31/3/23', '31/1/23-28/2/23'],
    ['3MONTH', new Date(2024, 4, 30), '29/2/24-31/5/24', '30/11/23-29/2/24'],
    ['YEAR', new Date(2024, 1, 28), '28/2/23-29/2/24', '28/2/22-28/2/23'],
])('a %s chosen on %s holds that day, and touches the one before', (step, now, latest, before) => {
    const config = pressed(now, step);
    expect(span(config)).toBe(latest);
    expect(span({ ...config, inidate: moved(config, -1) })).toBe(before);
});

it('counts the hours after midnight with the day that is still running', () => {
    // Half past one lies before the turn of the day at six, so the 4th is still running.
    expect(span(pressed(new Date(2024, 2, 5, 1, 30), 'DAY', '06:00'))).toBe('4/3/24-5/3/24');
    // At six sharp the new day has begun, and 600 is read as six o'clock too.
    expect(span(pressed(new Date(2024, 2, 5, 6), 'DAY', '600'))).toBe('5/3/24-6/3/24');
});

describe('on a device in Madrid', () => {
    const own = process.env['TZ'];
    beforeAll(() => void (process.env['TZ'] = 'Europe/Madrid'));
    afterAll(() => {
        goByClockOf(() => undefined);
        // Assigning undefined to an environment variable would store the word as text, so a zone
        // that was not set has to be deleted.
        if (own === undefined) delete process.env['TZ'];
        else process.env['TZ'] = own;
    });

    // On 28 March the clocks skip from two to three, and half past two does not exist; on 31
    // October it comes twice. The days therefore last 23 and 25 hours.
    it.each<[PeriodLength, string, number, string]>([
        ['DAY', '28/3/2027', 23, '2027-03-29T00:30:00.000Z'],
        ['DAY', '31/10/2027', 25, '2027-11-01T01:30:00.000Z'],
        ['WEEK', '28/3/2027', 7, '2027-04-04T00:30:00.000Z'],
    ])('a %s from half past two on %s has each hour once', (step, first, columns, end) => {
        const inidate = parseDay(first)!;
        const config = { step, inidate, day: inidate.getDate(), time: '02:30' };
        const steps = periodSteps(config, tr).map(({ date }) => date.toISOString());
        // There is one entry more than there are columns, because the last one marks the end.
        expect([steps.length, steps.at(-1)]).toEqual([columns + 1, end]);
        // The second day begins at half past two in summer time, only 23 hours after the first.
        if (step === 'WEEK') expect(steps[1]).toBe('2027-03-29T00:30:00.000Z');
    });

    // Half past eleven at night on the islands is already half past twelve in Madrid, so the
    // device's own date would be one day ahead. In the second row the day has 23 hours and ends at
    // 23:00 UTC.
    it.each([
        ['2027-01-02T23:30:00Z', '02/01/2027 23:30', '2027-01-02T00:00:00.000Z', '2027-01-03T00:00:00.000Z'],
        // The clocks change, at one o'clock there.
        ['2027-03-28T22:30:00Z', '28/03/2027 23:30', '2027-03-28T00:00:00.000Z', '2027-03-28T23:00:00.000Z'],
    ])('the evening of %s is still one of the day before at a bar on the Canary Islands', (now, text, ini, end) => {
        goByClockOf(() => 'Atlantic/Canary');
        const config = pressed(new Date(now), 'DAY');
        expect([periodStart(config), periodEnd(config)].map(date => date.toISOString())).toEqual([ini, end]);
        expect([timeText(new Date(now)), periodSteps(config, tr)[0].text]).toEqual([text, '00:00']);
    });
});

describe('the columns of a period', () => {
    const steps = (step: PeriodLength, inidate: Date, time = '00:00') =>
        periodSteps({ step, inidate, day: inidate.getDate(), time }, tr);

    it('end where the period ends, also for a year that begins on the 31st', () => {
        // Short months cut the 31st down to their last day, and the following long month returns
        // to it.
        const year = steps('YEAR', new Date(2023, 0, 31));
        expect(year.map(({ date }) => day(date)).join(' ')).toBe(
            '31/1/23 28/2/23 31/3/23 30/4/23 31/5/23 30/6/23 31/7/23 31/8/23 30/9/23 31/10/23 30/11/23 31/12/23 31/1/24',
        );
    });

    it('are named after their month, and after their first day where they hold parts of two', () => {
        // The months in the keys count from zero, so mt11 is December.
        expect(steps('YEAR', new Date(2026, 0, 1))[11].text).toBe('@mt11');
        expect(steps('YEAR', new Date(2026, 0, 4))[11].text).toBe('4 @mt11');
    });

    it('are the hours from the start of the day, or days with their names', () => {
        const hours = steps('DAY', new Date(2024, 2, 5), '06:00').map(({ text }) => text);
        // The 24 hours run past midnight to 05:00, and the end repeats the time of the start.
        expect([hours.length, hours[0], hours[23], hours[24]]).toEqual([25, '06:00', '05:00', '06:00']);
        expect(steps('MONTH', new Date(2024, 1, 6))[0].text).toBe('@wd01 6');
        expect(steps('3MONTH', new Date(2024, 1, 6))[0].text).toBe('6/2/24');
    });
});

it('takes only days and times that there are', () => {
    expect(['31/3/2024', '05/03/2024', '29/2/2024'].map(text => parseDay(text) !== null)).toEqual([true, true, true]);
    // A day that rolls over into another month, an empty part, a missing part and a year of two
    // digits all give null.
    expect(['29/2/2023', '5/13/2024', '5/3', '5//2024', 'x/1/2024', '5/3/24'].map(parseDay)).toEqual(
        Array(6).fill(null),
    );
    expect(['930', '09:30', ' 9:30 '].map(parseTime)).toEqual(Array(3).fill([9, 30]));
    expect(['24:00', '7:5', '', '12345'].map(parseTime)).toEqual(Array(4).fill(null));
});
