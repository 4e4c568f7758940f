import { DrawItem } from '../model/draw-item';
import type { PlaceArea } from '../model/place-area';
import type { ModelSurroundings } from '../model/base/surroundings';

type Values = Record<string, unknown>;

/** One thing of a room as somebody is about to change it, beside the one that everybody has. */
export class DraftItem {
    /** What is drawn and edited meanwhile. */
    readonly item: DrawItem;
    /** The fields as they were when they were last taken from the source. */
    private _taken: Values;

    constructor(
        readonly source: DrawItem | null,
        data: ModelSurroundings,
    ) {
        this.item = new DrawItem(null, data);
        this._taken = { ...this.item.Record };
        this.Merge();
    }

    /** Takes what others have changed meanwhile, except where this draft says something else. */
    Merge(): void {
        if (!this.source) return;
        const theirs = this.source.Record;
        const free = Object.keys(theirs).filter(name => this.item.Record[name] === this._taken[name]);
        this.item.Data = pick(theirs, free);
        this._taken = { ...theirs };
    }

    /** Puts the changes into the room, and answers what stands there now. */
    Accept(area: PlaceArea): DrawItem {
        const { item, source } = this;
        const live = source ?? item;
        if (source)
            source.Data = pick(
                item.Record,
                Object.keys(item.Record).filter(name => item.Record[name] !== this._taken[name]),
            );
        if (live.area !== area) live.area = area;
        area.AddDrawable(live);
        return live;
    }
}

function pick(values: Values, names: readonly string[]): Values {
    return Object.fromEntries(names.map(name => [name, values[name]]));
}
