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

/** What this device is logged in to and follows. The selected objects belong to the data service. */
export class ClientSession {
    session: string | null = null;
    token: string | null = null;
    user: SessionUser | null = null;
    place: SessionPlace | null = null;
    qrcode: SessionTable | null = null;

    constructor(public device: string) {}

    /** Names this device in the venue's invoice series. */
    get serial(): string {
        if (!this.place) return '00000000';
        return CRC32(`${this.device}${this.place.objid}`).toString(16).toUpperCase();
    }

    Clear(): void {
        this.session = this.token = this.user = this.place = this.qrcode = null;
    }
}
