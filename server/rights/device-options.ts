/**
 * Venue options that hold one entry for each device: entries are joined by "|", and begin with the device, which ";"
 * parts from its value.
 */
const PER_DEVICE: ReadonlySet<unknown> = new Set([
    'optionPosTerminal',
    'optionVirtualKeyboard',
    'optionForceDevice',
    'optionViewTheme',
    'optionZoomLevel',
    'optionScrollbar',
    'optionLoggerCampaign',
]);

export const isPerDevice = (key: unknown): boolean => PER_DEVICE.has(key);

/** The entries of one device, or of all others. */
export function entriesOf(value: string | null, device: string, others = false): string[] {
    const entries = (value ?? '').split('|').filter(Boolean);
    return entries.filter(entry => (entry.split(';')[0] === device) !== others);
}
