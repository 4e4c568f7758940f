import { ChangeDetectionStrategy, Component, Input, OnInit, inject, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { Subscription } from 'rxjs';
import { PositionFailure, PositionReport } from '../../../modules/common/device-position';
import { DialogScreen } from '../../../modules/common/dialog-screen';
import { NEAR_METRES, geocodeService } from '../../../modules/common/geocode-service';
import { httpService } from '../../../modules/common/http-service';
import { GeocodedAddress } from '../../../modules/common/map-requests';
import { toastService } from '../../../modules/common/toast-service';
import { IonIcon } from '../icons';
import { UiInput } from '../ui-input/ui-input';
import { MapPosition } from '../ui-map/map-script';
import { UiMap } from '../ui-map/ui-map';
import { UiTitleBar } from '../ui-title-bar/ui-title-bar';
import { AddressValue, addressParts, newAddress } from './address-value';

const TYPED_METRES = 25;
const TAPPED_METRES = 10;
/** The fields report what a search wrote into them; only then can the address count as found. */
const REPORTS_MS = 100;
const ZONE_LIMIT_MS = 3000;

/**
 * Finds an address by its text, the device's position or a tap on the map. Only a found address can be accepted. Without
 * a map service the text is what was typed, and only the device knows the place.
 */
@Component({
    selector: 'ui-modal-address',
    imports: [IonIcon, ReactiveFormsModule, UiInput, UiMap, UiTitleBar],
    templateUrl: './ui-modal-address.html',
    styleUrl: './ui-modal-address.css',
    host: { '[attr.title]': 'null' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiModalAddress extends DialogScreen<AddressValue> implements OnInit {
    @Input() title = '';
    @Input() value: AddressValue | null = null;

    readonly AddressForm = new FormGroup({
        address: new FormControl<string | null>(null, Validators.required),
        number: new FormControl<string | null>(null),
        door: new FormControl<string | null>(null),
        locality: new FormControl<string | null>(null, Validators.required),
    });
    protected readonly _errors = { required: this.tr('@mandatory_field') };
    protected readonly _mapinfo = signal({ validated: false, zoom: 17, ...this._Place({ lat: 0, lng: 0 }) });
    protected readonly _busy = signal(false);
    protected readonly _closing = signal(false);
    protected readonly _geocode = inject(geocodeService);
    private readonly _toast = inject(toastService);
    private readonly _http = inject(httpService);
    private _record = newAddress();
    private _zone: Promise<void> = Promise.resolve();
    private _zones = 0;
    /** The position was taken in this dialog, so it belongs to whatever address is typed. */
    private _isLocated = false;
    private _marking = Subscription.EMPTY;

    constructor() {
        super();
        this.Follow(this.AddressForm.events);
    }

    get acceptable(): boolean {
        return (this.AddressForm.dirty || this._isLocated) && this.AddressForm.valid && this._mapinfo().validated;
    }

    ngOnInit(): void {
        if (!this.value) return;
        this._record = JSON.parse(JSON.stringify(this.value)) as AddressValue;
        this._WriteForm();
        this._MoveMap();
        if (this._record.address) this._MarkValid(true);
        else void this._Rebuild();
    }

    async AcceptModal(): Promise<void> {
        if (!this._mapinfo().validated) return this.Cancel();
        this._closing.set(true);
        // An address saved without its time zone would keep the old one.
        await Promise.race([this._zone, new Promise(resolve => setTimeout(resolve, ZONE_LIMIT_MS))]);
        this._record.door = this.AddressForm.value.door ?? null;
        this.Close(this._record);
    }

    /** What a search wrote into the fields they report too: only another text than the one found counts. */
    onFormChanged(): void {
        const { address, number, locality } = this.AddressForm.value;
        const found = this._record;
        const same = (typed: unknown, known: unknown) => (typed || null) === (known || null);
        if (same(address, found.address) && same(number, found.number) && same(locality, found.locality)) return;
        this._marking.unsubscribe();
        this._mapinfo.update(info => ({ ...info, validated: false }));
    }

    async onValidate(): Promise<void> {
        if (this.AddressForm.invalid || this._busy()) return;
        const { address, number, locality } = this.AddressForm.value;
        const query = `${address}, ${number ?? ''}, ${locality}`;
        const ask = () => this._geocode.ResolveAddress(query);
        const found = await (this._geocode.HasMaps ? this._Wait(ask) : ask());
        if (this._Missing(found)) return;
        this._Fill(found, false);
        if (found.location) this._record.accuracy = TYPED_METRES;
        this._MarkValid(false);
    }

    async onLocate(): Promise<void> {
        if (!this._geocode.CanGeolocate) {
            this._toast.ShowAlert('danger', this.tr('@geolocation_not_supported'));
            return;
        }
        if (this._busy()) return;
        try {
            if (!this._geocode.HasMaps) return this._KeepPosition(await this._Wait(() => this._Position()));
            const { accuracy, found } = await this._Wait(() => this._Located());
            if (this._Missing(found)) return;
            this._Fill(found, false);
            this._record.accuracy = accuracy;
            this._MarkValid(false);
        } catch (failure) {
            const { message, code } = failure as PositionFailure;
            this._toast.ShowAlert('danger', this.tr('@geolocation_error', [message, code]));
        }
    }

    /** Corrects the point of an address; its text stays. */
    onMapClick(position: MapPosition): void {
        this._record.accuracy = TAPPED_METRES;
        this._record.latitude = position.lat;
        this._record.longitude = position.lng;
        this._mapinfo.update(info => ({ ...info, markers: [position] }));
        if (this._mapinfo().validated) this.AddressForm.markAsDirty();
    }

    /** A stored address has only its text and its place: the parts are found again. */
    private async _Rebuild(): Promise<void> {
        const found = await this._geocode.ResolveAddress(this._record.formatted ?? '');
        if (this._Missing(found)) return;
        this._Fill(found, true);
        this._MarkValid(true);
    }

    /** The place alone: nobody can tell its street. One that may lie too far away would keep out all guests. */
    private _KeepPosition({ coords: { latitude, longitude, accuracy } }: PositionReport): void {
        const metres = Math.round(accuracy);
        if (metres > NEAR_METRES) {
            this._toast.ShowAlert('danger', this.tr('@address_vague_position', [metres]));
            return;
        }
        this._isLocated = true;
        Object.assign(this._record, { latitude, longitude, accuracy: metres });
        this._MoveMap();
    }

    private _Position(): Promise<PositionReport> {
        return new Promise((resolve, reject) => this._geocode.GetCurrentPosition(resolve, reject));
    }

    private async _Located(): Promise<{ accuracy: number; found: GeocodedAddress | null }> {
        const { coords } = await this._Position();
        const found = await this._geocode.RequestAddress(coords.latitude, coords.longitude);
        return { accuracy: coords.accuracy, found };
    }

    private async _Wait<T>(task: () => Promise<T>): Promise<T> {
        this._busy.set(true);
        this._toast.ShowWait();
        try {
            return await task();
        } finally {
            this._toast.HideWait();
            this._busy.set(false);
        }
    }

    /** No answer is another thing than no such address; what the server refuses is told where it is asked. */
    private _Missing(found: GeocodedAddress | null | false): found is null | false {
        if (found === null) this._toast.ShowAlert('danger', this.tr('@address_zero_results'));
        if (found === false && !this._http.IsOnline)
            this._toast.ShowAlert('danger', this.tr('@service_request_error_4'));
        return !found;
    }

    private _Fill(found: GeocodedAddress, keepPlace: boolean): void {
        const parts = addressParts(found);
        if (!keepPlace && this._IsElsewhere(found, parts.locality)) {
            const { lat, lng } = found.location ?? { lat: 0, lng: 0 };
            Object.assign(this._record, { latitude: lat, longitude: lng, accuracy: 0, timezone: 'UTC' });
        }
        Object.assign(this._record, parts, { door: this.AddressForm.value.door ?? null });
        this._WriteForm();
        this._MoveMap();
        this._zone = this._FindZone(found);
    }

    /** An address that is nowhere on the map keeps the place that is known, unless it is in another town. */
    private _IsElsewhere({ location }: GeocodedAddress, town: string): boolean {
        const { latitude, longitude, locality } = this._record;
        if (location) return Number(latitude) !== location.lat || Number(longitude) !== location.lng;
        return !this._isLocated && Boolean(locality) && locality !== town;
    }

    /** "UTC" may also mean that nobody knows: it never replaces the zone of a place that hasn't moved. */
    private async _FindZone({ location, timezone }: GeocodedAddress): Promise<void> {
        const asked = ++this._zones;
        const zone = location ? await this._geocode.RequestTimezne(location.lat, location.lng) : timezone;
        if (asked !== this._zones) return;
        if (zone && zone !== 'UTC') this._record.timezone = zone;
        else if (!location && this._record.timezone === 'UTC') this._record.timezone = deviceZone();
    }

    private _WriteForm(): void {
        const { address = null, number = null, door = null, locality = null } = this._record;
        this.AddressForm.setValue({ address, number, door, locality });
    }

    private _MarkValid(reset: boolean): void {
        this._marking.unsubscribe();
        this._marking = this.Later(REPORTS_MS, () => {
            if (reset) this.AddressForm.markAsPristine();
            this._mapinfo.update(info => ({ ...info, validated: true }));
        });
    }

    private _MoveMap(): void {
        const place = { lat: Number(this._record.latitude), lng: Number(this._record.longitude) };
        this._mapinfo.update(info => ({ ...info, ...this._Place(place) }));
    }

    private _Place(position: MapPosition) {
        return { position, markers: [position] };
    }
}

const deviceZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone;
