/*
 * Measures how far the device is from `center` and shows it as text and on a map with two markers.
 * UpdatePosition does all the work: it runs once after the first render and again whenever the
 * service announces a position, sets both signals and then emits the report. The host therefore
 * hears of each position, even if the distance is the same as before.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    Output,
    ViewChild,
    afterNextRender,
    inject,
    signal,
} from '@angular/core';
import { MapPoint, geocodeService } from '../../../modules/common/geocode-service';
import { languageSupport } from '../../../modules/common/language-support';
import { MapPosition } from '../ui-map/map-script';
import { MapMarker, UiMap } from '../ui-map/ui-map';
import { fitZoom } from './fit-zoom';

export interface AwayReport {
    accuracy: number;
    distance: number;
}

const NOWHERE: MapPosition = { lat: 0, lng: 0 };

/** Tells a guest how far away the venue is, and its host whenever that changes. */
@Component({
    selector: 'ui-away',
    imports: [UiMap],
    templateUrl: './ui-away.html',
    styleUrl: './ui-away.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAway extends languageSupport {
    @Input() center: MapPoint | null = null;

    @Output() readonly onChange = new EventEmitter<AwayReport>();
    @Output() readonly onClose = new EventEmitter<void>();

    /**
     * Undefined as long as no map is rendered; the zoom then falls back to the default of
     * `fitZoom`.
     */
    @ViewChild(UiMap) private readonly _map?: UiMap;
    protected readonly _distance = signal(0);
    protected readonly _mapinfo = signal({ zoom: 17, position: NOWHERE, markers: this._Markers(NOWHERE, NOWHERE) });
    private readonly _geocode = inject(geocodeService);

    constructor() {
        super();
        this.Follow(this._geocode.OnPositionChanged, () => this.UpdatePosition());
        // Waits for the render because the map's size, which decides the zoom, can't be read
        // earlier. Without this call nothing would be reported until the device moves.
        afterNextRender(() => this.UpdatePosition());
    }

    get Distance(): string {
        const metres = this._distance();
        if (metres > 1000) return `${(metres / 1000).toFixed(2)} ${this.tr('@kilometres')}`;
        return `${metres} ${this.tr('@metres')}`;
    }

    BoundsZoomLevel(coords1: MapPosition, coords2: MapPosition): number {
        return fitZoom(this._map?.size ?? null, coords1, coords2);
    }

    /** The distance is reported whether or not there is a map to show it on. */
    UpdatePosition(): void {
        // Without a venue there is no distance, so nothing is reported either.
        if (!this.center) return;
        const { latitude, longitude, accuracy } = this._geocode.CurrentPosition;
        // Number() matters for the midpoint below: with a coordinate held as text, + would join
        // the two instead of adding them.
        const venue = { lat: Number(this.center.latitude), lng: Number(this.center.longitude) };
        const device = { lat: latitude, lng: longitude };
        this._distance.set(this._geocode.DistanceTo(this.center));
        this._mapinfo.set({
            zoom: this.BoundsZoomLevel(venue, device),
            position: { lat: (venue.lat + device.lat) / 2, lng: (venue.lng + device.lng) / 2 },
            markers: this._Markers(venue, device),
        });
        // Comes last, so that a host reacting to the report finds the distance and the map already
        // up to date.
        this.onChange.emit({ accuracy, distance: this._distance() });
    }

    OnClose(): void {
        this.onClose.emit();
    }

    private _Markers(venue: MapPosition, device: MapPosition): MapMarker[] {
        // Only the venue gets an icon of its own, which tells the two markers apart.
        return [{ ...venue, icon: 'assets/image/marker-place.png' }, device];
    }
}
