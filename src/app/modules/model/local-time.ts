/** The wall clock of a zone at some moment, "2026-12-31 23:59:00"; without a zone that of this device. */
export function localTime(moment: Date, timeZone?: string): string {
    // Swedish writes dates the way server times do.
    return new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' }).format(moment);
}
