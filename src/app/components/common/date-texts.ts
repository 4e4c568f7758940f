import { venueClock, venueDay } from '../../modules/common/venue-clock';

export const two = (value: number): string => String(value).padStart(2, '0');

/** "09:07", by the venue's clock, as all that is said of a moment. */
export function clockText(moment: Date): string {
    const wall = venueClock(moment);
    return `${two(wall.getUTCHours())}:${two(wall.getUTCMinutes())}`;
}

/** "5/3/2024", for a day of the calendar. */
export const dayText = (date: Date): string => `${date.getDate()}/${date.getMonth() + 1}/${date.getFullYear()}`;

/** "5/3/2024 09:07" */
export const momentText = (moment: Date): string => `${dayText(venueDay(moment))} ${clockText(moment)}`;

/** "05/03/2024 09:07", or nothing when there is no time yet. */
export function timeText(moment: Date | null): string {
    if (!moment) return '';
    const day = venueDay(moment);
    return `${two(day.getDate())}/${two(day.getMonth() + 1)}/${day.getFullYear()} ${clockText(moment)}`;
}

/** "05/03 09:07", or nothing. */
export const yearlessText = (moment: Date | null): string => timeText(moment).replace(/\/\d{4}/, '');

/** As the keys of the weekdays' names end: "00" is Monday. */
export const weekdayIndex = (date: Date): string => two((date.getDay() + 6) % 7);

/** As the keys of the months' names end: "00" is January. */
export const monthIndex = (date: Date): string => two(date.getMonth());
