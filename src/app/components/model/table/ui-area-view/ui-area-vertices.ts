/*
 * Takes in a new corner of the outline through a small form. OnShowVertex fills the form and then
 * shows it, OnAddVertex hides it and hands the numbers to the draft, which keeps the corners.
 * Positions count from 1.
 */
import { ChangeDetectionStrategy, Component, Input, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, ValidationErrors, Validators } from '@angular/forms';
import { languageSupport } from '../../../../modules/common/language-support';
import type { AreaDraft } from '../../../../modules/floor/area-draft';
import { IonIcon } from '../../../common/staff-icons';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiDrawRow } from './ui-draw-row';

/** The corners of the walls, and the way to a new one. */
@Component({
    selector: 'ui-area-vertices',
    imports: [IonIcon, ReactiveFormsModule, UiDrawRow, UiInput],
    templateUrl: './ui-area-vertices.html',
    styleUrls: ['./measures.css', './ui-area-section.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAreaVertices extends languageSupport {
    @Input({ required: true }) draft!: AreaDraft;
    @Input() isOwner = false;

    protected readonly adding = signal(false);
    protected readonly VertexForm = new FormGroup({
        v_order: new FormControl('', [Validators.required, control => this._checkPosition(control.value)]),
        coord_x: new FormControl('0', Validators.required),
        coord_y: new FormControl('0', Validators.required),
    });

    constructor() {
        super();
        this.FollowHeld(
            () => this.draft,
            draft => draft.OnChanged,
        );
    }

    /** One after the last is the end of the outline. */
    protected get last(): number {
        return this.draft.vertices.length + 1;
    }

    protected get errors(): Record<string, string> {
        return { position: this.tr('@place_view_area_vertex_errror', [1, this.last]) };
    }

    OnShowVertex(): void {
        // The form is reused, so old entries are overwritten first; the new corner is proposed at
        // the end of the outline.
        this.VertexForm.reset({ v_order: String(this.last), coord_x: '0', coord_y: '0' });
        this.adding.set(true);
    }

    OnAddVertex(): void {
        const { v_order, coord_x, coord_y } = this.VertexForm.value;
        this.adding.set(false);
        // The position is cut to a whole number just as in the check, so '2.7' is judged and added
        // as 2; the coordinates keep their fractions.
        this.draft.AddVertex(Math.trunc(Number(v_order)), Number(coord_x), Number(coord_y));
    }

    private _checkPosition(text: string): ValidationErrors | null {
        const position = Math.trunc(Number(text));
        // With four corners 5 still passes and 6 doesn't; text that is no number gives NaN and
        // fails. The lower bound has to come first: the control runs this check while the form is
        // being built, when the draft isn't set yet, and its empty text gives 0, so last isn't
        // read.
        return position >= 1 && position <= this.last ? null : { position: true };
    }
}
