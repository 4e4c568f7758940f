import { CRC32 } from '@wire/crc32';

export interface SessionUser {
    readonly objid: string | null;
}

export interface SessionPlace {
    readonly objid: string | null;
    readonly objref: string;
    readonly user: SessionUser | null;
}

export interface SessionTable {
    readonly objid: string | null;
    readonly place: { readonly objid: string | null } | null;
}

/** Names a device in the invoice series of a venue; those that work in none share the zeros. */
export function deviceSerial(device: string, place: { readonly objid: string | null } | null): string {
    return place?.objid ? CRC32(`${device}${place.objid}`).toString(16).toUpperCase() : '00000000';
}

/** What this device is logged in to and follows. The selected objects belong to the data service. */
export class ClientSession {
    session: string | null = null;
    token: string | null = null;
    user: SessionUser | null = null;
    place: SessionPlace | null = null;
    qrcode: SessionTable | null = null;

    constructor(public device: string) {}

    get serial(): string {
        return deviceSerial(this.device, this.place);
    }

    Clear(): void {
        this.session = this.token = this.user = this.place = this.qrcode = null;
    }
}
