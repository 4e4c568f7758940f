import { venueClock, venueDay, venueMoment } from '../../../modules/common/venue-clock';
import type { PeriodConfig, PeriodLength, PeriodRecord } from '../../../modules/report-service';
import { clockText, monthIndex, two, weekdayIndex } from '../../common/date-texts';

export const STEPS: readonly PeriodLength[] = ['DAY', 'WEEK', 'MONTH', '3MONTH', 'YEAR'];

const HOUR_MS = 3_600_000;
const TIME = /^(\d|[01]\d|2[0-3]):?([0-5]\d)$/;

/** Hours and minutes of "9:30", "09:30" or "930"; null for anything else. */
export function parseTime(text: string): readonly [number, number] | null {
    const parts = TIME.exec(text.trim());
    return parts && [Number(parts[1]), Number(parts[2])];
}

/** The day that "31/3/2024" names, or null when there is none. A year of two digits would be one of long ago. */
export function parseDay(text: string): Date | null {
    const parts = text.split('/').map(part => (part.trim() ? Number(part) : NaN));
    if (parts.length !== 3 || !parts.every(Number.isInteger)) return null;
    const [day, month, year] = parts;
    const date = new Date(year, month - 1, day);
    return year >= 1000 && date.getDate() === day && date.getMonth() === month - 1 ? date : null;
}

export function daysLater(date: Date, days: number): Date {
    return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, date.getHours(), date.getMinutes());
}

export function monthsLater(date: Date, months: number, day = date.getDate()): Date {
    const [year, month] = [date.getFullYear(), date.getMonth() + months];
    const last = new Date(year, month + 1, 0).getDate();
    return new Date(year, month, Math.min(day, last), date.getHours(), date.getMinutes());
}

/** The first day of a period so many lengths away. */
export function moved({ step, inidate, day }: PeriodConfig, lengths: number): Date {
    return later(inidate, step, lengths, day);
}

/** The report day that is running: the hours after midnight belong to the day before. */
export function runningDay(time: string, now = new Date()): Date {
    const [hours, minutes] = parseTime(time) ?? [0, 0];
    const wall = venueClock(now);
    const isNight = wall.getUTCHours() * 60 + wall.getUTCMinutes() < hours * 60 + minutes;
    return daysLater(venueDay(now), isNight ? -1 : 0);
}

/** The latest whole period that holds the running day. */
export function latestPeriod(step: PeriodLength, time: string): PeriodConfig {
    const next = daysLater(runningDay(time), 1);
    return { step, time, inidate: later(next, step, -1, next.getDate()), day: next.getDate() };
}

export function periodStart({ inidate, time }: PeriodConfig): Date {
    const [hours, minutes] = parseTime(time) ?? [0, 0];
    return venueMoment(inidate, hours, minutes);
}

export function periodEnd(config: PeriodConfig): Date {
    return periodStart({ ...config, inidate: moved(config, 1) });
}

/** Where the columns of the period begin, and at last where it ends. */
export function periodSteps(config: PeriodConfig, tr: (key: string) => string): PeriodRecord['steps'] {
    const { step } = config;
    const end = periodEnd(config);
    const steps: { date: Date; text: string }[] = [];
    const add = (date: Date) => steps.push({ date, text: label(date, step, tr) });
    for (let at = 0, date = periodStart(config); date < end; date = columnStart(config, ++at)) add(date);
    add(end);
    return steps;
}

function later(date: Date, step: PeriodLength, lengths: number, day: number): Date {
    if (step === 'DAY') return daysLater(date, lengths);
    if (step === 'WEEK') return daysLater(date, 7 * lengths);
    const months = { MONTH: 1, '3MONTH': 3, YEAR: 12 }[step];
    return monthsLater(date, months * lengths, day);
}

function columnStart(config: PeriodConfig, at: number): Date {
    const { step, inidate, day } = config;
    // Where the clocks change, a day has an hour more or less.
    if (step === 'DAY') return new Date(periodStart(config).getTime() + at * HOUR_MS);
    const first = step === 'YEAR' ? monthsLater(inidate, at, day) : daysLater(inidate, at);
    return periodStart({ ...config, inidate: first });
}

function label(moment: Date, step: PeriodLength, tr: (key: string) => string): string {
    const date = venueDay(moment);
    const weekday = () => tr(`@wd${weekdayIndex(date)}`);
    switch (step) {
        case 'DAY':
            return clockText(moment);
        case 'WEEK':
            return weekday();
        case 'MONTH':
            return `${weekday()} ${date.getDate()}`;
        case '3MONTH':
            return `${date.getDate()}/${date.getMonth() + 1}/${two(date.getFullYear() % 100)}`;
        case 'YEAR':
            // A column from the 4th of December on holds takings of January as well.
            return `${date.getDate() === 1 ? '' : `${date.getDate()} `}${tr(`@mt${monthIndex(date)}`)}`;
    }
}
