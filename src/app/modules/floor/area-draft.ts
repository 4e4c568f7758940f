/*
 * Holds a working copy of a room, in which each corner, object and table drawing is a `DraftItem`
 * beside its live source. The constructor fills it through `Merge`, which can be called again
 * whenever the room has changed. The editing methods touch the copies and report on `OnChanged`;
 * `Merge` and `Accept` don't report. `Accept` writes the copies into the live objects and leaves
 * committing them to the caller.
 */
import { Subject } from 'rxjs';
import type { BaseObject } from '../model/base/base-object';
import type { DataObject } from '../model/base/data-object';
import type { DrawItem } from '../model/draw-item';
import { inOrder } from '../model/catalogue/in-order';
import type { PlaceArea } from '../model/place-area';
import { type QrCode, byNumber } from '../model/qr-code';
import type { ModelSurroundings } from '../model/base/surroundings';
import { DraftItem } from './draft-item';
import { drawingOf, furnish } from './new-item';
import type { ItemType } from './floor-items';
import { type DrawnTable, type FloorPlan, byLayer, planOf } from './floor-plan';
import { standIn } from './stand-in';

/** A room as its editor has it. Nobody else sees any of it before it is accepted. */
export class AreaDraft implements FloorPlan {
    readonly isEdited = true;
    readonly OnChanged = new Subject<void>();
    /** Something was caught on the plan. */
    readonly OnPicked = new Subject<DrawItem>();
    width: number;
    height: number;
    /** Corners and objects. */
    private readonly _parts = new Map<DrawItem, DraftItem>();
    /**
     * Keyed by the live table, with a draft of its drawing; the table's own area is untouched
     * until `Accept`.
     */
    private readonly _tables = new Map<QrCode, DraftItem>();
    /**
     * Live drawings the editor took out. The room still lists them, so `Merge` has to skip them
     * until `Accept` gives them the status 'DE'.
     */
    private readonly _removed = new Set<DrawItem>();
    /** The tables of the area when they were last read. */
    private _known: readonly QrCode[] = [];

    constructor(
        readonly area: PlaceArea,
        private readonly _data: ModelSurroundings,
    ) {
        this.width = area.width;
        this.height = area.height;
        this.Merge();
    }

    get vertices(): readonly DrawItem[] {
        return inOrder([...this._parts.keys()].filter(({ type }) => type === 'VERTEX'));
    }

    get items(): readonly DrawItem[] {
        return byLayer([...this._parts.keys()]);
    }

    get tables(): readonly DrawnTable[] {
        const tables = [...this._tables].sort(([one], [other]) => byNumber(one, other));
        return tables.map(([table, { item }]) => ({ table, draw: item }));
    }

    /** Takes over what others have changed in the room meanwhile. */
    Merge(): void {
        const { vertices, items } = planOf(this.area);
        // Loses each drawing the draft knows already, so what is left after the loop is new in the
        // room.
        const live = new Set([...vertices, ...items]);
        for (const [item, part] of this._parts) {
            // A part made by the editor has no source, so it is looked up by its own item and kept
            // even if the room lacks it. One whose source has gone from the room is dropped.
            const isThere = live.delete(part.source ?? item);
            if (isThere) part.Merge();
            else if (part.source) this._parts.delete(item);
        }
        for (const source of live) if (!this._removed.has(source)) this._take(source);
        this._mergeTables();
    }

    private _mergeTables(): void {
        const { tables } = this.area;
        // Compares with the last reading and not with the draft, so the editor's own choice
        // survives. If table 2 was taken out here and the room still has 1 and 2, nothing is new
        // and 2 stays out.
        for (const table of this._known) if (!tables.includes(table)) this._tables.delete(table);
        for (const table of tables) if (!this._known.includes(table)) this._place(table);
        for (const part of this._tables.values()) part.Merge();
        this._known = tables;
    }

    SetTables(chosen: readonly QrCode[]): void {
        for (const table of this._tables.keys()) if (!chosen.includes(table)) this._tables.delete(table);
        // Tables that are in the draft already are skipped by `_place` and keep their edited
        // drawing.
        for (const table of chosen) this._place(table);
        this.OnChanged.next();
    }

    AddItem(type: ItemType): void {
        furnish(this._take(null), type, 0, 0);
        this.OnChanged.next();
    }

    /** A corner at a place of the outline, which counts from 1. */
    AddVertex(position: number, x: number, y: number): void {
        // `MoveVertex` does the numbering and the report. `Math.trunc` cuts towards zero: 12.9
        // becomes 12 and -3.5 becomes -3.
        this.MoveVertex(furnish(this._take(null), 'VERTEX', Math.trunc(x), Math.trunc(y)), position);
    }

    MoveVertex(vertex: DrawItem, position: number): void {
        const outline = this.vertices.filter(other => other !== vertex);
        // The corner is taken out first, so the position counts in the finished outline: the first
        // of A, B, C moved to 3 gives B, C, A. A position past the end appends.
        outline.splice(position - 1, 0, vertex);
        this._number(outline);
        this.OnChanged.next();
    }

    Remove(item: DrawItem): void {
        const part = this._parts.get(item);
        if (part?.source) this._removed.add(part.source);
        this._parts.delete(item);
        // Closes the gap, so corners 1 and 3 become 1 and 2.
        if (item.type === 'VERTEX') this._number(this.vertices);
        this.OnChanged.next();
    }

    /** Changes the room itself, and answers all that has to be committed. */
    Accept(name: string): readonly DataObject[] {
        const { area } = this;
        // Has to be read before the areas change below, since the room's tables change with them.
        const left = area.tables.filter(table => !this._tables.has(table));
        area.Data = { name, width: this.width, height: this.height };
        for (const part of this._parts.values()) part.Accept(area);
        for (const item of this._removed) item.status = 'DE';
        for (const table of left) table.area = null;
        for (const [table, part] of this._tables) {
            const draw = part.Accept(area);
            // Assigned just where it differs, so a table that was left alone isn't written to.
            if (table.draw !== draw) table.draw = draw;
            if (table.area !== area) table.area = area;
        }
        // Looks into the children as well, so the room is answered even if just one of its
        // drawings has changed.
        const isChanged = (object: BaseObject): boolean => object.IsChanged || object.Children.some(isChanged);
        // The room comes first, because a new one must exist before the tables that point to it.
        return [area, ...left, ...this._tables.keys()].filter(isChanged);
    }

    private _take(source: DrawItem | null): DrawItem {
        const part = new DraftItem(source, this._data);
        this._parts.set(part.item, part);
        return part.item;
    }

    /** A table brings its drawing along, with its shape and its chairs. */
    private _place(table: QrCode): void {
        if (this._tables.has(table)) return;
        const drawing = drawingOf(table);
        const part = new DraftItem(drawing, this._data);
        // A drawing made for this room keeps its spot. One from another room, or a new one, is
        // placed with regard to the tables already here.
        if (!drawing || table.area !== this.area) {
            const others = this.tables.map(({ draw }) => draw);
            standIn(this, others, part.item);
        }
        this._tables.set(table, part);
    }

    private _number(vertices: readonly DrawItem[]): void {
        vertices.forEach((vertex, at) => (vertex.sort = at + 1));
    }
}
