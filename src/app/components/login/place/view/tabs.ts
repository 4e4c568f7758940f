/*
 * Describes the tabs of the service screen as plain data: a name, the panel that draws the tab,
 * and the button that leads to it. Whoever builds the screen reads the list; nothing is worked out
 * here.
 */
import type { PanelName } from '../shell/panels';

/**
 * PanelName limits panel to known panels, so a misspelt one does not compile. Extras has no
 * button; products, offers and waiters mark theirs with onlyOwner, and where the mark is left out
 * it reads as undefined.
 */
export interface Tab {
    readonly name: string;
    readonly panel: PanelName;
    /** How its elements are named. */
    readonly id: string;
    /** Without a button it is opened from elsewhere. */
    readonly button?: { readonly title: string; readonly icon: string; readonly onlyOwner?: boolean };
}

/** The tabs of the service screen, in the order of their buttons. */
export const TABS: readonly Tab[] = [
    {
        name: 'placeorder',
        panel: 'ui-tab-order',
        id: 'order',
        button: { title: '@place_placeorder_tab', icon: 'restaurant-outline' },
    },
    {
        name: 'placetickets',
        panel: 'ui-tab-tickets',
        id: 'tickets',
        button: { title: '@place_viewtickets_tab', icon: 'receipt-outline' },
    },
    {
        name: 'placeproducts',
        panel: 'ui-tab-products',
        id: 'products',
        button: { title: '@place_viewproducts_tab', icon: 'wine-outline', onlyOwner: true },
    },
    {
        name: 'placeoffers',
        panel: 'ui-tab-offers',
        id: 'offers',
        button: { title: '@place_viewoffers_tab', icon: 'pricetags-outline', onlyOwner: true },
    },
    { name: 'placeextras', panel: 'ui-tab-extras', id: 'extras' },
    {
        name: 'placewaiters',
        panel: 'ui-tab-waiters',
        id: 'waiters',
        button: { title: '@place_viewwaiters_tab', icon: 'people-outline', onlyOwner: true },
    },
];
