/*
 * Puts a data grid into an Angular component and loads the grid's code only when a sheet opens.
 * Inputs flow into the grid: new rows fill it again, while other columns or another language
 * replace it. Clicked rows come back out as an event. Since loading takes time, the grid may be
 * null at any call, and the component may be gone before it arrives.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    OnChanges,
    OnDestroy,
    OnInit,
    Output,
    SimpleChanges,
    inject,
} from '@angular/core';
import { insist } from '../../../../modules/common/insist';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Grid } from './grid';
import type { SheetColumn } from './sheet-column';

/** A long table that sorts, searches, turns its pages and exports. The grid's code loads with the first one. */
@Component({
    selector: 'ui-sheet',
    template: '',
    styles: ':host { display: block; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiSheet<Row extends object> extends languageSupport implements OnInit, OnChanges, OnDestroy {
    @Input({ required: true }) columns!: readonly SheetColumn<Row>[];
    @Input({ required: true }) rows!: readonly Row[];
    /** Tells the rows apart. */
    @Input() rowId: (row: Row) => string = row => (row as { objid?: string }).objid!;
    @Input() rowColour: (row: Row) => string | null = () => null;

    @Output() readonly onRow = new EventEmitter<Row>();

    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private _grid: Grid<Row> | null = null;
    private _isGone = false;

    ngOnInit(): void {
        void this._open();
        // A grid keeps the texts it was created with, so another language needs a new one.
        this.Follow(this._lang.OnSetLanguage, () => this._open());
    }

    ngOnChanges({ rows }: SimpleChanges): void {
        // Only a change in the fields or their order calls for a new grid, which then takes the
        // current rows itself. Before the first grid exists nothing is done here, because opening
        // reads the rows when the code has loaded.
        if (this._grid && this._fields !== this._grid.Fields) void this._open();
        else if (rows) this._grid?.Fill(this.rows);
    }

    ngOnDestroy(): void {
        this._isGone = true;
        this._grid?.Close();
    }

    /** Shows what has become of a row. */
    Update(row: Row): void {
        this._grid?.Update(row);
    }

    async Export(name: string): Promise<void> {
        await this._grid?.Export(name);
    }

    private get _fields(): string {
        return this.columns.map(({ field }) => field).join();
    }

    /** Heads and words of a grid are given once: for others it is made anew. */
    private async _open(): Promise<void> {
        const { Grid } = await insist(() => import('./grid'));
        // The sheet may have been destroyed while the code was loading; a grid made now would
        // never be closed.
        if (this._isGone) return;
        // From here on nothing waits, so even when two openings overlap, the later one closes the
        // grid of the earlier and one remains.
        this._grid?.Close();
        this._grid = new Grid<Row>(this._element, {
            columns: this.columns,
            // These functions read the inputs at each call, so a replaced input takes effect
            // without a new grid.
            rowId: row => this.rowId(row),
            rowColour: row => this.rowColour(row),
            onRow: row => this.onRow.emit(row),
            tr: key => this.tr(key),
            language: this.language,
        });
        this._grid.Fill(this.rows);
    }
}
