import type { Type } from '@angular/core';
import {
    barChartOutline,
    beerOutline,
    cashOutline,
    createOutline,
    fastFoodOutline,
    gridOutline,
    mapOutline,
    optionsOutline,
    peopleCircleOutline,
    peopleOutline,
    personOutline,
    pricetagOutline,
    pricetagsOutline,
    receiptOutline,
    restaurantOutline,
    settingsOutline,
    tabletLandscapeOutline,
    wineOutline,
} from 'ionicons/icons';
import type { PanelRequest } from '../../../modules/view-service';

export interface PanelFace {
    readonly title: string;
    readonly icon: string;
}

export interface Panel extends PanelFace {
    /** The panel's screen. It loads when it is first shown; until there is one, a quiet frame names the panel. */
    readonly load?: () => Promise<Type<unknown>>;
    /** What its frame asks for when a person closes it. */
    readonly close?: PanelRequest;
    /** The tabs that the panel opens when `viewService` publishes their names. */
    readonly tabs?: Readonly<Record<string, PanelFace>>;
}

const close: PanelRequest = { scnd: null, args: null };
const tables: PanelFace = { title: '@place_placeorder_tab', icon: restaurantOutline };
const tickets: PanelFace = { title: '@place_viewtickets_tab', icon: receiptOutline };
const products: PanelFace = { title: '@place_viewproducts_tab', icon: wineOutline };
const offers: PanelFace = { title: '@place_viewoffers_tab', icon: pricetagsOutline };
const settings: PanelFace = { title: '@place_placeinfo_tab', icon: settingsOutline };
const reports: PanelFace = { title: '@place_reports_tab', icon: barChartOutline };

/** Every panel of the venue, by its selector. */
export const PANELS = {
    'ui-place-view': {
        ...tables,
        load: () => import('../place/view/place-view-screen').then(({ PlaceViewScreen }) => PlaceViewScreen),
    },
    // The tabs of the service screen
    'ui-tab-order': tables,
    'ui-tab-tickets': tickets,
    'ui-tab-products': products,
    'ui-tab-offers': offers,
    'ui-tab-extras': { title: '@place_tables_option_extras', icon: createOutline },
    'ui-tab-waiters': { title: '@place_viewwaiters_tab', icon: peopleOutline },

    'ui-cash-view': { title: '@place_cash_title', icon: cashOutline, close },
    'ui-account-view': { title: '@menu_place_accounts', icon: peopleCircleOutline, close },
    'ui-area-view': { title: '@place_view_area_information', icon: mapOutline, close },
    'ui-table-view': { title: '@place_table_display_info', icon: gridOutline, close },
    'ui-product-edit': { title: '@place_product_edit_information', icon: beerOutline, close },
    'ui-offer-edit': { title: '@place_offer_edit_information', icon: pricetagOutline, close },
    'ui-extra-edit': { title: '@place_extra_edit_information', icon: createOutline, close },
    'ui-waiter-edit': { title: '@place_waiter_edit_information', icon: personOutline, close },
    'ui-place-edit': {
        ...settings,
        close: { main: 'view' },
        tabs: {
            placeinfo: settings,
            deviceinfo: { title: '@place_deviceinfo_tab', icon: tabletLandscapeOutline },
            reports,
        },
    },
    'ui-tab-reports': reports,
    'ui-ticket-select': products,
    'ui-ticket-modify': {
        title: '@ticket_review_your_order',
        icon: receiptOutline,
        close: { main: 'view', scnd: null, args: null },
    },
    'ui-offer-view': { title: '@place_viewoffers_tab', icon: fastFoodOutline, close },
    'ui-product-view': { title: '@place_product_edit_information', icon: optionsOutline, close },
} satisfies Readonly<Record<string, Panel>>;

export type PanelName = keyof typeof PANELS;
