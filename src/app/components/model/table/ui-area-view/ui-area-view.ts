/*
 * Edits an area on a draft and writes it to the data when it is accepted. Reset makes the draft
 * and opens it in the shared drafts; the child lists work on that draft, and its OnChanged marks
 * the form as changed. Refreshes from outside are merged into the draft, while the name and size
 * fields are refilled just when nothing is unsaved. _Save puts the entered size into the draft and
 * commits what Accept returns; removal goes its own way through the same _commit.
 */
import { ChangeDetectionStrategy, Component, Input, inject, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, ValidationErrors, Validators } from '@angular/forms';
import { merge, tap } from 'rxjs';
import { dataService } from '../../../../modules/data-service';
import { AreaDraft } from '../../../../modules/floor/area-draft';
import { areaDrafts } from '../../../../modules/floor/area-drafts';
import { FLOOR_LIMITS } from '../../../../modules/floor/floor-items';
import type { DataObject } from '../../../../modules/model/base/data-object';
import type { PlaceArea } from '../../../../modules/model/place-area';
import type { QrCode } from '../../../../modules/model/qr-code';
import { hasName } from '../../../common/has-name';
import { PanelForm } from '../../../common/panel-form';
import { IonIcon } from '../../../common/staff-icons';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { keepAreas } from '../keep-areas';
import { UiTableSelect } from '../ui-table-select/ui-table-select';
import { UiAreaItems } from './ui-area-items';
import { UiAreaTables } from './ui-area-tables';
import { UiAreaVertices } from './ui-area-vertices';

/**
 * Passes an empty field, since Validators.required reports that one. Otherwise the size must lie
 * above 0 and not beyond the limit; text that is no number gives NaN, which fails the first
 * comparison.
 */
function ValidateDimension({ value }: { value: string | null }): ValidationErrors | null {
    const size = Number(value);
    return value === null || value === '' || (size > 0 && size <= FLOOR_LIMITS.cm) ? null : { dimension: true };
}

/** Draws an area: its name and size, its walls, and what stands in it. Others see it when it is accepted. */
@Component({
    selector: 'ui-area-view',
    imports: [
        IonIcon,
        ReactiveFormsModule,
        UiInput,
        UiPanelBar,
        UiAreaItems,
        UiAreaTables,
        UiAreaVertices,
        UiTableSelect,
    ],
    templateUrl: './ui-area-view.html',
    styleUrl: './ui-area-view.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAreaEdit extends PanelForm {
    @Input({ required: true }) area!: PlaceArea;

    protected readonly _form = new FormGroup({
        name: new FormControl<string | null>(null, hasName),
        width: new FormControl<string | null>(null, [Validators.required, ValidateDimension]),
        height: new FormControl<string | null>(null, [Validators.required, ValidateDimension]),
    });
    /** What the table chooser started with, while it is open. */
    protected readonly SelectTables = signal<readonly QrCode[] | null>(null);
    protected draft!: AreaDraft;
    private readonly _data = inject(dataService);
    private readonly _drafts = inject(areaDrafts);
    private readonly _mayMove = keepAreas();

    constructor() {
        super();
        this.FollowHeld(
            () => this.area,
            area => merge(area.OnRefresh, this.place.OnTargetRefresh('FLOOR'), this.place.OnTargetRefresh('QRCODE')),
            area => this._refresh(area),
        );
        // A change of the draft, from a child list or from DoAreaReload, thereby counts as a
        // change of the form, which canAccept asks for.
        this.FollowHeld(
            () => this.draft,
            draft => draft.OnChanged.pipe(tap(() => this.MarkChanged())),
        );
    }

    override OnDestroy(): void {
        super.OnDestroy();
        // The panel may go away before _refresh has made a draft.
        if (this.draft) this._drafts.Close(this.draft);
    }

    get IsPlaceOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    get CanRemoveArea(): boolean {
        return this.area.IsValid && !this.area.ToInsert;
    }

    protected get canAccept(): boolean {
        // An area without tables can't be accepted, even when the form is valid.
        return this.IsChanged && this._form.valid && this.draft.tables.length > 0;
    }

    /** Forgets what was drawn. */
    override Reset(): void {
        this.draft = new AreaDraft(this.area, this._data);
        this._drafts.Open(this.draft);
        super.Reset();
    }

    protected _Fill(): void {
        const { name, width, height } = this.area;
        // A size of 0 or none becomes an empty field, which fails the required check until a size
        // is entered.
        this._form.setValue({ name, width: String(width || ''), height: String(height || '') });
    }

    /** What others change in the room appears here too, beside what was changed in the draft. */
    private _refresh(area: PlaceArea): void {
        // On the first call there is no draft, and after a switch of the input the draft belongs
        // to another area; both cases start afresh.
        if (this.draft?.area !== area) return this.Reset();
        this.draft.Merge();
        // The merge has run in either case, but the fields are left alone while something is
        // unsaved or being saved: refilling would wipe what was typed.
        if (this.IsChanged || this.busy()) return;
        this._Fill();
        this.MarkUnchanged();
    }

    /** Draws the room in the size that was entered. */
    DoAreaReload(): void {
        const { width, height } = this._form.controls;
        // The name isn't looked at here, so the plan can be redrawn before the area has one.
        if (width.invalid || height.invalid) return;
        this._takeSize();
        this.draft.OnChanged.next();
    }

    private _takeSize(): void {
        const { width, height } = this._form.getRawValue();
        Object.assign(this.draft, { width: Number(width), height: Number(height) });
    }

    OnShowTables(): void {
        this.SelectTables.set(this.draft.tables.map(({ table }) => table));
    }

    async OnAddTables(tables: readonly QrCode[]): Promise<void> {
        // Tables that already belong to this area are left out of the question. If the move is
        // refused, the chooser stays open with its choice, as SelectTables isn't cleared.
        const moved = tables.filter(table => table.area !== this.area);
        if (!(await this._mayMove(moved, this.area))) return;
        this.SelectTables.set(null);
        this.draft.SetTables(tables);
    }

    async OnAccept(): Promise<void> {
        if (await this.Save()) this.ClosePanel();
    }

    protected _Save(): Promise<boolean> {
        this._takeSize();
        return this._commit(this.draft.Accept(this._form.getRawValue().name!));
    }

    /** Its tables stay in the venue, and nothing that was drawn meanwhile goes along. */
    async OnRemoveArea(): Promise<void> {
        const message = this.tr('@place_area_delete_message', [this.area.name ?? '']);
        if (!(await this._alert.Ask(this.tr('@place_area_delete_confirm'), message))) return;
        // Area, tables and status are held from before the change, so a failed commit can put back
        // the same objects even if the input has moved on meanwhile.
        const { area } = this;
        const { tables, status } = area;
        area.status = 'DE';
        for (const table of tables) table.area = null;
        if (!(await this._commit([area, ...tables]))) {
            area.status = status;
            for (const table of tables) table.area = area;
            return;
        }
        this.MarkUnchanged();
        this.ClosePanel();
    }

    private _commit(objects: readonly DataObject[]): Promise<boolean> {
        // All objects go into one transaction, so the removal of an area and the release of its
        // tables are sent together.
        return this._data.InTransaction(transaction => objects.forEach(object => transaction.SendCommit(object)));
    }
}
