/*
 * Edits one drawing of an area draft in place. The type decides which fields are offered; read
 * fetches a field's number from the drawing, and write parses the text, clamps it, stores it and
 * emits the draft's OnChanged. The position of a corner is the exception: leave applies it, from
 * the text that write kept in typed. Deleting is confirmed here but left to whoever listens to
 * onDelete.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { alertService } from '../../../../modules/common/alert-service';
import { languageSupport } from '../../../../modules/common/language-support';
import type { AreaDraft } from '../../../../modules/floor/area-draft';
import { FLOOR_LIMITS, shapesOf } from '../../../../modules/floor/floor-items';
import { chairsOf } from '../../../../modules/floor/painters/seats';
import type { DrawItem } from '../../../../modules/model/draw-item';
import { FieldValue } from '../../../common/ui-keyboard/entry-text';
import { KbInput } from '../../../common/ui-keyboard/kb-input';

/**
 * Describes one input. The name is also the key: 'sort' and 'chairs' are handled apart, the others
 * name a member of the drawing's coordinates. Signed fields may go below 0.
 */
interface Field {
    readonly name: 'sort' | 'chairs' | 'x' | 'y' | 'w' | 'h' | 'r';
    readonly id: string;
    readonly label: string;
    readonly signed?: boolean;
}

const CHAIRS: Field = { name: 'chairs', id: 'tableview-chairs-text', label: '@place_table_display_chairs' };
const INDEX: Field = { name: 'sort', id: 'tableview-vindex-text', label: '@place_drawitem_display_index' };
const PLACE: readonly Field[] = [
    { name: 'x', id: 'tableview-coordx-text', label: '@place_drawitem_display_xpos', signed: true },
    { name: 'y', id: 'tableview-coordy-text', label: '@place_drawitem_display_ypos', signed: true },
];
const WIDTH: Field = { name: 'w', id: 'tableview-width-text', label: '@place_drawitem_display_width' };
const LENGTH: Field = { name: 'h', id: 'tableview-height-text', label: '@place_drawitem_display_height' };
const ANGLE: Field = { name: 'r', id: 'tableview-rotate-text', label: '@place_drawitem_display_rotate', signed: true };

/** Doors and windows are as deep as their wall. */
const FIELDS: Readonly<Record<string, readonly Field[]>> = {
    VERTEX: [INDEX, ...PLACE],
    DOOR: [...PLACE, WIDTH, ANGLE],
    WINDOW: [...PLACE, WIDTH, ANGLE],
};
const SIZED = [...PLACE, WIDTH, LENGTH, ANGLE];

/** Changes one thing of a room: its shape, its place, its size. The plan follows each key. */
@Component({
    selector: 'ui-draw-edit',
    imports: [KbInput, NgTemplateOutlet],
    templateUrl: './ui-draw-edit.html',
    styleUrls: ['./measures.css', './ui-draw-edit.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiDrawEdit extends languageSupport {
    @Input({ required: true }) draft!: AreaDraft;
    @Input({ required: true }) draw!: DrawItem;

    @Output() readonly onDelete = new EventEmitter<DrawItem>();

    protected readonly chairs = CHAIRS;
    /** What stands in the field that is being typed into: it keeps its text until it is left. */
    protected readonly typed = signal<FieldValue>(null);
    private readonly _alert = inject(alertService);

    constructor() {
        super();
        this.FollowHeld(
            () => this.draft,
            draft => draft.OnChanged,
        );
    }

    get DrawShapes(): readonly string[] {
        return shapesOf(this.draw.type);
    }

    protected get fields(): readonly Field[] {
        // A type without an entry of its own, or no type at all, gets all five measures.
        return FIELDS[this.draw.type ?? ''] ?? SIZED;
    }

    protected read({ name }: Field): number {
        if (name === 'sort') return this.draw.sort;
        return name === 'chairs' ? chairsOf(this.draw.custom) : this.draw.coordinates[name];
    }

    /** An empty or unfinished text changes nothing. */
    protected write(field: Field, text: FieldValue): void {
        this.typed.set(text);
        // parseFloat reads a leading number: '-' or an empty text gives NaN and stops below, while
        // '12.' gives 12, which equals what '12' has stored and causes no second change.
        const value = Number.parseFloat(String(text));
        if (Number.isNaN(value) || value === this.read(field)) return;
        const { name } = field;
        // Its row would move away under the next digit.
        if (name === 'sort') return;
        if (name === 'chairs') this._seat(value);
        else {
            const least = field.signed ? -FLOOR_LIMITS.cm : 0;
            // A width of -5 becomes 0, whereas signed fields such as x reach down to the negative
            // limit.
            const coordinate = Math.min(Math.max(value, least), FLOOR_LIMITS.cm);
            // The coordinates are replaced by a copy with one member changed, so a holder of the
            // former object keeps its old values.
            this.draw.coordinates = { ...this.draw.coordinates, [name]: coordinate };
        }
        this.draft.OnChanged.next();
    }

    protected leave({ name }: Field): void {
        // If nothing was typed, null turns into 0, which is no position and changes nothing. '2.7'
        // counts as 2.
        const position = Math.trunc(Number(this.typed()));
        if (name !== 'sort' || position === this.draw.sort) return;
        // The corner is already in the list, so the highest position is the number of corners, not
        // one more as when adding.
        if (position >= 1 && position <= this.draft.vertices.length) this.draft.MoveVertex(this.draw, position);
    }

    private _seat(value: number): void {
        // Fractions are cut off and negative numbers raised to 0; the other entries of custom are
        // carried over below.
        const chairs = Math.min(Math.max(Math.trunc(value), 0), FLOOR_LIMITS.chairs);
        this.draw.custom = { ...this.draw.custom, chairs };
    }

    OnItemShape(shape: string): void {
        // Choosing the same shape again must not emit, since the area's form would then count as
        // changed.
        if (shape === this.draw.shape) return;
        this.draw.shape = shape;
        this.draft.OnChanged.next();
    }

    async OnDeleteItem(): Promise<void> {
        const type = this.tr(`@place_view_area_${this.draw.type}_item`).toLowerCase();
        const message = this.tr('@place_drawitem_delete_message', [type]);
        if (await this._alert.Ask(this.tr('@place_drawitem_delete_confirm'), message)) this.onDelete.emit(this.draw);
    }
}
