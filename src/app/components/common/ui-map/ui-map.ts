/*
 * Draws a Google map into its element once `loadMaps` has delivered, and shows a still picture
 * until then or when no platform comes. Drawing happens once, after the first render; later input
 * changes move the map and the markers that exist. Clicks leave as plain coordinates through
 * `tap`, and `drawn` tells the parent that `size` now has a value.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    OnChanges,
    OnDestroy,
    Output,
    ViewChild,
    afterNextRender,
    signal,
} from '@angular/core';
import { GoogleMap, GoogleMarker, MapPlatform, MapPosition, loadMaps } from './map-script';

export interface MapMarker extends MapPosition {
    icon?: string;
}

/** A map with its markers, or a quiet picture where there is none. */
@Component({
    selector: 'ui-map',
    template: `
        <div #map class="map"></div>
        @if (!_drawn()) {
            <img src="assets/image/gmaps.png" alt="" />
        }
    `,
    styles: `
        :host {
            position: relative;
            display: block;
            overflow: hidden;
            background: var(--zb-sunken);
        }
        .map,
        img {
            position: absolute;
            inset: 0;
            width: 100%;
            height: 100%;
        }
        img {
            object-fit: cover;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiMap implements OnChanges, OnDestroy {
    @Input({ required: true }) center!: MapPosition;
    @Input() zoom = 17;
    @Input() markers: MapMarker[] = [];

    @Output() readonly tap = new EventEmitter<MapPosition>();
    @Output() readonly drawn = new EventEmitter<void>();

    @ViewChild('map', { static: true }) private readonly _element!: ElementRef<HTMLElement>;
    protected readonly _drawn = signal(false);
    private _map: GoogleMap | null = null;
    private _markers: GoogleMarker[] = [];
    /**
     * The loading can't be called off, so a script that arrives after the component has gone finds
     * this set and draws nothing.
     */
    private _ended = false;

    constructor() {
        afterNextRender(async () => {
            const platform = await loadMaps();
            if (platform && !this._ended) this._draw(platform);
        });
    }

    /** The map's size on the screen, or null while there is no map. */
    get size(): { width: number; height: number } | null {
        const { clientWidth: width, clientHeight: height } = this._element.nativeElement;
        return this._map && { width, height };
    }

    ngOnChanges(): void {
        // Before the map exists these calls do nothing, and `_draw` reads the inputs as they are
        // by then. Markers are paired by index: entry 1 moves the marker that was made from entry
        // 1.
        this._map?.setCenter(this.center);
        this._map?.setZoom(this.zoom);
        this.markers.forEach((marker, at) => this._markers[at]?.setPosition(marker));
    }

    ngOnDestroy(): void {
        this._ended = true;
    }

    private _draw(platform: MapPlatform): void {
        const { center, zoom } = this;
        const map = new platform.Map(this._element.nativeElement, {
            center,
            zoom,
            mapTypeControl: false,
            fullscreenControl: false,
        });
        map.addListener('click', ({ latLng }) => this.tap.emit({ lat: latLng.lat(), lng: latLng.lng() }));
        // `icon` is taken off first, so the position holds the coordinates alone.
        this._markers = this.markers.map(
            ({ icon, ...position }) => new platform.Marker({ map, position, icon, draggable: false }),
        );
        // Must be set before `drawn` goes out, or a listener that reads `size` at once would still
        // get null.
        this._map = map;
        this._drawn.set(true);
        this.drawn.emit();
    }
}
