/** What can be put into a room beside its tables and corners, in the order in which it is offered. */
export const ITEM_TYPES = ['BAR', 'BILLIARD', 'FOOTBALL', 'DOOR', 'WINDOW', 'STAIRS', 'SOFA', 'GENERIC'] as const;

export type ItemType = (typeof ITEM_TYPES)[number];

/** The shapes of each kind; a new item gets the first. */
const SHAPES: Readonly<Record<string, readonly string[]>> = {
    TABLE: ['SQUARE', 'CIRCLE'],
    BAR: ['LINEAR', 'TOLEFT', 'TORIGHT', 'USHAPE'],
    DOOR: ['TOLEFT', 'TORIGHT'],
    STAIRS: ['SIMPLE', 'DOUBLE', 'SNAIL'],
    GENERIC: ['GENRCT', 'GENRND'],
};

/** Tables have standard sizes; everything else is measured in the room. */
const SIZES: Readonly<Record<string, readonly [width: number, length: number]>> = {
    TABLE: [90, 90],
    BILLIARD: [213, 107],
    FOOTBALL: [137, 82],
};

/** A slip of the finger must not fill the plan of every device with chairs: more than this is neither taken nor drawn. */
export const FLOOR_LIMITS = { chairs: 60, cm: 10_000 } as const;

export function shapesOf(type: string | null): readonly string[] {
    return SHAPES[type ?? ''] ?? [];
}

export function sizeOf(type: string): readonly [width: number, length: number] {
    return SIZES[type] ?? [0, 0];
}

export function itemPhoto(type: string | null): string | null {
    const kind = ITEM_TYPES.find(known => known === type);
    return kind ? `assets/image/item-${kind.toLowerCase()}.svg` : null;
}
