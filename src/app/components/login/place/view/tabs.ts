import type { PanelName } from '../../place-screen/panels';

export interface Tab {
    readonly name: string;
    /** The screen of the tab: give it a file to load in `place-screen/panels.ts`. */
    readonly panel: PanelName;
    /** How its elements are named. */
    readonly id: string;
    /** Whose button stands in the tab bar; without one the tab is opened from elsewhere. */
    readonly button?: 'everybody' | 'owner';
}

/** The tabs of the service screen, in the order of their buttons. */
export const TABS: readonly Tab[] = [
    { name: 'placeorder', panel: 'ui-tab-order', id: 'order', button: 'everybody' },
    { name: 'placetickets', panel: 'ui-tab-tickets', id: 'tickets', button: 'everybody' },
    { name: 'placeproducts', panel: 'ui-tab-products', id: 'products', button: 'owner' },
    { name: 'placeoffers', panel: 'ui-tab-offers', id: 'offers', button: 'owner' },
    { name: 'placeextras', panel: 'ui-tab-extras', id: 'extras' },
    { name: 'placewaiters', panel: 'ui-tab-waiters', id: 'waiters', button: 'owner' },
];
