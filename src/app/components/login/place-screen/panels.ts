/*
 * Ties each panel's selector to its title, icon, lazy loader and closing request, and declares
 * which inputs its screen may take. UiPanel looks an entry up by name, runs `load` and sets the
 * inputs that the loaded class declares; an entry without `load` gets the frame instead. The
 * closing requests have the shape that PanelState.Apply takes. PanelInputs is the source of the
 * names, so the types keep both lists in step.
 */
import type { Type } from '@angular/core';
import type { Extra } from '../../../modules/model/extra';
import type { Offer } from '../../../modules/model/offer';
import type { Place } from '../../../modules/model/place';
import type { PlaceArea } from '../../../modules/model/place-area';
import type { Product } from '../../../modules/model/product';
import type { ProductOption } from '../../../modules/model/product-option';
import type { QrCode } from '../../../modules/model/qr-code';
import type { Ticket } from '../../../modules/model/ticket';
import type { TicketOffer } from '../../../modules/model/ticket-offer';
import type { TicketProduct } from '../../../modules/model/ticket-product';
import type { User } from '../../../modules/model/user';
import type { Waiter } from '../../../modules/model/waiter';
import type { PanelRequest } from '../../../modules/view-service';

/*
 * How a screen comes into the venue:
 *
 * 1. Its class stands in a folder of its own and extends `languageSupport`, an editor `PanelForm`. It declares those of
 *    its panel's inputs below that it needs; the shell may hand it another object at any time (`FollowHeld`).
 * 2. One line here loads it: `load: () => import('…/ui-table-view').then(file => file.UiTableView)`.
 * 3. It asks for other panels through its output `onPanel`.
 * 4. `npm run pictures` photographs it, and `openScreen` of `src/testing/` opens it in a test.
 */

interface Common {
    readonly user: User | null;
    readonly place: Place;
}

/** A tab works only while it is in view. */
interface Tab extends Common {
    /**
     * UiPanel sets it again when its inputs change, so a tab learns of this without being created
     * anew.
     */
    readonly active: boolean;
}

/** What the venue shell hands to each panel. */
export interface PanelInputs {
    'ui-place-view': Common & { readonly ticket?: Ticket | null };
    'ui-tab-order': Tab;
    'ui-tab-tickets': Common & { readonly ticket?: Ticket | null };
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
        /**
         * Matters only beside `product`: PanelState gives an amount of 1 and one shared empty list
         * of options when it holds no product.
         */
        readonly amount?: number;
        readonly options?: readonly ProductOption[];
        readonly ticketproduct?: TicketProduct;
    };
}
/**
 * Because PANELS is mapped over these names, a selector added above without an entry below doesn't
 * compile, nor does an entry whose selector isn't declared.
 */
export type PanelName = keyof PanelInputs;

/**
 * Kept apart from Panel so that entries can spread one face and show the same title and icon.
 */
export interface PanelFace {
    /**
     * A key of the language texts, not the text itself.
     */
    readonly title: string;
    readonly icon: string;
}

/**
 * `Name` ties the loader to the inputs of one selector. Partial lets a screen leave inputs out,
 * but one that it declares has to fit the type given above. Without an argument the type covers
 * any panel, as UiPanel needs when it knows the name only at run time.
 */
export interface Panel<Name extends PanelName = PanelName> extends PanelFace {
    /** The panel's screen. It loads when it is first shown; until there is one, a quiet frame names the panel. */
    readonly load?: () => Promise<Type<Partial<PanelInputs[Name]>>>;
    /** What its frame asks for when a person closes it. */
    readonly close?: PanelRequest;
}

/**
 * null clears and an absent key leaves things alone. From main 'view', scnd 'cash' and some
 * arguments, Apply keeps 'view', sets scnd to null and the arguments to {}.
 */
const close: PanelRequest = { scnd: null, args: null };
/**
 * Shared by the service screen and its order tab, so a change here shows in both.
 */
const tables: PanelFace = { title: '@place_placeorder_tab', icon: 'restaurant-outline' };
const tickets: PanelFace = { title: '@place_viewtickets_tab', icon: 'receipt-outline' };
/**
 * Shared by the products tab and 'ui-ticket-select'.
 */
const products: PanelFace = { title: '@place_viewproducts_tab', icon: 'wine-outline' };
const offers: PanelFace = { title: '@place_viewoffers_tab', icon: 'pricetags-outline' };
const settings: PanelFace = { title: '@place_placeinfo_tab', icon: 'settings-outline' };
const reports: PanelFace = { title: '@place_reports_tab', icon: 'bar-chart-outline' };

/** Every panel of the venue, by its selector. */
export const PANELS: { readonly [Name in PanelName]: Panel<Name> } = {
    'ui-place-view': {
        ...tables,
        // The path has to stay a literal, here and below, so that the build can split the screen
        // into a chunk of its own. A module that has loaded once is kept, so opening the panel
        // again gives the same class.
        load: () => import('../place/view/place-view-screen').then(({ PlaceViewScreen }) => PlaceViewScreen),
    },
    // The tabs of the service screen
    'ui-tab-order': {
        ...tables,
        // The tabs have no `close`, so their entries offer no closing request.
        load: () => import('../place/view/tab-order/tab-order').then(({ TabOrder }) => TabOrder),
    },
    'ui-tab-tickets': {
        ...tickets,
        load: () => import('../place/view/tab-tickets/tab-tickets').then(({ TabTickets }) => TabTickets),
    },
    'ui-tab-products': {
        ...products,
        load: () => import('../place/view/tab-products/tab-products').then(file => file.TabProducts),
    },
    'ui-tab-offers': {
        ...offers,
        load: () => import('../place/view/tab-offers/tab-offers').then(file => file.TabOffer),
    },
    'ui-tab-extras': {
        title: '@place_tables_option_extras',
        icon: 'create-outline',
        load: () => import('../place/view/tab-extras/tab-extras').then(file => file.TabExtra),
    },
    'ui-tab-waiters': {
        title: '@place_viewwaiters_tab',
        icon: 'people-outline',
        load: () => import('../place/view/tab-waiters/tab-waiters').then(file => file.TabWaiter),
    },

    'ui-cash-view': {
        title: '@place_cash_title',
        icon: 'cash-outline',
        close,
        // PanelState.NeedsRight accepts 'cash' and 'account' with empty arguments, while an editor
        // such as 'product' needs at least one argument: scnd 'cash' with {} opens the second
        // column, 'product' with {} doesn't.
        load: () => import('../place/cash/ui-cash-view').then(({ UiCashView }) => UiCashView),
    },
    'ui-account-view': {
        title: '@menu_place_accounts',
        icon: 'people-circle-outline',
        close,
        load: () => import('../place/account/ui-account-view').then(({ UiAccountView }) => UiAccountView),
    },
    'ui-area-view': {
        title: '@place_view_area_information',
        icon: 'map-outline',
        close,
        // The class name doesn't follow the selector. This line alone connects them, so a renamed
        // class has to be changed here too.
        load: () => import('../../model/table/ui-area-view/ui-area-view').then(({ UiAreaEdit }) => UiAreaEdit),
    },
    'ui-table-view': {
        title: '@place_table_display_info',
        icon: 'grid-outline',
        close,
        // PanelState.Table reads this object from the argument `qrcode`, although the panel's
        // input is called `table`.
        load: () => import('../../model/table/ui-table-view/ui-table-view').then(({ UiQrCodeView }) => UiQrCodeView),
    },
    'ui-product-edit': {
        title: '@place_product_edit_information',
        icon: 'beer-outline',
        close,
        load: () => import('../../model/product/ui-product-edit/ui-product-edit').then(file => file.UiProductEdit),
    },
    'ui-offer-edit': {
        title: '@place_offer_edit_information',
        icon: 'pricetag-outline',
        close,
        load: () => import('../../model/offer/ui-edit/ui-offer-edit').then(file => file.UiOfferEdit),
    },
    'ui-extra-edit': {
        title: '@place_extra_edit_information',
        icon: 'create-outline',
        close,
        load: () => import('../../model/extra/ui-edit/ui-extra-edit').then(file => file.UiExtraEdit),
    },
    'ui-waiter-edit': {
        title: '@place_waiter_edit_information',
        icon: 'person-outline',
        close,
        load: () => import('../../model/waiter/ui-edit/ui-waiter-edit').then(file => file.UiWaiterEdit),
    },
    'ui-place-edit': {
        ...settings,
        load: () => import('../place/edit/place-edit-screen').then(({ PlaceEditScreen }) => PlaceEditScreen),
    },
    'ui-tab-reports': {
        ...reports,
        load: () => import('../../reports/tab-reports/tab-reports').then(file => file.TabReports),
    },
    'ui-ticket-select': {
        ...products,
        // Unlike the other two panels that work on a cart's contents, this one has to accept null
        // as its ticket.
        load: () => import('../../model/cart/ui-ticket-select/ui-ticket-select').then(file => file.UiTicketSelect),
    },
    'ui-ticket-modify': {
        title: '@ticket_review_your_order',
        icon: 'receipt-outline',
        close: { main: 'view', scnd: null, args: null },
        // The closing request above names `main` as well, because PanelState keeps giving out the
        // cart while main is 'cart'. The shared `close` would clear only what lies over it.
        load: () => import('../../model/ticket/ui-ticket-modify/ui-ticket-modify').then(file => file.UiTicketModify),
    },
    'ui-offer-view': {
        title: '@place_viewoffers_tab',
        icon: 'fast-food-outline',
        close,
        // PanelState.CtTo gives a ticketoffer only while there is a cart.
        load: () => import('../../model/offer/ui-view/ui-offer-view').then(file => file.UiOfferView),
    },
    'ui-product-view': {
        title: '@place_product_edit_information',
        icon: 'options-outline',
        close,
        // The argument `product` serves this panel and 'ui-product-edit', but never both:
        // PanelState gives it out as CtPr while there is a cart, and as Product otherwise.
        load: () => import('../../model/product/ui-product-view/ui-product-view').then(file => file.UiProductView),
    },
};
