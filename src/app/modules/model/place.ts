import { DataObject, describe } from './data-object';
import type { Address } from './address';
import type { Audit } from './audit';
import type { Business } from './business';
import type { CashChange } from './cash-change';
import type { Extra } from './extra';
import type { Offer } from './offer';
import type { PayAccount } from './pay-account';
import type { Payment } from './payment';
import type { PaypalInfo } from './paypal-info';
import type { PlaceLink } from './place-link';
import type { PlaceOption } from './place-option';
import type { PlacePrint } from './place-print';
import type { Product } from './product';
import type { QrCode } from './qr-code';
import type { Ticket } from './ticket';
import type { User } from './user';
import type { Waiter } from './waiter';
import type { Photo } from './schema';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface PlaceData {
    status: string | null;
    user: User | null;
    name: string | null;
    description: string | null;
    photo: Photo;
    logo: Photo;
    address: Address | null;
    business: string | null;
    company: boolean;
    activity: string | null;
    taxid: string | null;
    fiscal: Address | null;
    phone: string | null;
    readonly products: readonly Product[];
    readonly options: readonly PlaceOption[];
    readonly links: readonly PlaceLink[];
    readonly tables: readonly QrCode[];
    readonly offers: readonly Offer[];
    readonly extras: readonly Extra[];
    readonly waiters: readonly Waiter[];
    readonly tickets: readonly Ticket[];
    readonly cashchange: readonly CashChange[];
    readonly audits: readonly Audit[];
    readonly accounts: readonly PayAccount[];
    readonly transaction: readonly Payment[];
    readonly clients: readonly Business[];
    readonly paypal: PaypalInfo | null;
    readonly printer: PlacePrint | null;
}

export class PlaceData extends DataObject {
    static {
        describe(this, 'PLACE');
    }
}

export class Place extends PlaceData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PLACE', objid, data, options);
    }
}
