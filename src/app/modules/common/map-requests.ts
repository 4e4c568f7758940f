import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { AppConstants } from '../../app-constants';
import { HttpFailure, httpService } from './http-service';
import { languageService } from './language-service';
import { toastService } from './toast-service';
import { readAddress } from './typed-address';

const MAPS_ADDRESS = 'https://maps.googleapis.com/maps/api/';
const CACHED_MS = 10;

/** An address as the map service knows it; without one, as it was typed. */
export interface GeocodedAddress {
    formatted: string;
    /** Null where nobody knows: a typed address is nowhere on the map. */
    location: { lat: number; lng: number } | null;
    number: string;
    street: { route: string; locality: string };
    postal_code: string;
    area: { level1: string; level2: string };
    timezone: string;
}

interface GeocodeAnswer {
    status: string;
    error_message?: string;
    results?: {
        formatted_address: string;
        geometry: { location: { lat: number | string; lng: number | string } };
        address_components: { long_name: string; types: string[] }[];
    }[];
}

/** Where each kind of component of an answer belongs. */
const COMPONENTS: Record<string, (address: GeocodedAddress, text: string) => void> = {
    street_number: (address, text) => (address.number = text),
    route: (address, text) => (address.street.route = text),
    locality: (address, text) => (address.street.locality = text),
    postal_code: (address, text) => (address.postal_code = text),
    administrative_area_level_1: (address, text) => (address.area.level1 = text),
    administrative_area_level_2: (address, text) => (address.area.level2 = text),
};

type Lookup = 'geocode' | 'timezone' | 'staticmap';

/** What the map service answers: addresses, coordinates, time zones, pictures. Found things are remembered. */
export abstract class MapRequests {
    protected readonly _lang = inject(languageService);
    protected readonly _toast = inject(toastService);
    private readonly _http = inject(httpService);

    private readonly _byPosition = new Map<string, GeocodedAddress>();
    private readonly _byText = new Map<string, GeocodedAddress>();
    private readonly _zones = new Map<string, string>();

    /** Whether this build has a map service. */
    get HasMaps(): boolean {
        return AppConstants.googleApiKey !== '';
    }

    /** The address at a position; null when there is none, or no answer. */
    async RequestAddress(lat: number, lng: number): Promise<GeocodedAddress | null> {
        const position = `${lat},${lng}`;
        return (await this._geocode(this._byPosition, position, `latlng=${position}`)) || null;
    }

    /** The position and parts of a typed address; null when nothing was found, false when no answer came. */
    ResolveAddress(text: string): Promise<GeocodedAddress | null | false> {
        if (!this.HasMaps) return later(readAddress(text));
        return this._geocode(this._byText, text, `address=${encodeURIComponent(text)}`);
    }

    /** The time zone at a position. "UTC" also means that none could be had: keep a zone that is already known. */
    async RequestTimezne(lat: number, lng: number): Promise<string> {
        const location = `${lat.toFixed(4)},${lng.toFixed(4)}`;
        const known = this._zones.get(location);
        if (known) return later(known);
        const timestamp = Math.floor(Date.now() / 1000);
        const answer = await this._ask<{ timeZoneId?: string }>(
            'timezone',
            `location=${location}&timestamp=${timestamp}`,
        );
        if (!answer || !answer.timeZoneId) return 'UTC';
        this._zones.set(location, answer.timeZoneId);
        return answer.timeZoneId;
    }

    /** A picture of the map with a red mark. */
    StaticUrl(lat: number, lng: number, width: number, height: number, zoom = 15): string {
        const position = `${lat},${lng}`;
        const query = `size=${width}x${height}&center=${position}&zoom=${zoom}&markers=color:red|${position}`;
        return mapsUrl('staticmap', query);
    }

    private async _geocode(
        cache: Map<string, GeocodedAddress>,
        key: string,
        query: string,
    ): Promise<GeocodedAddress | null | false> {
        const known = cache.get(key);
        // A copy, because callers write the time zone into what they get.
        if (known) return later(structuredClone(known));
        const answer = await this._ask<GeocodeAnswer>('geocode', query);
        if (!answer) return false;
        const address = this._parse(answer);
        if (address) cache.set(key, structuredClone(address));
        return address;
    }

    private async _ask<T>(lookup: Lookup, query: string): Promise<T | false> {
        try {
            return await firstValueFrom(this._http.get<T>(mapsUrl(lookup, query), false));
        } catch (failure) {
            const { status = 0 } = failure as Partial<HttpFailure>;
            if (status) this._toast.ShowAlert('danger', this._lang.tr('@http_request_error', [status]));
            else console.error('[HTTP] status = 0');
            return false;
        }
    }

    private _parse(answer: GeocodeAnswer): GeocodedAddress | null {
        const found = answer.results?.[0];
        if (answer.status === 'OK' && found) return asAddress(found);
        console.log('[GEOCODE] Parsing google response', answer);
        if (answer.status !== 'ZERO_RESULTS') {
            const values = [answer.status, answer.error_message ?? ''];
            this._toast.ShowAlert('danger', this._lang.tr('@gmaps_request_error', values));
        }
        return null;
    }
}

function mapsUrl(lookup: Lookup, query: string): string {
    const path = lookup === 'staticmap' ? lookup : `${lookup}/json`;
    return `${MAPS_ADDRESS}${path}?key=${AppConstants.googleApiKey}&${query}`;
}

function asAddress(found: NonNullable<GeocodeAnswer['results']>[number]): GeocodedAddress {
    const { lat, lng } = found.geometry.location;
    const address: GeocodedAddress = {
        formatted: found.formatted_address,
        location: { lat: Number(lat), lng: Number(lng) },
        number: '',
        street: { route: '', locality: '' },
        postal_code: '',
        area: { level1: '', level2: '' },
        timezone: 'UTC',
    };
    for (const { long_name, types } of found.address_components) {
        for (const type of types) COMPONENTS[type]?.(address, long_name);
    }
    return address;
}

/** What is known answers later too, so that callers always see the same order of events. */
function later<T>(value: T): Promise<T> {
    return new Promise(resolve => setTimeout(() => resolve(value), CACHED_MS));
}
