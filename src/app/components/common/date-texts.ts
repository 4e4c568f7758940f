export const two = (value: number): string => String(value).padStart(2, '0');

/** "09:07" */
export const clockText = (time: Date): string => `${two(time.getHours())}:${two(time.getMinutes())}`;

/** "5/3/2024" */
export const dayText = (date: Date): string => `${date.getDate()}/${date.getMonth() + 1}/${date.getFullYear()}`;

/** "5/3/2024 09:07" */
export const momentText = (time: Date): string => `${dayText(time)} ${clockText(time)}`;

/** "05/03/2024 09:07", or nothing when there is no time yet. */
export function timeText(time: Date | null): string {
    return time ? `${two(time.getDate())}/${two(time.getMonth() + 1)}/${time.getFullYear()} ${clockText(time)}` : '';
}

/** "05/03 09:07", or nothing. */
export const yearlessText = (time: Date | null): string => timeText(time).replace(/\/\d{4}/, '');

/** As the keys of the weekdays' names end: "00" is Monday. */
export const weekdayIndex = (date: Date): string => two((date.getDay() + 6) % 7);

/** As the keys of the months' names end: "00" is January. */
export const monthIndex = (date: Date): string => two(date.getMonth());
