import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { DeviceOption } from '@wire/options';
import type { Place } from '../../../../../modules/model/place';
import { deviceValue } from '../../../../../modules/model/place-option';
import { PrinterEntry, entryOf, printServiceOf, writePrinters } from './printer-form';
import { withEntry, withoutEntry } from './device-entry';

/** What is on or off on each device. */
const FLAGS = ['optionPosTerminal', 'optionVirtualKeyboard', 'optionScrollbar'] as const;

export type ViewMode = 'mobile' | 'desktop';

export function deviceForm() {
    const flag = () => new FormControl(false, { nonNullable: true });
    return new FormGroup({
        optionPosTerminal: flag(),
        optionVirtualKeyboard: flag(),
        optionScrollbar: flag(),
        optionForceDevice: new FormControl<ViewMode>('desktop', { nonNullable: true }),
        optionViewTheme: new FormControl('dark', { nonNullable: true }),
        optionZoomLevel: new FormControl(100, { nonNullable: true }),
        optionLoggerEnable: flag(),
        // These signs part the entries of the devices in one list.
        optionLoggerCampaign: new FormControl<string | null>(null, Validators.pattern(/^[^|;]*$/)),
        optionPrintService: flag(),
        serviceid: new FormControl<string | null>(null),
        printers: new FormControl<readonly PrinterEntry[]>([], { nonNullable: true }),
    });
}
export type DeviceForm = ReturnType<typeof deviceForm>;

const listOf = (place: Place, key: DeviceOption) => String(place.GetConfigList(key) ?? '');

/** What the venue holds for a device; `view` is the one that it shows now. */
export function deviceValues(place: Place, device: string, view: ViewMode) {
    const entry = (key: DeviceOption) => deviceValue(listOf(place, key), device);
    const text = (key: DeviceOption) => (typeof entry(key) === 'string' ? (entry(key) as string) : null);
    const service = place.printsvc;
    return {
        ...Object.fromEntries(FLAGS.map(key => [key, entry(key) !== false])),
        optionForceDevice: (text('optionForceDevice') ?? view) as ViewMode,
        optionViewTheme: text('optionViewTheme') ?? 'dark',
        optionZoomLevel: Number(text('optionZoomLevel') ?? 100),
        optionLoggerEnable: entry('optionLoggerCampaign') !== false,
        optionLoggerCampaign: text('optionLoggerCampaign'),
        optionPrintService: service?.IsOnline ?? false,
        serviceid: service?.id ?? null,
    };
}

/** Writes the entries of a device. The caller commits the venue. */
export function writeDevice(place: Place, device: string, { controls }: DeviceForm): void {
    const set = (key: DeviceOption, value: string | null) =>
        place.SetConfigOption(key, withEntry(listOf(place, key), device, value));
    const unset = (key: DeviceOption) => {
        if (deviceValue(listOf(place, key), device) !== false)
            place.SetConfigOption(key, withoutEntry(listOf(place, key), device));
    };
    for (const key of FLAGS) {
        // A box that can't be changed in this view says nothing about the device.
        if (controls[key].disabled) continue;
        if (controls[key].value) set(key, null);
        else unset(key);
    }
    for (const key of ['optionForceDevice', 'optionViewTheme', 'optionZoomLevel'] as const) {
        set(key, String(controls[key].value));
    }
    const campaign = controls.optionLoggerEnable.value && controls.optionLoggerCampaign.value;
    if (campaign) set('optionLoggerCampaign', campaign);
    else unset('optionLoggerCampaign');
}

/** The venue's printers as they are now. */
export function printersOf(place: Place): readonly PrinterEntry[] {
    return (place.printsvc?.printers ?? []).filter(({ IsValid }) => IsValid).map(entryOf);
}

/** Writes what was changed of the print service, which belongs to the whole venue, and of its printers. */
export function writePrinting(place: Place, { controls }: DeviceForm, before: readonly PrinterEntry[]): void {
    const { optionPrintService, serviceid, printers } = controls;
    if (!place.printsvc && !optionPrintService.value) return;
    const service = printServiceOf(place);
    if (optionPrintService.dirty) service.status = optionPrintService.value ? 'ONLINE' : 'OFFLINE';
    if (serviceid.dirty && service.id !== serviceid.value) {
        service.id = serviceid.value;
        service.ForceCheck();
    }
    if (printers.dirty) writePrinters(service, before, printers.value);
}
