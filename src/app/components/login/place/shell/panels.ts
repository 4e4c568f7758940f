import type { Type } from '@angular/core';
import type { Extra } from '../../../../modules/model/extra';
import type { Offer } from '../../../../modules/model/offer';
import type { Place } from '../../../../modules/model/place';
import type { PlaceArea } from '../../../../modules/model/place-area';
import type { Product } from '../../../../modules/model/product';
import type { ProductOption } from '../../../../modules/model/product-option';
import type { QrCode } from '../../../../modules/model/qr-code';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketOffer } from '../../../../modules/model/ticket-offer';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import type { User } from '../../../../modules/model/user';
import type { Waiter } from '../../../../modules/model/waiter';
import { FIRST_PANELS } from './first-panels';

/*
 * How a screen comes into the venue:
 *
 * 1. Its class stands in a folder of its own and extends `languageSupport`, an editor `PanelForm`. It declares those of
 *    its panel's inputs below that it needs; the shell may hand it another object at any time (`FollowHeld`).
 * 2. One line here loads it: `'ui-table-view': () => import('…/ui-table-view').then(file => file.UiTableView)`.
 * 3. It asks for other panels through its output `onPanel`.
 * 4. `npm run pictures` photographs it, and `openScreen` of `src/testing/` opens it in a test.
 */

interface Common {
    readonly user: User | null;
    readonly place: Place;
}

/** A tab works only while it is in view. */
interface Tab extends Common {
    readonly active: boolean;
}

/** What the venue shell hands to each panel. */
export interface PanelInputs {
    'ui-place-view': Common & { readonly ticket?: Ticket | null };
    'ui-tab-order': Tab;
    'ui-tab-tickets': Tab & { readonly ticket?: Ticket | null };
    'ui-tab-products': Tab;
    'ui-tab-offers': Tab;
    'ui-tab-extras': Tab;
    'ui-tab-waiters': Tab;
    'ui-cash-view': { readonly place: Place };
    'ui-account-view': { readonly place: Place };
    'ui-area-view': Common & { readonly area: PlaceArea };
    'ui-table-view': Common & { readonly table: QrCode };
    'ui-product-edit': Common & { readonly product: Product };
    'ui-offer-edit': Common & { readonly offer: Offer };
    'ui-extra-edit': Common & { readonly extra: Extra };
    'ui-waiter-edit': Common & { readonly waiter: Waiter };
    'ui-place-edit': Common;
    'ui-tab-reports': Tab;
    'ui-ticket-select': { readonly place: Place; readonly ticket: Ticket | null; readonly active: boolean };
    'ui-ticket-modify': { readonly place: Place; readonly ticket: Ticket };
    'ui-offer-view': { readonly place: Place; readonly ticket: Ticket; readonly ticketoffer: TicketOffer };
    'ui-product-view': {
        readonly place: Place;
        readonly ticket: Ticket;
        readonly product?: Product;
        readonly amount?: number;
        readonly options?: readonly ProductOption[];
        readonly ticketproduct?: TicketProduct;
    };
}
export type PanelName = keyof PanelInputs;

/** Loads the screen of a panel when it is first shown. */
export type PanelLoad<Name extends PanelName = PanelName> = () => Promise<Type<Partial<PanelInputs[Name]>>>;

/** The screen of every panel of the venue, by the panel's selector. */
export const PANELS: { readonly [Name in PanelName]: PanelLoad<Name> } = {
    ...FIRST_PANELS,
    'ui-tab-tickets': () => import('../view/tab-tickets/tab-tickets').then(file => file.TabTickets),
    'ui-tab-products': () => import('../view/tab-products/tab-products').then(file => file.TabProducts),
    'ui-tab-offers': () => import('../view/tab-offers/tab-offers').then(file => file.TabOffer),
    'ui-tab-extras': () => import('../view/tab-extras/tab-extras').then(file => file.TabExtra),
    'ui-tab-waiters': () => import('../view/tab-waiters/tab-waiters').then(file => file.TabWaiter),
    'ui-cash-view': () => import('../cash/ui-cash-view').then(file => file.UiCashView),
    'ui-account-view': () => import('../account/ui-account-view').then(file => file.UiAccountView),
    'ui-area-view': () => import('../../../model/table/ui-area-view/ui-area-view').then(file => file.UiAreaEdit),
    'ui-table-view': () => import('../../../model/table/ui-table-view/ui-table-view').then(file => file.UiQrCodeView),
    'ui-product-edit': () =>
        import('../../../model/product/ui-product-edit/ui-product-edit').then(file => file.UiProductEdit),
    'ui-offer-edit': () => import('../../../model/offer/ui-edit/ui-offer-edit').then(file => file.UiOfferEdit),
    'ui-extra-edit': () => import('../../../model/extra/ui-edit/ui-extra-edit').then(file => file.UiExtraEdit),
    'ui-waiter-edit': () => import('../../../model/waiter/ui-edit/ui-waiter-edit').then(file => file.UiWaiterEdit),
    'ui-place-edit': () => import('../edit/place-edit-screen').then(file => file.PlaceEditScreen),
    'ui-tab-reports': () => import('../../../reports/tab-reports/tab-reports').then(file => file.TabReports),
    'ui-offer-view': () => import('../../../model/offer/ui-view/ui-offer-view').then(file => file.UiOfferView),
    'ui-product-view': () =>
        import('../../../model/product/ui-product-view/ui-product-view').then(file => file.UiProductView),
};
