/*
 * Turns the drawn tables of an area draft into translated texts: a name made of number and shape,
 * and a line with chairs and position. Both are computed from the drawing on each call, so nothing
 * here has to be kept in step with the draft.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { AreaDraft } from '../../../../modules/floor/area-draft';
import type { DrawnTable } from '../../../../modules/floor/floor-plan';
import { chairsOf } from '../../../../modules/floor/painters/seats';
import { IonIcon } from '../../../common/staff-icons';
import { UiDrawRow } from './ui-draw-row';

/** The tables that stand in the area. */
@Component({
    selector: 'ui-area-tables',
    imports: [IonIcon, UiDrawRow],
    templateUrl: './ui-area-tables.html',
    styleUrl: './ui-area-section.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAreaTables extends languageSupport {
    @Input({ required: true }) draft!: AreaDraft;
    @Input() isOwner = false;

    /** Other tables are to be chosen. */
    @Output() readonly onChoose = new EventEmitter<void>();

    constructor() {
        super();
        this.FollowHeld(
            () => this.draft,
            draft => draft.OnChanged,
        );
    }

    protected name({ table, draw }: DrawnTable): string {
        // The shape is part of the translation key, so a new shape also needs a text under its own
        // key.
        const shape = this.tr(`@place_view_area_table_shape_${draw.shape}`);
        // A table without a number gets an empty text; a number of 0 would be kept.
        return this.tr('@place_view_area_table', [table.number ?? '', shape]);
    }

    protected info({ draw }: DrawnTable): string {
        const { x, y } = draw.coordinates;
        return this.tr('@place_view_area_table_info', [chairsOf(draw.custom), x, y]);
    }
}
