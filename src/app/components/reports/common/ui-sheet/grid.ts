/*
 * Wraps the data grid package behind a small class that takes column descriptions and rows. The
 * constructor creates the grid with its columns fixed, Fill hands over the rows in steps, and
 * Update, Export and Close work on the same grid. A counter of fills lets a newer list, or
 * closing, stop one that is still running. The promise of the latest fill lets an export wait for
 * its end.
 */
import { AG_GRID_LOCALE_ES } from '@ag-grid-community/locale';
import {
    CellStyleModule,
    ClientSideRowModelApiModule,
    ClientSideRowModelModule,
    ColDef,
    ColumnAutoSizeModule,
    CsvExportModule,
    GridApi,
    LocaleModule,
    ModuleRegistry,
    PaginationModule,
    RenderApiModule,
    RowApiModule,
    RowSelectionModule,
    RowStyleModule,
    TextFilterModule,
    createGrid,
    createPart,
    themeQuartz,
} from 'ag-grid-community';
import { TimeSlice, nextTurn } from '../../../../modules/store/time-slice';
import { cellText } from '../csv-text';
import type { SheetColumn, SheetIcon } from './sheet-column';

// The grid offers only the features registered here, and they must be registered before the first
// grid is created. A new option or API call may need its module added to this list.
ModuleRegistry.registerModules([
    ClientSideRowModelModule,
    ClientSideRowModelApiModule,
    CellStyleModule,
    ColumnAutoSizeModule,
    CsvExportModule,
    LocaleModule,
    PaginationModule,
    RenderApiModule,
    RowApiModule,
    RowSelectionModule,
    RowStyleModule,
    TextFilterModule,
]);

/**
 * Paging is switched on only above this number: 30 rows stand on one page without buttons, 31
 * bring them.
 */
const PAGE_SIZE = 30;
/** More rows than these come in steps, between which the page stays free. */
const STEP = 2000;

/** Pages turn under a finger, and what has no room beside the buttons stands above them. */
const paging = createPart({
    css: `
        .ag-paging-panel { height: auto; }
        .ag-paging-panel-content { flex: 1; flex-wrap: wrap; gap: 0 16px; min-width: 0; }
        .ag-paging-page-summary-panel { gap: 0; }
        .ag-paging-button { display: grid; place-items: center; width: 44px; height: 44px; }
    `,
});

/** The horizontal scroll bar of a long list stays in sight while the page around it scrolls. */
const inSight = createPart({
    css: `
        .ag-root-wrapper, .ag-root-wrapper-body, .ag-root-wrapper .ag-root { overflow: clip; }
        .ag-body-horizontal-scroll:not(.ag-scrollbar-invisible) { position: sticky; z-index: 1; bottom: 0; background: var(--zb-surface); }
    `,
});

/** Safari enlarges the page for a field with smaller letters, and leaves it so. */
const readable = createPart({ css: `.ag-root-wrapper input { font-size: max(1em, 16px); }` });

/** Colours are tokens, so the grid follows the theme by itself. */
const theme = themeQuartz.withPart(paging).withPart(inSight).withPart(readable).withParams({
    accentColor: 'var(--zb-blue)',
    autoHeightMinBodyHeight: 44,
    backgroundColor: 'var(--zb-surface)',
    borderColor: 'var(--zb-line)',
    browserColorScheme: 'inherit',
    cellHorizontalPadding: 12,
    chromeBackgroundColor: 'var(--zb-surface)',
    fontFamily: 'inherit',
    fontSize: 'var(--zb-size-text)',
    foregroundColor: 'var(--zb-text)',
    headerBackgroundColor: 'var(--zb-surface)',
    headerFontSize: 'var(--zb-size-note)',
    headerFontWeight: 600,
    headerHeight: 44,
    headerTextColor: 'var(--zb-text-2)',
    iconSize: 18,
    rowHeight: 44,
    rowHoverColor: 'var(--zb-raised)',
    selectedRowBackgroundColor: 'var(--zb-blue-soft)',
    wrapperBorder: false,
    wrapperBorderRadius: 'var(--zb-radius-l)',
});

/** Beside another column there is less room than there are words. */
const NARROW = 1060;
/**
 * Built on the normal theme, so a change there reaches narrow grids too, except for these three
 * values.
 */
const narrowTheme = theme.withParams({ cellHorizontalPadding: 7, fontSize: 'var(--zb-size-note)', iconSize: 14 });

export interface GridOptions<Row> {
    readonly columns: readonly SheetColumn<Row>[];
    readonly rowId: (row: Row) => string;
    readonly rowColour: (row: Row) => string | null;
    readonly onRow: (row: Row) => void;
    readonly tr: (key: string) => string;
    readonly language: string;
}

/** The data grid behind a sheet. Only this file knows the package that draws it. */
export class Grid<Row extends object> {
    /**
     * The field names in column order, joined by commas. The owner compares them with its current
     * columns to see whether this grid still fits.
     */
    readonly Fields: string;
    private readonly _isNarrow: boolean;
    private readonly _api: GridApi<Row>;
    private _rows: readonly Row[] = [];
    /**
     * Raised by each fill and by closing. A fill that finds another number than its own after a
     * pause has been overtaken and stops.
     */
    private _fills = 0;
    private _filled = Promise.resolve();

    constructor(
        element: HTMLElement,
        private readonly _options: GridOptions<Row>,
    ) {
        const { columns, rowId, rowColour, onRow, language } = _options;
        // Measured once: a grid keeps its theme and column widths when its element is resized
        // later.
        this._isNarrow = element.clientWidth < NARROW;
        this.Fields = columns.map(({ field }) => field).join();
        this._api = createGrid<Row>(element, {
            theme: this._isNarrow ? narrowTheme : theme,
            columnDefs: columns.map(column => this._column(column)),
            // Lets the grid recognise a row when new data comes, and lets Update find it. The ids
            // must therefore be unique within a list.
            getRowId: ({ data }) => rowId(data),
            getRowStyle: ({ data }) => ({ background: (data && rowColour(data)) ?? '' }),
            onRowClicked: ({ data }) => data && onRow(data),
            // Enter on a cell does what a click on the row does, for those who use the keyboard.
            onCellKeyDown: ({ data, event }) => data && (event as KeyboardEvent).key === 'Enter' && onRow(data),
            localeText: language === 'es' ? AG_GRID_LOCALE_ES : undefined,
            domLayout: 'autoHeight',
            paginationPageSize: PAGE_SIZE,
            paginationPageSizeSelector: false,
            rowSelection: { mode: 'singleRow', checkboxes: false, enableClickSelection: true },
            alwaysShowHorizontalScroll: true,
            suppressDragLeaveHidesColumns: true,
            autoSizeStrategy: { type: 'fitCellContents', scaleUpToFitGridWidth: true },
        });
    }

    Fill(rows: readonly Row[]): void {
        this._filled = this._fill(rows);
    }

    /** Sorting, filters and page stay as they are when the same list comes again. What stands above is drawn first. */
    private async _fill(rows: readonly Row[]): Promise<void> {
        const fill = ++this._fills;
        // When several fills are asked for in the same turn, only the last one goes on after this
        // pause.
        await nextTurn();
        if (fill !== this._fills) return;
        const { rowId } = this._options;
        const [last, next] = [this._rows.at(-1), rows.at(-1)];
        this._rows = rows;
        // Lists count as the same when their last rows have the same id. If either is empty they
        // do not, and the rows come in steps.
        const isSame = last && next && rowId(last) === rowId(next);
        const slice = new TimeSlice();
        // The same list is handed over whole, so that rows already shown do not vanish for a
        // moment and the reader's page remains. Another list starts with its first 2000 rows.
        const rowData = isSame ? [...rows] : rows.slice(0, STEP);
        this._api.updateGridOptions({ pagination: rows.length > PAGE_SIZE, rowData });
        if (isSame) return;
        // Of 5000 rows, the first 2000 are there already; 2000 to 3999 follow, then 4000 to 4999.
        // Each step waits first, and checks afterwards whether its list is still wanted.
        for (let from = STEP; from < rows.length; from += STEP) {
            await slice.Rest();
            if (fill !== this._fills) return;
            this._api.applyTransaction({ add: rows.slice(from, from + STEP) });
        }
    }

    /** Puts what has become of a row in its place. */
    Update(row: Row): void {
        // A row that is not in the grid, perhaps because its step has yet to come, is passed over.
        const node = this._api.getRowNode(this._options.rowId(row));
        node?.setData(row);
        // Forced, because an icon depends on the whole row and may change while the text of its
        // cell stays equal.
        if (node) this._api.refreshCells({ rowNodes: [node], force: true });
    }

    /** The whole list, also when its end is still on its way. */
    async Export(name: string): Promise<void> {
        await this._filled;
        this._api.exportDataAsCsv({
            fileName: `${name}.csv`,
            columnSeparator: ';',
            // The value of a cell is its text, also where an icon is drawn, so the file holds
            // words in place of signs.
            processCellCallback: ({ value }) => cellText(value as string),
        });
    }

    Close(): void {
        // Stops a fill that is resting between two steps; otherwise it would add rows to a
        // destroyed grid.
        this._fills++;
        this._api.destroy();
    }

    private _column(column: SheetColumn<Row>): ColDef<Row> {
        const { field, title, spoken, text, compare, icon, width, span, isMark, isUnsearched, isFigure, isSum } =
            column;
        const head = this._options.tr(title);
        // A column without a visible head still gets a name for screen readers, hidden by a font
        // size of zero.
        return {
            colId: field,
            headerName: head || (spoken && this._options.tr(spoken)),
            headerStyle: head ? undefined : { fontSize: '0' },
            // This text is what the filter searches and the export writes. Sorting uses it too,
            // unless the column brings its own comparison, which gets the two rows instead.
            valueGetter: ({ data }) => data && text(data),
            comparator: compare && ((_one, _other, { data: one }, { data: other }) => compare(one!, other!)),
            cellRenderer: icon && (({ data, value }: { data: Row; value: string }) => drawn(icon(data), value)),
            colSpan: span && (({ data }) => (data ? span(data) : 1)),
            cellStyle: isMark ? { textAlign: 'center' } : undefined,
            type: isFigure || isSum ? 'rightAligned' : undefined,
            pinned: isSum ? 'right' : null,
            width: isMark ? (this._isNarrow ? 52 : 80) : width,
            minWidth: isSum ? (this._isNarrow ? 88 : 128) : undefined,
            resizable: !isMark,
            suppressAutoSize: isMark || width !== undefined,
            filter: !isMark && !isUnsearched && 'agTextColumnFilter',
            filterParams: { filterOptions: ['contains'], maxNumConditions: 1 },
        };
    }
}

/** An element, never markup: cells hold what guests and tax offices have written. */
function drawn(sign: SheetIcon | null, text: string): HTMLElement | null {
    // No sign leaves the cell empty; the text is not shown in its place.
    if (!sign) return null;
    const element = document.createElement('ion-icon');
    // Set as properties of the element, so the text is never parsed as HTML.
    Object.assign(element, { icon: sign.icon, ariaLabel: text, role: 'img' });
    element.style.cssText = `font-size: 19px; vertical-align: middle; color: var(--ion-color-${sign.tone})`;
    return element;
}
