import type { DeviceOption } from '@wire/options';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { DevicePreferences, ModelOptions, ModelSurroundings, Row } from './base/surroundings';

export interface PlaceOptionData {
    place: Place | null;
    opkey: string | null;
    value: string | number | null;
}

export class PlaceOptionData extends DataObject {
    static {
        describe(this, 'PLACEOPT');
    }
}

/**
 * A device's entry in a per-device option, whose value is a list of entries joined by "|": true when the device stands
 * there alone, its value when it has one, false when it is not listed.
 */
export function deviceValue(list: string | number | null, device: string): string | boolean {
    for (const entry of String(list ?? '').split('|')) {
        const [name, value] = entry.split(';');
        if (name === device) return value ?? true;
    }
    return false;
}

const text = (value: string | boolean) => (typeof value === 'string' ? value : null);

interface Preference {
    readonly now?: boolean;
    apply(device: DevicePreferences, value: string | boolean): void;
}

/** What each per-device option sets. The theme comes at once, so that the screen does not flash in the other one. */
const PREFERENCES: Partial<Record<string, Preference>> = {
    optionVirtualKeyboard: { apply: (device, value) => (device.isKiosk = value !== false) },
    optionForceDevice: { apply: (device, value) => text(value) && (device.ViewMode = text(value)) },
    optionViewTheme: { now: true, apply: (device, value) => (device.ViewTheme = text(value)) },
    optionZoomLevel: {
        apply: (device, value) => text(value) && (device.ZoomLevel = parseInt(String(value)) / 100),
    },
    optionScrollbar: { apply: (device, value) => (device.Scrollbar = value !== false) },
    optionLoggerCampaign: { apply: (device, value) => (device.LoggerCampaign = text(value)) },
} satisfies Partial<Record<DeviceOption, Preference>>;

/** One setting of a venue: a key with a text value. */
export class PlaceOption extends PlaceOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PLACEOPT', objid, data, options);
    }

    override get value(): string | number | null {
        return this.Record.value as string | number | null;
    }

    override set value(value: string | number | null) {
        if (this.patchValue(this.Record, 'value', value)) this.FieldChanged('value');
        this._ApplyValue();
    }

    get eval(): boolean {
        return this.value === '1';
    }

    protected override _OnUpdate(row: Row): void {
        super._OnUpdate(row);
        this._ApplyValue();
    }

    /** Sets up this device. Only the venue that it works in may do that. */
    private _ApplyValue(): void {
        const device = this.data.preferences;
        if (!device || !this.place || this.place !== this.data.place) return;
        const preference = PREFERENCES[this.opkey ?? ''];
        if (!preference) return;
        const apply = () => preference.apply(device, deviceValue(this.value, this.data.device));
        if (preference.now) apply();
        else setTimeout(apply);
    }
}
