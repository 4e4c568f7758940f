import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { PrintRow } from '../ui-print-host/print-row';
import type { SheetColumn } from '../ui-sheet/sheet-column';

/** The rows of a sheet on paper: all of them, each in one line. */
@Component({
    selector: 'print-table',
    template: `
        <table>
            <tr>
                @for (column of columns; track column.field) {
                    <th [class]="look(column)">{{ tr(column.title) }}</th>
                }
            </tr>
            <tr *printRow="let row of rows">
                @for (column of columns; track column.field) {
                    <td [class]="look(column)">{{ column.text(row) }}</td>
                }
            </tr>
        </table>
    `,
    // The page itself is laid out in the frame that is printed.
    styles: ':host { display: block; content-visibility: hidden; }',
    imports: [PrintRow],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PrintTable<Row> extends languageSupport {
    @Input({ required: true }) columns!: readonly SheetColumn<Row>[];
    @Input({ required: true }) rows!: readonly Row[];

    protected look({ isMark, isFigure, isSum }: SheetColumn<Row>): string {
        if (isMark) return 'mark';
        if (isSum) return 'sum';
        return isFigure ? 'right' : '';
    }
}
