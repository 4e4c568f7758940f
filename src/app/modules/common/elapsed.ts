import { sharedTime } from '../model/values/shared-clock';

const HOUR = 60;

/** Begins the keys of a time that has passed: "…just_now", "…minutes" and "…hours". */
export type ElapsedTexts = '@elapsed_time_' | '@created_time_' | '@paid_time_';

/** How long ago something was, as the name of its text and its values. */
export function elapsed(texts: ElapsedTexts, since: Date | null): [string, number[]] {
    const minutes = Math.max(0, Math.round((sharedTime() - (since?.getTime() ?? sharedTime())) / 60_000));
    if (minutes < 1) return [`${texts}just_now`, []];
    if (minutes < HOUR) return [`${texts}minutes`, [minutes]];
    return [`${texts}hours`, [Math.floor(minutes / HOUR), minutes % HOUR]];
}
