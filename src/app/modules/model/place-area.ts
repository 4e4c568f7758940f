import type { RowStatus } from '@wire/statuses';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { DrawItem } from './draw-item';
import type { Place } from './place';
import { type QrCode, byNumber } from './qr-code';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface PlaceAreaData {
    status: RowStatus | null;
    place: Place | null;
    name: string | null;
    /** Centimetres along x. */
    width: number;
    /** Centimetres along y. */
    height: number;
    readonly drawable: readonly DrawItem[];
}

export class PlaceAreaData extends DataObject {
    static {
        describe(this, 'PLACEAREA', {
            names: { coord_w: 'width', coord_h: 'height', draw: 'drawable' },
            missing: { width: 100, height: 100 },
            owns: ['drawable'],
        });
    }

    AddDrawable(item: DrawItem): void {
        this.AddChild('drawable', item);
    }

    DelDrawable(item: DrawItem): void {
        this.DelChild('drawable', item);
    }
}

/** A room or zone of the floor plan. */
export class PlaceArea extends PlaceAreaData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PLACEAREA', objid, data, options);
    }

    get IsValid(): boolean {
        return this.status === 'AC';
    }

    /** What stands in the area now: the list keeps what has moved to another one. */
    override get drawable(): readonly DrawItem[] {
        return (this.GetChildren('drawable') as readonly DrawItem[]).filter(item => item.area === this);
    }

    /** The corners of the outline. */
    get vertices(): readonly DrawItem[] {
        return this.drawable.filter(({ type }) => type === 'VERTEX');
    }

    get items(): readonly DrawItem[] {
        return this.drawable.filter(({ type }) => type !== 'VERTEX' && type !== 'TABLE');
    }

    /** By their numbers: the venue lists them in the order in which the server made them. */
    get tables(): readonly QrCode[] {
        const tables = this.place?.tables.filter(table => table.IsValid && table.area === this) ?? [];
        return [...tables].sort(byNumber);
    }
}
