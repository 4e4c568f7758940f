/** What a venue sells, as a person would write it down. Prices are whole cents. */
export interface Menu {
    readonly groups: readonly MenuGroup[];
    /** Products that stand beside the groups. */
    readonly items: readonly MenuItem[];
    readonly offers: readonly MenuOffer[];
    readonly extras: readonly MenuExtra[];
}

export interface MenuGroup {
    readonly name: string;
    readonly photo: string;
    readonly type: 'BAR' | 'KIT';
    readonly items: readonly MenuItem[];
}

/** When people order something: breakfast, aperitif, lunch, afternoon, dinner. */
export type Moment = 'b' | 'a' | 'l' | 't' | 'd';

export interface MenuItem {
    readonly name: string;
    readonly code: number;
    /** For a weighed product the price of a kilogram; null when the market makes it. */
    readonly price: number | null;
    readonly photo?: string;
    /** The moments when it is ordered, each followed by how often: "b9t3". */
    readonly sells: string;
    readonly type?: 'BAR' | 'KIT';
    readonly description?: string;
    readonly weighed?: boolean;
    readonly hidden?: boolean;
    readonly unavailable?: boolean;
    readonly categories?: readonly MenuCategory[];
    readonly readyMade?: readonly ReadyMadeChoice[];
}

export interface MenuCategory {
    readonly name: string;
    readonly type: 'SINGLE' | 'MULTIPLE' | 'FIXED';
    readonly least?: number;
    readonly most?: number;
    /** Names, or names with what they add to the price. */
    readonly options: readonly (string | readonly [string, number])[];
    /** Offered only when one of these options of the same product is chosen. */
    readonly when?: readonly string[];
}

export interface ReadyMadeChoice {
    readonly name: string;
    readonly code: number;
    readonly photo?: string;
    readonly options: readonly string[];
}

export interface MenuPeriod {
    /** Seven characters, Monday first. */
    readonly weekdays: string;
    readonly ini: string;
    readonly end: string;
}

export interface MenuOffer {
    readonly name: string;
    readonly description: string;
    readonly price: number;
    readonly photo: string;
    readonly isMenu: boolean;
    /** Any time when there are none. */
    readonly periods: readonly MenuPeriod[];
    /** One product or group out of each list makes the offer. */
    readonly courses: readonly (readonly string[])[];
    /** Options that cost nothing within the offer. */
    readonly included?: readonly string[];
}

export interface MenuExtra {
    readonly name: string;
    readonly description: string;
    readonly type: 'TICKET' | 'ITEMFIXED' | 'ITEMPCNT';
    /** Cents, or per cent. */
    readonly price: number;
    readonly area: string;
    /** Products or groups it is limited to. */
    readonly items?: readonly string[];
    readonly periods?: readonly MenuPeriod[];
}
